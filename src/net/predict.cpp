#include "net/predict.h"

PlayerInput predict_step(Game&, const LocalInput&) {
    return {};
}
