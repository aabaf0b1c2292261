/*
 * Works out trigonometry, exponentials and logarithms in double and rounds to float only on
 * return. The public functions are thin wrappers: sine, cosine and tangent share one reduction to
 * an eighth turn, the inverse functions all go through arc_tangent_wide, and power chains
 * logarithm_wide into exponential_wide. Each kernel shrinks its argument until a short polynomial
 * is enough, then undoes the shrinking. Nothing here keeps state.
 */
#include "base/trig.h"

#include <bit>
#include <cstdint>
#include <limits>

#include "base/numbers.h"

namespace {

constexpr double QUARTER = 1.5707963267948966;
constexpr double LN_2 = 0.6931471805599453;

// std::floor and std::round are slow calls on plain x86-64 processors.
int64_t nearest(double value) {
    return truncate_to<int64_t>(value + (value < 0 ? -0.5 : 0.5));
}

struct SineCosine {
    double sine;
    double cosine;
};

// The angle less its quarter turns lies within an eighth turn around 0, where short series serve.
SineCosine sine_cosine(float angle) {
    // A quarter turn in two pieces: products of the first one are exact.
    constexpr double COARSE = 0x1.921fb5p+0;
    // COARSE has 25 significant bits and the limit below keeps quarters under 2^26, so their
    // product fits the 53 bits of a double.
    constexpr double FINE = 1.5893254773528196e-08;
    double whole = angle;
    if (std::abs(whole) > 1e8) whole = std::fmod(whole, 4 * QUARTER);
    const int64_t quarters = nearest(whole * (1 / QUARTER));
    const double a = (whole - double(quarters) * COARSE) - double(quarters) * FINE;
    const double q = a * a;
    const double s =
        a * (1 + q * (-1.0 / 6 + q * (1.0 / 120 + q * (-1.0 / 5040 + q * (1.0 / 362880)))));
    const double c =
        1 + q * (-1.0 / 2 +
                 q * (1.0 / 24 + q * (-1.0 / 720 + q * (1.0 / 40320 + q * (-1.0 / 3628800)))));
    // The lowest two bits pick the quadrant, for negative counts too: -1 & 3 is 3. An angle of 2
    // gives quarters 1 and a = 0.429, so its sine is the cosine of 0.429, about 0.909.
    switch (quarters & 3) {
        case 0:
            return {s, c};
        case 1:
            return {c, -s};
        case 2:
            return {-s, -c};
        default:
            return {-c, s};
    }
}

// For 0 to 1. Fitted to 2e-11 below the tangent of an eighth of the half turn; above it the angle
// is measured from 45 degrees.
double arc_tangent_up_to_one(double t) {
    constexpr double EIGHTH = 0.41421356237309503;
    const bool high = t > EIGHTH;
    // The tangent of the angle less 45 degrees, so a stays within 0.4143 on both sides of 0.
    const double a = high ? (t - 1) / (t + 1) : t;
    const double q = a * a;
    double sum = 0.04707003141542535;
    for (const double factor : {-0.08456029590166704, 0.11040460463131718, -0.14281586458612447,
                                0.1999988377332939, -0.33333332096529383, 0.9999999999783764})
        sum = sum * q + factor;
    return a * sum + (high ? QUARTER / 2 : 0);
}

double arc_tangent_wide(double y, double x) {
    const double along = std::abs(x);
    const double across = std::abs(y);
    // Without this, 0 / 0 would give NaN; the signs of the zeros choose between 0 and a half turn.
    if (along == 0 && across == 0) return std::signbit(x) ? std::copysign(2 * QUARTER, y) : y;
    // Dividing the smaller by the larger keeps the argument within 0 to 1.
    double angle = across <= along ? arc_tangent_up_to_one(across / along)
                                   : QUARTER - arc_tangent_up_to_one(along / across);
    if (x < 0) angle = 2 * QUARTER - angle;
    return std::copysign(angle, y);
}

double exponential_wide(double value) {
    // e^100 is already beyond the largest float. The lower limit keeps the exponent field below
    // positive: -700 gives -1010 doublings, a field of 13.
    if (value > 100) return std::numeric_limits<double>::infinity();
    if (value < -700) return 0;
    if (value != value) return value;
    const int64_t doublings = nearest(value * (1 / LN_2));
    // For 1 there is one doubling and r = 0.307; e^0.307 = 1.359, doubled, is 2.718.
    const double r = value - double(doublings) * LN_2;
    double sum = 1.0 / 40320;
    for (const double factor :
         {1.0 / 5040, 1.0 / 720, 1.0 / 120, 1.0 / 24, 1.0 / 6, 1.0 / 2, 1.0, 1.0})
        sum = sum * r + factor;
    return sum * std::bit_cast<double>((doublings + 1023) << 52);  // a power of two
}

double logarithm_wide(double value) {
    if (value == 0) return -std::numeric_limits<double>::infinity();
    if (!(value > 0)) return std::numeric_limits<double>::quiet_NaN();
    if (std::isinf(value)) return value;
    int doublings = 0;
    double part = std::frexp(value, &doublings);  // 0.5 .. 1
    // Brings part to 0.707 .. 1.414, so s stays within 0.172 of 0 and eight terms suffice. 8 comes
    // as 0.5 and 4, and becomes 1 and 3.
    if (part < 0.7071067811865476) {
        part *= 2;
        --doublings;
    }
    const double s = (part - 1) / (part + 1);
    const double q = s * s;
    double sum = 0;
    for (int i = 15; i > 0; i -= 2) sum = sum * q + 2.0 / i;
    return s * sum + doublings * LN_2;
}

}  // namespace

float sine(float angle) {
    return float(sine_cosine(angle).sine);
}

float cosine(float angle) {
    return float(sine_cosine(angle).cosine);
}

float tangent(float angle) {
    const auto [s, c] = sine_cosine(angle);
    return float(s / c);
}

float arc_sine(float value) {
    const double v = value;
    // Beyond -1 to 1 the root is NaN, and so is the result.
    return float(arc_tangent_wide(v, std::sqrt(1 - v * v)));
}

float arc_cosine(float value) {
    const double v = value;
    return float(arc_tangent_wide(std::sqrt(1 - v * v), v));
}

float arc_tangent(float value) {
    return float(arc_tangent_wide(value, 1));
}

float arc_tangent(float y, float x) {
    return float(arc_tangent_wide(y, x));
}

float exponential(float value) {
    return float(exponential_wide(value));
}

float logarithm(float value) {
    return float(logarithm_wide(value));
}

float power(float base, float exponent) {
    // Has to come first: for a base of 0 the product below would be 0 times minus infinity, NaN.
    if (exponent == 0) return 1;
    return float(exponential_wide(exponent * logarithm_wide(base)));
}

Vec2 heading_direction(float heading) {
    const auto [s, c] = sine_cosine(heading);
    return {float(c), float(s)};
}

float heading_of(Vec2 direction) {
    return arc_tangent(direction.z, direction.x);
}

Vec3 view_direction(float yaw, float pitch) {
    const Vec2 ahead = heading_direction(yaw) * cosine(pitch);
    return at_height(ahead, sine(pitch));
}
