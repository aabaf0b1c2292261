#include "enemies/zones.h"

std::span<const MachineZone> machine_zones(MachineKind) {
    return {};
}

bool machine_zone_alive(const Machine&, size_t) {
    return {};
}

std::vector<ZonePoint> machine_zone_points(const Rig*, const Machine&) {
    return {};
}

std::vector<uint8_t> machine_hidden_parts(const Rig&, const Machine&) {
    return {};
}

PartBends machine_bends(const Machine&) {
    return {};
}
