/*
 * Writes a record to bytes and reads it back, to check what each kind of field keeps, rounds,
 * limits or refuses. One template names the fields for both directions, so that writer and reader
 * can't drift apart. The tests then send a record whole, cut short, or with values beyond what its
 * fields can hold.
 */
#include "base/bytes.h"

#include <gtest/gtest.h>

namespace {

enum class Mood : uint8_t { calm, wary, wild };

struct Part {
    Vec3 at;
    float heat = 0;
    bool operator==(const Part&) const = default;
};

struct Sample {
    Mood mood = Mood::calm;
    int slot = 0;
    int32_t health = 0;
    float yaw = 0;
    float turn = 0;
    bool first = false;
    bool second = false;
    uint8_t low = 0;
    uint8_t high = 0;
    uint32_t run = 0;
    std::string name;
    std::vector<Part> parts;
    std::vector<uint8_t> tail;
    bool operator==(const Sample&) const = default;
};

// bytes is a Writer or a Reader. The order of the calls is the layout, and the limits given here
// hold for both.
void sample_bytes(auto& bytes, auto& sample) {
    bytes.uint8(sample.mood);
    bytes.uint8(sample.slot, 7);
    bytes.int32(sample.health);
    bytes.float32(sample.yaw);
    bytes.turn(sample.turn);
    bytes.flags(sample.first, sample.second);
    // 5 and 3 bits fill one byte, so low goes up to 31 and high up to 7.
    bytes.bits(Widths<5, 3>{}, sample.low, sample.high);
    bytes.varint(sample.run);
    bytes.text(sample.name, 5);
    bytes.list(sample.parts, 2, [&](auto& part) {
        bytes.point(part.at);
        // Steps of 1/50: 1.5 travels as 75, and the most a byte holds is 255 / 50 = 5.1.
        bytes.scaled8(part.heat, 50);
    });
    bytes.long_block(sample.tail, 300);
}

// Each value lies on a step of its field, or it wouldn't come back equal. 16383.75 is the largest
// z, 65535 quarters, and 300 bytes of tail are more than a length of one byte could tell.
const Sample SAMPLE{
    .mood = Mood::wild,
    .slot = 3,
    .health = -5,
    .yaw = 1.5f,
    .turn = -PI / 2,
    .second = true,
    .low = 17,
    .high = 5,
    .run = 1948,
    .name = "ANNA",
    .parts = {{{10.25f, -3, 7}, 1.5f}, {{0, 0, 16383.75f}, 0}},
    .tail = std::vector<uint8_t>(300, 9)
};

std::vector<uint8_t> written(const Sample& sample) {
    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    sample_bytes(bytes, sample);
    return buffer;
}

Sample read(std::span<const uint8_t> buffer, bool& ok) {
    Reader bytes(buffer);
    Sample sample;
    sample_bytes(bytes, sample);
    ok = bytes.ok();
    return sample;
}

}  // namespace

TEST(Bytes, ComeBackAsTheyWere) {
    bool ok = false;
    EXPECT_EQ(read(written(SAMPLE), ok), SAMPLE);
    EXPECT_TRUE(ok);
}

TEST(Bytes, ACutRecordIsAFaultWhereverItEnds) {
    const std::vector<uint8_t> whole = written(SAMPLE);
    for (size_t length = 0; length < whole.size(); ++length) {
        bool ok = true;
        const Sample sample = read(std::span(whole).first(length), ok);
        EXPECT_FALSE(ok) << length;
        // The tail comes last, so it is missing or cut in each of these. A part of it must not be
        // handed out.
        EXPECT_TRUE(sample.tail.empty()) << length;
    }
}

TEST(Bytes, ValuesBeyondTheirLimitsAreHeld) {
    Sample sample = SAMPLE;
    sample.slot = 200;
    // Six bytes for a limit of five. The cut goes through the last letter, and its half is read as
    // U+FFFD.
    sample.name = "ANNAЯ";
    // Three parts where two fit. The first has an x below zero, held at 0, and a y and z that are
    // too large. As y is signed, it ends at 32767 / 4 = 8191.75.
    sample.parts = {
        {{-8, 1e9f, 1e9f}, 99},
        {       },
        {                }
    };
    bool ok = false;
    const Sample got = read(written(sample), ok);
    EXPECT_TRUE(ok);
    EXPECT_EQ(got.slot, 7);
    EXPECT_EQ(got.name, "ANNA\ufffd");
    EXPECT_EQ(got.parts, (std::vector<Part>{
                             {{0, 8191.75f, 16383.75f},       5.1f},
                             {                              }
    }));

    // An infinite number isn't held at a limit like the others, the whole record is refused.
    sample.yaw = std::numeric_limits<float>::infinity();
    read(written(sample), ok);
    EXPECT_FALSE(ok);
}

TEST(Bytes, AnglesAndSharesHaveTheirSteps) {
    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    bytes.turn(-0.1f);
    bytes.turn(TAU);
    bytes.snorm8(-2);
    bytes.unorm8(0.5f);
    bytes.unorm8_down(0.5f);
    bytes.scaled8_up(0.01f, 10);
    // -0.1 of a turn's 65536 steps is -1043, wrapped to 64493, low byte first, and a full turn
    // wraps to 0. -2 is held at -1, which is -127 or 0x81. Half of 255 is 127.5, so 128 or,
    // rounded down, 127. 0.01 * 10 rounds up to 1, so that a little doesn't become nothing.
    EXPECT_EQ(buffer, (std::vector<uint8_t>{64493 & 255, 64493 >> 8, 0, 0, 0x81, 128, 127, 1}));
}
