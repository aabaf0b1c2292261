#pragma once

#include <string>

#include "game/snapshot.h"

// The first field in which two snapshots differ, with both values: "machines[3].head_yaw: 0 and
// 0.1". Empty when they are the same to the last bit.
std::string snapshot_difference(const Snapshot& a, const Snapshot& b);
