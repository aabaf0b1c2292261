/*
 * Checks each shared rig that has a text of its own against the rig rules, and reports each fault
 * found as a failure of the test.
 */
#include "rig_rules.h"

#include <gtest/gtest.h>

#include "base/parallel.h"
#include "rigs/rig.h"

// `show rigs` says the same, with pictures.
TEST(Rigs, KeepTheirRules) {
    const std::span<const NamedRig> rigs = rigs_shared();
    // With a list per rig the workers need no lock, and the failures come out afterwards in the
    // order of the rigs.
    std::vector<std::vector<std::string>> faults(rigs.size());
    parallel_for(rigs.size(), [&](size_t i) {
        if (!rig_text_by_name(rigs[i].name).empty()) faults[i] = rig_faults(rigs[i].name);
    });
    for (size_t i = 0; i < rigs.size(); ++i)
        for (const std::string& fault : faults[i]) ADD_FAILURE() << rigs[i].name << ": " << fault;
}
