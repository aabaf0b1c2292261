#pragma once

#include "game/game.h"
#include "gfx/view.h"

// Who plays, who talks and who is muted; whether the own microphone is on.
void hud_draw_voice_panel(Canvas& canvas, const VoiceChatState& voice, const Game& game);
