#include "bot/bot.h"

LocalInput bot_tick(BotState&, const Game&, size_t) { return {}; }
