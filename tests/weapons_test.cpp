#include <gtest/gtest.h>

#include "game/sectors.h"
#include "gfx/weapon_looks.h"
#include "rigs/rig.h"

TEST(Weapons, ThatNoMarineStartsWithLieInTheVaultsOfTheCampaign) {
    WeaponSet found = MarineGear{}.owned;
    for (uint32_t sector = 0; sector <= 10; ++sector) {
        for (const Vault& vault : level_build(sector).vaults) {
            const std::string_view rig = WEAPON_LOOKS[vault.weapon].vault;
            EXPECT_TRUE(rig_find_loaded(rigs_shared(), rig)) << rig;
            found |= weapon_bit(vault.weapon);
        }
    }
    for (const WeaponAmmo& weapon : WEAPON_AMMO_TABLE)
        EXPECT_TRUE(found & weapon_bit(weapon.slot)) << weapon.name;
}
