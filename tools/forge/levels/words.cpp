/*
 * Cuts a line into words as views into the caller's text, so that text must outlive them. The
 * first failure clears `ok`, and later reads check it first.
 */
#include "words.h"

#include <algorithm>
#include <charconv>

std::string_view trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string_view piece_before(std::string_view& rest, char separator) {
    const size_t end = std::min(rest.find(separator), rest.size());
    const std::string_view piece = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    return trimmed(piece);
}

bool Words::more() {
    rest = trimmed(rest);
    return ok && !rest.empty();
}

std::string_view Words::word() {
    ok = more();
    return ok ? piece_before(rest, ' ') : std::string_view{};
}

// The number must fill the whole word: "12x" fails and gives 0.
int Words::whole() {
    const std::string_view text = word();
    int value = 0;
    const auto [end, fault] = std::from_chars(text.begin(), text.end(), value);
    ok = ok && fault == std::errc{} && end == text.end();
    return ok ? value : 0;
}
