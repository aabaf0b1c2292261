/*
 * Swaps the acting marine or machine into the game's HarmSource and back with one exchange, so
 * nested blocks must end in reverse order.
 */
#include "game/acting.h"

#include <utility>

namespace {

Actor actor_exchange(HarmSource& harm, const Actor& next) {
    return {
        .marine = std::exchange(harm.actor, next.marine),
        .weapon = std::exchange(harm.actor_weapon, next.weapon),
        .input_seq = std::exchange(harm.actor_input_seq, next.input_seq),
        .machine = std::exchange(harm.attacker_kind, next.machine),
        .thing = std::exchange(harm.thing, next.thing),
    };
}

}  // namespace

Acting::Acting(Game& game, const Actor& actor)
    : harm(game.harm), before(actor_exchange(game.harm, actor)) {}

Acting::~Acting() {
    // The returned actor, whose block ends here, is dropped.
    actor_exchange(harm, before);
}
