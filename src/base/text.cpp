/*
 * Cuts, decodes, checks and repairs text in UTF-8. What goes by characters rests on character_at,
 * which moves on by at least one byte, so the loops end on broken input too. blank_length and
 * word_length take turns to find words. The pieces handed out are views into the caller's bytes
 * and live no longer than these; only text_repair builds a new string.
 */
#include "base/text.h"

#include <algorithm>

namespace {

// Comes with length 1 for a byte that cannot be read. The same character properly written in the
// text has length 3, which tells them apart.
constexpr char32_t BROKEN = 0xfffd;

struct Character {
    char32_t code = BROKEN;
    size_t length = 1;
};

// Needs at least one byte, as it looks at the first without asking.
Character character_at(std::string_view text) {
    const auto first = uint8_t(text[0]);
    if (first < 0x80) return {first, 1};
    const size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    if (first < 0xc2 || first > 0xf4 || text.size() < length) return {};
    // The first byte keeps 5, 4 or 3 bits for lengths 2, 3 and 4: E2 82 AC gives 2, then 0x82,
    // then 0x20AC.
    char32_t code = first & (0x7f >> length);
    for (size_t i = 1; i < length; ++i) {
        if ((text[i] & 0xc0) != 0x80) return {};
        code = code << 6 | (text[i] & 0x3f);
    }
    // By length, the lowest code that needs so many bytes: E0 80 80 would be 0 in three bytes and
    // is refused.
    constexpr char32_t LOWEST[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool is_half = code >= 0xd800 && code < 0xe000;
    if (code < LOWEST[length] || code > 0x10ffff || is_half) return {};
    return {code, length};
}

bool is_blank(char32_t code) {
    if (code < 0x80) return code == ' ' || (code >= '\t' && code <= '\r');
    constexpr char32_t WIDE_BLANKS[] = {0x85, 0xa0, 0x1680, 0x2028, 0x2029, 0x202f, 0x205f, 0x3000};
    return (code >= 0x2000 && code <= 0x200a) || std::ranges::count(WIDE_BLANKS, code) > 0;
}

// Bytes of white space at the front.
size_t blank_length(std::string_view text) {
    size_t at = 0;
    while (at < text.size()) {
        const Character next = character_at(text.substr(at));
        if (!is_blank(next.code)) break;
        at += next.length;
    }
    return at;
}

size_t word_length(std::string_view text) {
    size_t at = 0;
    while (at < text.size()) {
        if (text[at] > ' ' && text[at] < 0x7f) {  // nearly all there is
            ++at;
            continue;
        }
        const Character next = character_at(text.substr(at));
        if (is_blank(next.code)) break;
        at += next.length;
    }
    return at;
}

}  // namespace

std::string_view text_trim(std::string_view text) {
    text.remove_prefix(blank_length(text));
    size_t end = 0;
    // Each round starts on a word, so it moves on; `end` stays behind the last word, and blanks
    // after it fall away.
    for (size_t at = 0; at < text.size(); at += blank_length(text.substr(at))) {
        at += word_length(text.substr(at));
        end = at;
    }
    return text.substr(0, end);
}

std::string_view text_take_word(std::string_view& text) {
    text.remove_prefix(blank_length(text));
    const std::string_view word = text.substr(0, word_length(text));
    text.remove_prefix(word.size());
    return word;
}

std::vector<std::string_view> text_words(std::string_view text) {
    std::vector<std::string_view> words;
    for (;;) {
        const std::string_view word = text_take_word(text);
        if (word.empty()) return words;
        words.push_back(word);
    }
}

// The last piece keeps its separators: "a,b,c" with `most` 2 gives "a" and "b,c". There is always
// at least one piece, and empty ones stay.
std::vector<std::string_view> text_split(std::string_view text, char separator, size_t most) {
    std::vector<std::string_view> pieces;
    while (pieces.size() + 1 < most) {
        const size_t end = text.find(separator);
        if (end == text.npos) break;
        pieces.push_back(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    pieces.push_back(text);
    return pieces;
}

std::vector<std::string_view> text_lines(std::string_view text) {
    std::vector<std::string_view> lines;
    if (text.empty()) return lines;
    // A closing line break begins no new line: "a\n" is one line, "a\n\n" two.
    if (text.ends_with('\n')) text.remove_suffix(1);
    lines = text_split(text, '\n');
    for (std::string_view& line : lines)
        if (line.ends_with('\r')) line.remove_suffix(1);
    return lines;
}

char32_t text_take_character(std::string_view& text) {
    const Character first = character_at(text);
    text.remove_prefix(first.length);
    return first.code;
}

std::string_view text_cut(std::string_view text, size_t characters) {
    std::string_view rest = text;
    while (!rest.empty() && characters-- > 0) text_take_character(rest);
    return text.substr(0, text.size() - rest.size());
}

bool text_is_utf8(std::string_view text) {
    while (!text.empty()) {
        const Character first = character_at(text);
        if (first.code == BROKEN && first.length == 1) return false;
        text.remove_prefix(first.length);
    }
    return true;
}

std::string text_repair(std::string_view text) {
    std::string good;
    while (!text.empty()) {
        const Character next = character_at(text);
        const bool is_broken = next.code == BROKEN && next.length == 1;
        good += is_broken ? "\ufffd" : text.substr(0, next.length);
        // A broken start takes the continuation bytes behind it along, so E2 82 before a letter
        // gives one mark; loose ones without a start give one each.
        const bool begins_longer = is_broken && uint8_t(text[0]) >= 0xc2;
        text.remove_prefix(next.length);
        while (begins_longer && !text.empty() && (text[0] & 0xc0) == 0x80) text.remove_prefix(1);
    }
    return good;
}
