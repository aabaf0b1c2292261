#include "game/drawing.h"

Canvas canvas_new(size_t, size_t) {
    return {};
}
