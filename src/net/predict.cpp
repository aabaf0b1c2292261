#include "net/predict.h"

PlayerInput predict_step(Game&, const LocalInput&) {
    // not written yet
    return {};
}
