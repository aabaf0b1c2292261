#include "rigs/rig.h"

std::span<const NamedRig> rigs_shared() {
    return {};
}

const Rig* rig_find_loaded(std::span<const NamedRig> rigs, std::string_view name) {
    for (const NamedRig& entry : rigs) {
        if (entry.name == name) return &entry.rig;
    }
    return nullptr;
}
