/*
 * Turns samples into energy by frequency and draws the result as a picture. spectrum_at fades one
 * stretch in and out and puts it through a recursive Fourier transform; spectrum_of adds up
 * overlapping stretches of a whole recording, and spectrum_picture takes one for each column. The
 * stretches share one table of turns, made for the greatest length and read in larger strides for
 * shorter ones.
 */
#include "sound_spectrum.h"

#include <algorithm>
#include <cmath>
#include <complex>

#include "audio/loudness.h"
#include "base/numbers.h"
#include "png.h"

namespace {

using Complex = std::complex<float>;

// The library's own also looks after infinities, which takes ten times as long.
Complex product(Complex a, Complex b) {
    return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
}

// One turn of the circle in so many steps.
std::vector<Complex> turns_of(size_t length) {
    std::vector<Complex> turns;
    for (size_t i = 0; i < length; ++i)
        turns.push_back(std::polar(1.0f, -TAU * float(i) / float(length)));
    return turns;
}

// The fast Fourier transform: the even and the odd samples each on their own, then both together.
void fourier(std::span<Complex> wave, std::span<Complex> spare, const std::vector<Complex>& turns) {
    // The result replaces the wave, and the spare is scratch space of the same size. Halving down
    // to one sample needs a length that is a power of two.
    if (wave.size() == 1) return;
    const size_t half = wave.size() / 2;
    for (size_t i = 0; i < half; ++i) {
        spare[i] = wave[2 * i];
        spare[half + i] = wave[2 * i + 1];
    }
    // The two buffers swap roles: the sorted halves lie in the spare, are transformed there, and
    // are then joined back into the wave.
    fourier(spare.first(half), wave.first(half), turns);
    fourier(spare.last(half), wave.last(half), turns);
    // A wave of 2048 uses each second entry of a table of 4096.
    const size_t stride = turns.size() / wave.size();
    for (size_t i = 0; i < half; ++i) {
        const Complex odd = product(turns[i * stride], spare[half + i]);
        wave[i] = spare[i] + odd;
        // Half a circle further on the turn has the opposite sign, so one product serves two
        // results.
        wave[half + i] = spare[i] - odd;
    }
}

constexpr size_t LENGTH = 4096;  // the most samples of a spectrum

constexpr int WIDTH = 900;
constexpr int HEIGHT = 360;
constexpr float LOWEST = 40;    // Hz, at the lower edge
constexpr float DARKEST = -75;  // dB below the brightest

uint32_t pixel_of(float brightness) {
    // Each byte climbs over a range of 0.4 from its own start, and the lowest drops out from 0.6
    // on. A brightness of 0.5 gives 63, 191 and 255.
    const auto part = [&](float from) {
        return uint32_t(255 * clamp((brightness - from) * 2.5f, 0, 1));
    };
    return part(0.4f) << 16 | part(0.2f) << 8 | part(0.0f) * (brightness < 0.6f);
}

}  // namespace

Spectrum spectrum_at(std::span<const float> samples, float rate, ptrdiff_t start, size_t length) {
    static const std::vector<Complex> TURNS = turns_of(LENGTH);
    std::vector<Complex> wave(length);
    for (size_t i = 0; i < length; ++i) {
        const ptrdiff_t place = start + ptrdiff_t(i);
        // Places outside the recording keep the 0 that the wave was made with; the start may be
        // negative.
        if (place < 0 || place >= ptrdiff_t(samples.size())) continue;
        // Rises from 0 at the start to 1 in the middle and falls again, as hard edges would smear
        // energy over all bands. The cosine comes from the table, so the length has to divide
        // LENGTH.
        const float window = (1 - TURNS[i * (LENGTH / length)].real()) / 2;
        wave[i] = samples[size_t(place)] * window;
    }
    std::vector<Complex> spare(length);
    fourier(wave, spare, TURNS);
    Spectrum spectrum{.band = rate / float(length)};
    // For real samples the upper half mirrors the lower, so it is left out.
    for (size_t i = 0; i < length / 2; ++i) spectrum.energy.push_back(std::norm(wave[i]));
    return spectrum;
}

Spectrum spectrum_of(std::span<const float> samples, float rate) {
    Spectrum sum{.band = rate / LENGTH, .energy = std::vector<float>(LENGTH / 2)};
    // Stretches overlap by half, so what one fades out at its edge lies near the middle of a
    // neighbour. Starting before 0 gives the first samples the same treatment.
    for (ptrdiff_t start = -ptrdiff_t(LENGTH); start < ptrdiff_t(samples.size());
         start += LENGTH / 2) {
        const Spectrum here = spectrum_at(samples, rate, start, LENGTH);
        for (size_t i = 0; i < sum.energy.size(); ++i) sum.energy[i] += here.energy[i];
    }
    return sum;
}

float spectrum_share(const Spectrum& spectrum, float from, float to) {
    float whole = 0;
    float part = 0;
    for (size_t i = 0; i < spectrum.energy.size(); ++i) {
        const float frequency = float(i) * spectrum.band;
        whole += spectrum.energy[i];
        // The upper limit is excluded, so ranges that touch do not count a band twice.
        if (frequency >= from && frequency < to) part += spectrum.energy[i];
    }
    return decibels_of(part / whole) / 2;  // of energy, not of height
}

void spectrum_picture(const std::string& path, std::span<const float> samples, float rate) {
    std::vector<float> levels;  // dB, column by column
    for (int x = 0; x < WIDTH; ++x) {
        const ptrdiff_t middle = ptrdiff_t(samples.size()) * x / WIDTH;
        const Spectrum here = spectrum_at(samples, rate, middle - 1024, 2048);
        for (int y = 0; y < HEIGHT; ++y) {
            const float height = 1 - float(y) / HEIGHT;
            // Equal steps in height multiply the frequency by equal factors, from LOWEST up to
            // half the rate.
            const float frequency = LOWEST * std::pow(rate / 2 / LOWEST, height);
            // The top row lands exactly on half the rate, one past the last band, and is held back
            // to it.
            const size_t band = std::min(size_t(frequency / here.band), here.energy.size() - 1);
            // The small addend keeps silence from asking for the logarithm of 0.
            levels.push_back(decibels_of(here.energy[band] + 1e-12f) / 2);
        }
    }
    const float brightest = std::ranges::max(levels);
    std::vector<uint32_t> pixels(size_t(WIDTH) * HEIGHT);
    for (size_t i = 0; i < levels.size(); ++i) {
        // The brightest level gives 1, and one 75 dB below it gives 0.
        const float brightness = 1 - (levels[i] - brightest) / DARKEST;
        // Levels lie column by column, pixels row by row: level 361 is row 1 of column 1, hence
        // pixel 901.
        pixels[i % HEIGHT * WIDTH + i / HEIGHT] = pixel_of(clamp(brightness, 0, 1));
    }
    png_write(path, pixels, WIDTH, HEIGHT);
}
