/*
 * Takes words off the front of a line; numbers are read through word() too, so a single fault in
 * `ok` stops all that follows.
 */
#include "words.h"

#include "base/text.h"

bool Words::more() {
    rest = text_trim(rest);
    return ok && !rest.empty();
}

std::string_view Words::word() {
    if (!ok) return {};
    // Asking for a word where none is left is a fault, unlike asking more().
    ok = more();
    last = ok ? text_take_word(rest) : std::string_view{};
    return last;
}

int Words::whole() {
    const auto value = text_number<int>(word());
    ok = ok && value;
    return ok ? *value : 0;
}

float Words::number() {
    const auto value = text_number<float>(word());
    ok = ok && value;
    return ok ? *value : 0;
}
