#pragma once

#include <functional>
#include <string>

#include "recording.h"

// Recordings of earlier builds, so that a changed recipe renders its own sound alone.
struct KeptRecordings {
    std::string folder{};
    uint64_t program = 0;  // hash of this program

    // The kept one if it was made in the same way, else a new one.
    Recording find(const std::string& name, const std::string& recipe,
                   const std::function<Recording()>& record) const;
};

KeptRecordings kept_recordings(const std::string& folder);
