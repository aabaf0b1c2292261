/*
 * Packs encoded recordings into two binary banks, each starting with a four-letter tag and a
 * count. Entry i of the listing is paired with recording i, so both lists must have the same order
 * and length. The effect bank puts its blocks after all headers, while the music bank puts each
 * track's blocks right behind its header.
 */
#include "banks.h"

#include "audio/blocks.h"
#include "base/bytes.h"

namespace {}  // namespace

std::string effect_bank(const std::vector<ListedSound>& sounds,
                        const std::vector<Recording>& recordings) {
    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    bytes.rest(bytes_of("SFX2"));
    bytes.uint16(sounds.size());
    size_t offset = 0;
    for (size_t i = 0; i < sounds.size(); ++i) {
        const ListedSound& sound = sounds[i];
        bytes.text(sound.name, 255);
        bytes.uint8(sound.is_loop);
        bytes.uint8(sound.variants);
        bytes.uint16(sound.rate);
        bytes.float32(recordings[i].level);
        for (int variant = 0; variant < sound.variants; ++variant) {
            bytes.uint32(sound_samples(sound));
            bytes.uint32(offset);
            // Offsets count from the start of the block data and rest on computed lengths, so each
            // recording must hold exactly its variants' blocks, back to back.
            offset += blocks_length(sound_samples(sound));
        }
    }
    for (const Recording& recording : recordings) bytes.rest(bytes_of(recording.blocks));
    return {buffer.begin(), buffer.end()};
}

std::string music_bank(const std::vector<ListedTrack>& tracks,
                       const std::vector<Recording>& recordings) {
    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    bytes.rest(bytes_of("MUS2"));
    bytes.uint32(tracks.size());
    for (size_t i = 0; i < tracks.size(); ++i) {
        bytes.text(tracks[i].name, 255);
        bytes.flags(tracks[i].is_loop);
        bytes.uint32(tracks[i].samples);
        bytes.uint32(recordings[i].blocks.size());
        bytes.rest(bytes_of(recordings[i].blocks));
    }
    return {buffer.begin(), buffer.end()};
}
