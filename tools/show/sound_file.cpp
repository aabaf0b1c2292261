/*
 * Builds a whole WAV file of 16-bit samples in memory, then writes it at once.
 */
#include "sound_file.h"

#include <fmt/format.h>

#include "base/bytes.h"
#include "base/fatal.h"
#include "platform/files.h"

void wav_write(const std::string& path, std::span<const float> samples, int rate, int channels) {
    const auto text = [](std::string_view letters) {
        return std::span(reinterpret_cast<const uint8_t*>(letters.data()), letters.size());
    };
    const size_t length = samples.size() * 2;
    std::vector<uint8_t> file;
    Writer bytes(file);
    bytes.rest(text("RIFF"));
    // Counts what follows this field: 4 bytes of "WAVE", 24 of the format, 8 of the data's head,
    // and the samples.
    bytes.uint32(length + 36);
    bytes.rest(text("WAVEfmt "));
    bytes.uint32(16);  // what follows of the format
    bytes.uint16(1);   // plain samples
    bytes.uint16(channels);
    bytes.uint32(rate);
    bytes.uint32(rate * channels * 2);
    // Bytes for one moment of all channels, 4 in stereo.
    bytes.uint16(channels * 2);
    bytes.uint16(16);  // bits
    bytes.rest(text("data"));
    bytes.uint32(length);
    // Clamped first, since a louder sample would not fit 16 bits; 1 becomes 32767 and -1 becomes
    // -32767.
    for (const float sample : samples)
        bytes.uint16(uint16_t(round_to<int16_t>(clamp(sample, -1, 1) * 32767)));
    const std::string_view content(reinterpret_cast<const char*>(file.data()), file.size());
    if (const auto written = file_write(path, content); !written)
        fatal(fmt::format("cannot write {}: {}", path, written.error()));
}
