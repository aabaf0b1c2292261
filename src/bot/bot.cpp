#include "bot/bot.h"

LocalInput bot_tick(BotState&, const Game&, size_t) {
    // not written yet
    return {};
}
