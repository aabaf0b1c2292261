#include "scene/gloom.h"

GloomMap gloom_build_map(const Game&, std::span<const Vec4>,
                         std::span<const std::vector<uint8_t>>) {
    return {};
}
