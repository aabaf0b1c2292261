#pragma once

// How marines jump and fall. Units, seconds and units a second.

constexpr float MARINE_GRAVITY = 820;
