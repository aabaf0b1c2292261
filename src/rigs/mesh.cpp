#include "rigs/mesh.h"

std::span<const Model> models_shared() {
    return {};
}
