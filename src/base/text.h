#pragma once

#include <charconv>
#include <cmath>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// White space is that of Unicode, texts are UTF-8. Views point into the text they were made from.

std::string_view text_trim(std::string_view text);

// The pieces between white space, none of them empty.
std::vector<std::string_view> text_words(std::string_view text);

// The pieces between a separator, empty ones too: "a,,b" has three. At most `most` pieces: the last
// one then holds all the rest.
std::vector<std::string_view> text_split(std::string_view text, char separator, size_t most = -1);

// Lines without their ends, "\n" or "\r\n". A line end at the very end begins no further line.
std::vector<std::string_view> text_lines(std::string_view text);

// Takes one word away from the front, for lines whose last piece may hold blanks.
std::string_view text_take_word(std::string_view& text);

// The letters a to z; others stay.
constexpr char letter_upper(char c) {
    return c >= 'a' && c <= 'z' ? char(c - 32) : c;
}
constexpr char letter_lower(char c) {
    return c >= 'A' && c <= 'Z' ? char(c + 32) : c;
}

bool text_is_utf8(std::string_view text);

// The text with U+FFFD in place of each broken character.
std::string text_repair(std::string_view text);

// Takes one character away from the front of a text that is not empty. A broken one takes one byte
// and gives U+FFFD.
char32_t text_take_character(std::string_view& text);

// Not more than so many characters of its beginning.
std::string_view text_cut(std::string_view text, size_t characters);

// The whole text as a number, nothing before or behind it but one "+". None when it does not fit.
template <std::integral Number>
std::optional<Number> text_number(std::string_view text, int base = 10) {
    if (text.starts_with('+')) {
        text.remove_prefix(1);
        if (text.starts_with('-')) return {};
    }
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    if (error != std::errc{} || end != text.data() + text.size()) return {};
    return number;
}

// Decimal forms, with or without an exponent. Only finite numbers.
template <std::floating_point Number>
std::optional<Number> text_number(std::string_view text) {
    if (text.starts_with('+')) {
        text.remove_prefix(1);
        if (text.starts_with('-')) return {};
    }
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc{} || end != text.data() + text.size()) return {};
    if (!std::isfinite(number)) return {};
    return number;
}
