/*
 * Keeps recordings on disk, one file for each name, with a head before the blocks. A file is used
 * only if its key and sum both match; otherwise the sound is recorded and the file overwritten.
 * The key covers the recipe text and the bytes of the running program, so a rebuilt program that
 * differs records everything anew.
 */
#include "kept.h"

#include <cstring>
#include <filesystem>
#include <fstream>

#include "base/hashes.h"
#include "content_out.h"

namespace {

struct Head {
    uint64_t key = 0;  // of program and recipe
    uint64_t sum = 0;  // of the blocks: a build that was stopped leaves half a file
    float level = 0;
};

}  // namespace

Recording KeptRecordings::find(const std::string& name, const std::string& recipe,
                               const std::function<Recording()>& record) const {
    const std::string path = folder + "/" + name;
    const uint64_t key = fnv_64(recipe, program);
    const std::string bytes = file_bytes(path);
    Head head;
    // A file too short for a head counts as not kept.
    if (bytes.size() >= sizeof head) {
        std::memcpy(&head, bytes.data(), sizeof head);
        std::string blocks = bytes.substr(sizeof head);
        if (head.key == key && head.sum == fnv_64(blocks)) return {head.level, std::move(blocks)};
    }
    Recording recording = record();
    head = {key, fnv_64(recording.blocks), recording.level};
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(&head), sizeof head);
    file << recording.blocks;
    return recording;
}

KeptRecordings kept_recordings(const std::string& folder) {
    std::filesystem::create_directories(folder);
    return {folder, fnv_64(file_bytes("/proc/self/exe"))};
}
