/*
 * Holds the weapon tables against the campaign's vaults and the loaded rigs. One test starts from
 * the marine's own weapons and adds the bit of what lies in each vault of sectors 0 to 10; the
 * other looks up each weapon's rig and the clips asked of it.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "game/sectors.h"
#include "gfx/weapon_looks.h"
#include "rigs/rig.h"

TEST(Weapons, ThatNoMarineStartsWithLieInTheVaultsOfTheCampaign) {
    WeaponSet found = MarineGear{}.owned;
    for (uint32_t sector = 0; sector <= 10; ++sector) {
        for (const Vault& vault : level_build(sector).vaults) {
            // The vault's weapon number is the index here and the bit below, so WEAPON_LOOKS has
            // to stay in slot order.
            const std::string_view rig = WEAPON_LOOKS[vault.weapon].vault;
            EXPECT_TRUE(rig_find_loaded(rigs_shared(), rig)) << rig;
            found |= weapon_bit(vault.weapon);
        }
    }
    for (const WeaponAmmo& weapon : WEAPON_AMMO_TABLE)
        EXPECT_TRUE(found & weapon_bit(weapon.slot)) << weapon.name;
}

TEST(Weapons, MoveInTheHandAsTheGameAsks) {
    for (const WeaponLook& weapon : WEAPON_LOOKS) {
        const Rig* const rig = rig_find_loaded(rigs_shared(), weapon.rig);
        ASSERT_TRUE(rig) << "no rig " << weapon.rig;
        std::vector<std::string_view> asked{"idle", "draw", "fire"};
        const bool is_found = !(MarineGear{}.owned & weapon_bit(weapon.slot));
        if (is_found) asked.push_back("inspect");  // the first look at it
        for (const std::string_view clip : asked)
            EXPECT_TRUE(std::ranges::count(rig->clips, clip, &RigClip::name))
                << weapon.rig << " has no clip " << clip;
    }
}
