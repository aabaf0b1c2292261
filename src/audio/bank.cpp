/*
 * Reads the effect bank and the music bank. Sound data is not copied: variants and tracks hold
 * spans into the bank's bytes, which must outlive them. In the effect bank all entries come before
 * the blocks, so blocks are assigned in a second pass; in the music bank the data of each track
 * follows its own head. A damaged effect bank is still returned, silent where no blocks were
 * assigned, while a damaged music bank gives no tracks.
 */
#include "audio/bank.h"

#include <algorithm>
#include <optional>

#include "base/bytes.h"
#include "base/embedded.h"

namespace {

std::string name_read(Reader& reader) {
    std::vector<uint8_t> name;
    reader.block(name);
    return {name.begin(), name.end()};
}

// What an entry says of its sound. Where the blocks lie follows from the offsets once all entries
// are read.
struct BankEntry {
    std::string name{};
    BankSound sound{};
    std::array<uint32_t, MOST_VARIANTS> offsets{};
};

BankEntry entry_read(Reader& reader) {
    BankEntry entry{.name = name_read(reader)};
    size_t variants = 0;
    reader.uint8(entry.sound.loop);
    reader.uint8(variants);
    reader.uint16(entry.sound.rate);
    reader.float32(entry.sound.level);
    entry.sound.count = std::min(variants, MOST_VARIANTS);
    for (size_t i = 0; i < variants; ++i) {
        BankVariant variant;
        uint32_t offset = 0;
        reader.uint32(variant.samples);
        reader.uint32(offset);
        // Variants beyond the limit are still read, so that the reader ends up at the next entry.
        // Of 15, 12 are kept and 3 dropped.
        if (i >= MOST_VARIANTS) continue;
        entry.sound.variants[i] = variant;
        entry.offsets[i] = offset;
    }
    return entry;
}

using Offsets = std::array<std::array<uint32_t, MOST_VARIANTS>, SOUND_TABLE.size()>;

// Up to the first variant that lies outside.
void blocks_find(EffectBank& bank, const Offsets& offsets, std::span<const uint8_t> blocks) {
    for (size_t sound = 0; sound < bank.size(); ++sound) {
        for (size_t i = 0; i < bank[sound].count; ++i) {
            BankVariant& variant = bank[sound].variants[i];
            const size_t offset = offsets[sound][i];
            const size_t length = blocks_length(variant.samples);
            // Offsets count from the first byte after the entries. Variants from here on keep
            // their number of samples but have no data, so they last as long as they should, in
            // silence.
            if (offset + length > blocks.size()) return;
            variant.data = blocks.subspan(offset, length);
        }
    }
}

// Takes the first track away from the bytes.
std::optional<MusicTrack> track_take(std::span<const uint8_t>& bytes) {
    Reader reader(bytes);
    MusicTrack track{.name = name_read(reader)};
    uint8_t flags = 0;
    size_t length = 0;
    reader.uint8(flags);
    reader.uint32(track.samples);
    reader.uint32(length);
    // The length must be checked before the bytes are cut, since a span may not be cut beyond its
    // end.
    reader.expect(length <= reader.bytes_left() && text_is_utf8(track.name));
    if (!reader.ok()) return {};
    track.loop = flags & 1;
    // What the reader has left begins right behind the head. After the data is cut off too,
    // `bytes` starts at the next track.
    bytes = bytes.last(reader.bytes_left());
    track.data = bytes.first(length);
    bytes = bytes.subspan(length);
    return track;
}

}  // namespace

EffectBank effect_bank_read(std::string_view text, size_t entries) {
    const std::span<const uint8_t> bytes = bytes_of(text);
    EffectBank bank{};
    if (!text.starts_with("SFX2")) return bank;
    Reader reader(bytes.subspan(4));
    size_t count = 0;
    reader.uint16(count);
    if (count != entries) return bank;

    Offsets offsets{};
    for (size_t i = 0; i < count; ++i) {
        const BankEntry entry = entry_read(reader);
        // Without all entries read, the start of the blocks is unknown, so even the sounds already
        // entered stay silent.
        if (!reader.ok()) return bank;
        const auto row = std::ranges::find(SOUND_TABLE, entry.name, &SoundSpec::name);
        if (row == SOUND_TABLE.end()) continue;
        // The table gives the place, so the order in the bank does not matter. If a name comes
        // twice, the later entry wins.
        const size_t sound = size_t(row->sound);
        bank[sound] = entry.sound;
        offsets[sound] = entry.offsets;
    }
    blocks_find(bank, offsets, bytes.last(reader.bytes_left()));
    return bank;
}

EffectBank effect_bank_read() {
    return effect_bank_read(embedded_file("sounds", "effects.bin"), SOUND_TABLE.size());
}

std::vector<MusicTrack> music_bank_read(std::string_view text) {
    if (!text.starts_with("MUS2")) return {};
    Reader reader(bytes_of(text).subspan(4));
    size_t count = 0;
    reader.uint32(count);
    std::span<const uint8_t> bytes = bytes_of(text).last(reader.bytes_left());
    std::vector<MusicTrack> list;
    for (size_t i = 0; i < count; ++i) {
        const auto track = track_take(bytes);
        if (!track) return {};
        list.push_back(*track);
    }
    // Bytes left over after the last track count as a fault too.
    return bytes.empty() ? list : std::vector<MusicTrack>{};
}

const std::vector<MusicTrack>& music_bank_tracks() {
    // Read once, even if several threads ask at the same time, and kept to the end, so spans of
    // these tracks may be stored.
    static const std::vector<MusicTrack> tracks =
        music_bank_read(embedded_file("sounds", "music.bin"));
    return tracks;
}

BlockDecoder variant_decoder(const BankSound& sound, size_t variant) {
    const BankVariant& recording = sound.variants[variant];
    return {.data = recording.data, .total = recording.samples, .loop = sound.loop};
}

BlockDecoder track_decoder(const MusicTrack& track) {
    return {.data = track.data, .total = track.samples, .loop = track.loop};
}
