#pragma once

#include <string>
#include <vector>

#include "game/game.h"
#include "gfx/view.h"

// A marine of the squad, with its kills of the run.
struct SquadRow {
    std::string name{};
    uint8_t id = 0;
    uint32_t score = 0;
};

// The best first.
std::vector<SquadRow> squad_rows_by_score(const Game& game);

// Who plays, who talks and who is muted; whether the own microphone is on.
void hud_draw_voice_panel(Canvas& canvas, const VoiceChatState& voice, const Game& game);
