/*
 * Hashes bytes by mixing them, eight at a time, into four words of state, then folding these into
 * one number.
 */
#include "base/hashes.h"

#include <bit>

namespace {

struct SipState {
    uint64_t a = 0x736f6d6570736575;
    uint64_t b = 0x646f72616e646f6d;
    uint64_t c = 0x6c7967656e657261;
    uint64_t d = 0x7465646279746573;
};

void sip_round(SipState& s) {
    s.a += s.b;
    s.b = std::rotl(s.b, 13) ^ s.a;
    s.a = std::rotl(s.a, 32);
    s.c += s.d;
    s.d = std::rotl(s.d, 16) ^ s.c;
    s.a += s.d;
    s.d = std::rotl(s.d, 21) ^ s.a;
    s.c += s.b;
    s.b = std::rotl(s.b, 17) ^ s.c;
    s.c = std::rotl(s.c, 32);
}

void sip_word(SipState& s, uint64_t word) {
    s.d ^= word;
    sip_round(s);
    s.a ^= word;
}

}  // namespace

uint64_t stable_hash_bytes(std::string_view bytes) {
    SipState state;
    size_t at = 0;
    for (; at + 8 <= bytes.size(); at += 8) {
        uint64_t word = 0;
        std::memcpy(&word, bytes.data() + at, 8);
        sip_word(state, word);
    }
    // The last word holds the up to seven bytes left over, below the low byte of the length: ten
    // bytes make one full word, then bytes 8 and 9 under a top byte of 10. Trailing zero bytes
    // therefore change the word.
    uint64_t last = uint64_t(bytes.size()) << 56;
    for (size_t i = 0; at + i < bytes.size(); ++i)
        last |= uint64_t(uint8_t(bytes[at + i])) << 8 * i;
    sip_word(state, last);
    state.c ^= 0xff;
    for (int i = 0; i < 3; ++i) sip_round(state);
    return state.a ^ state.b ^ state.c ^ state.d;
}
