#pragma once

#include "game/game.h"

// The host's things are seen moving evenly, however unevenly its news come in: each keeps to its
// course, and when it turns out to have gone another way, the difference fades. Machines are seen
// where the host will have them when it plays the next input of this guest, so that shots go where
// they were aimed; marines where they are now, since nobody knows what their players will do.

// A snapshot has come.
void news_hear(PredictState& predict, uint32_t number);

// There is news of a thing. It stays where it stands here, so many ticks ahead of them, unless it
// was put elsewhere.
void course_hear(Course& course, Vec3 told, const NewsClock& news, float ahead, Vec3& pos);

// Where it is a tick later.
Vec3 course_step(Course& course, float ahead);

float marines_ahead(const NewsClock& news);
float machines_ahead(const NewsClock& news);
