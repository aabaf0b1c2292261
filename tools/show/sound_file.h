#pragma once

#include <span>
#include <string>

// Saves samples of -1 to 1 as a WAV file, those of several channels by turns. Ends the program when
// the disk refuses.
void wav_write(const std::string& path, std::span<const float> samples, int rate, int channels = 1);
