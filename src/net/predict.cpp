#include "net/predict.h"

PlayerInput predict_step(Game&, const LocalInput&) {
    // not written yet
    return {};
}

std::vector<PlayerInput> predict_pending_inputs(const Game&) {
    // not written yet
    return {};
}

void predict_apply_snapshot(Game&, const Snapshot&, float) {
    // not written yet
}
