/*
 * Reads JSON by recursive descent, looks things up in the result, and writes texts and line
 * breaks. json_read moves one Reader through the text; value_read chooses by the first character,
 * and lists and members call it again for what they hold. Faults are kept in the Reader instead of
 * being returned: the first one puts the position at the end, so that the loops run out by
 * themselves. json_spread works on bare characters, without a Json.
 */
#include "base/json.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"

namespace {

// Each level of nesting is a call within a call, so this bounds the stack. The outermost value has
// depth 0: one inside 64 lists is still read, one inside 65 is refused.
constexpr int DEEPEST = 64;

struct Reader {
    std::string_view text;
    size_t at = 0;
    std::string fault{};

    bool is_at(char c) const { return at < text.size() && text[at] == c; }
    void skip_blanks() {
        while (at < text.size() && std::string_view(" \t\r\n").find(text[at]) != text.npos) ++at;
    }
    // Blanks are skipped even when the character is not there; word_read relies on it, as it skips
    // none itself.
    bool take(char c) {
        skip_blanks();
        if (!is_at(c)) return false;
        ++at;
        return true;
    }
    // Only the first fault counts, since later ones follow from the jump to the end. Columns count
    // bytes from 1: in {"a" 1} the missing colon is at column 6. On the first line rfind gives
    // npos, which wraps to 0 with the 1 added.
    void refuse(std::string_view what) {
        if (!fault.empty()) return;
        const std::string_view before = text.substr(0, at);
        const auto line = std::ranges::count(before, '\n') + 1;
        const size_t column = before.size() - (before.rfind('\n') + 1) + 1;
        fault = fmt::format("line {}, column {}: {}", line, column, what);
        at = text.size();
    }
};

void utf8_add(std::string& out, uint32_t code) {
    if (code < 0x80) {
        out += char(code);
        return;
    }
    // The bytes after the first, with six bits in each: 0x20AC needs two and becomes E2 82 AC.
    const int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    constexpr int FIRST[] = {0, 0xC0, 0xE0, 0xF0};
    out += char(FIRST[more] | int(code >> 6 * more));
    for (int i = more - 1; i >= 0; --i) out += char(0x80 | (code >> 6 * i & 0x3F));
}

uint32_t hex_read(Reader& in) {
    const auto code = text_number<uint32_t>(in.text.substr(in.at, 4), 16);
    // Near the end substr gives fewer than four characters, so the length is checked apart from
    // the digits.
    if (!code || in.at + 4 > in.text.size()) {
        in.refuse("four hexadecimal digits are missing");
        return 0;
    }
    in.at += 4;
    return *code;
}

void escape_read(Reader& in, std::string& out) {
    constexpr std::string_view LETTERS = "\"\\/bfnrt";
    constexpr std::string_view MEANT = "\"\\/\b\f\n\r\t";
    const char letter = in.at < in.text.size() ? in.text[in.at++] : ' ';
    if (const size_t i = LETTERS.find(letter); i != LETTERS.npos) {
        out += MEANT[i];
        return;
    }
    if (letter != 'u') return in.refuse("an unknown escape");
    uint32_t code = hex_read(in);
    // Characters above 0xFFFF come as two escapes with ten bits each: D83D and DE00 give 0x10000 +
    // 0xF400 + 0x200 = 0x1F600. If the second is no low half, both together become one 0xFFFD.
    if (code >= 0xD800 && code < 0xDC00 && in.text.substr(in.at, 2) == "\\u") {
        in.at += 2;
        const uint32_t low = hex_read(in);
        code = low >= 0xDC00 && low < 0xE000 ? 0x10000 + ((code - 0xD800) << 10) + low - 0xDC00
                                             : 0xFFFD;
    }
    utf8_add(out, code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
}

// The opening quotation mark is already taken. Raw control characters, line breaks among them, are
// refused.
std::string string_read(Reader& in) {
    std::string out;
    while (!in.is_at('"')) {
        if (in.at >= in.text.size() || uint8_t(in.text[in.at]) < 0x20) {
            in.refuse("a text has no end");
            return {};
        }
        const char c = in.text[in.at++];
        if (c == '\\')
            escape_read(in, out);
        else
            out += c;
    }
    ++in.at;
    return out;
}

Json value_read(Reader& in, int depth);

Json list_read(Reader& in, int depth) {
    JsonList list;
    if (in.take(']')) return {std::move(list)};
    do list.push_back(value_read(in, depth));
    while (in.take(','));
    if (!in.take(']')) in.refuse("\",\" or \"]\" is missing");
    return {std::move(list)};
}

// A name that comes twice is kept twice, in order; json_member then finds the first.
Json members_read(Reader& in, int depth) {
    JsonMembers members;
    if (in.take('}')) return {std::move(members)};
    do {
        if (!in.take('"')) in.refuse("a name is missing");
        std::string name = string_read(in);
        if (!in.take(':')) in.refuse("\":\" is missing");
        members.emplace_back(std::move(name), value_read(in, depth));
    } while (in.take(','));
    if (!in.take('}')) in.refuse("\",\" or \"}\" is missing");
    return {std::move(members)};
}

Json word_read(Reader& in) {
    const size_t end = std::min(in.text.find_first_of(" \t\r\n,]}", in.at), in.text.size());
    const std::string_view word = in.text.substr(in.at, end - in.at);
    const bool is_number = text_number<double>(word) && word.find_first_of("xXnNiI+") != 0;
    if (word != "null" && word != "true" && word != "false" && !is_number) {
        in.refuse("a value is missing");
        return {};
    }
    in.at = end;
    if (word == "null") return {};
    if (is_number) return {Json::Number{std::string(word)}};
    return {word == "true"};
}

Json value_read(Reader& in, int depth) {
    if (depth > DEEPEST) in.refuse("too deep");
    if (in.take('"')) return {string_read(in)};
    if (in.take('[')) return list_read(in, depth + 1);
    if (in.take('{')) return members_read(in, depth + 1);
    return word_read(in);
}

}  // namespace

std::expected<Json, std::string> json_read(std::string_view text) {
    Reader in{.text = text};
    Json json = value_read(in, 0);
    in.skip_blanks();
    // After an earlier fault the position is at the end already, so this adds nothing to it.
    if (in.at < text.size()) in.refuse("something follows the value");
    if (!in.fault.empty()) return std::unexpected(in.fault);
    return json;
}

const JsonList* json_list(const Json& json) {
    return std::get_if<JsonList>(&json.value);
}

// The pointer leads into `json` and holds while that stays unchanged. A member whose value is null
// is found, unlike one that is missing.
const Json* json_member(const Json& json, std::string_view name) {
    const auto* members = std::get_if<JsonMembers>(&json.value);
    if (!members) return nullptr;
    const auto member = std::ranges::find(*members, name, &JsonMembers::value_type::first);
    return member == members->end() ? nullptr : &member->second;
}

const std::string* json_text(const Json& json, std::string_view name) {
    const Json* member = json_member(json, name);
    return member ? std::get_if<std::string>(&member->value) : nullptr;
}

std::optional<uint64_t> json_whole(const Json& json, std::string_view name) {
    const Json* member = json_member(json, name);
    const auto* number = member ? std::get_if<Json::Number>(&member->value) : nullptr;
    if (!number || number->text.starts_with('+')) return {};
    return text_number<uint64_t>(number->text);
}

std::string json_quoted(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\')
            out += fmt::format("\\{}", c);
        else if (uint8_t(c) < 0x20)
            out += fmt::format("\\u{:04x}", uint8_t(c));
        else
            out += c;
    }
    return out + '"';
}

// Brackets inside texts must not count, so in_text follows the quotation marks, and a backslash
// takes the next character along, lest \" end the text. Brackets must balance, as `level` has no
// sign. [1,{}] becomes four lines, with {} kept together.
std::string json_spread(std::string_view text) {
    std::string out;
    size_t level = 0;
    bool in_text = false;
    const auto line_begin = [&] { out += '\n' + std::string(2 * level, ' '); };
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const bool is_empty = i + 1 < text.size() && (text[i + 1] == ']' || text[i + 1] == '}');
        if (in_text) {
            out += c;
            if (c == '\\' && i + 1 < text.size())
                out += text[++i];
            else if (c == '"')
                in_text = false;
        } else if ((c == '{' || c == '[') && is_empty) {
            out += c;
            out += text[++i];
        } else if (c == '}' || c == ']') {
            --level;
            line_begin();
            out += c;
        } else {
            in_text = c == '"';
            out += c;
            if (c == '{' || c == '[') ++level;
            if (c == ':') out += ' ';
            if (c == '{' || c == '[' || c == ',') line_begin();
        }
    }
    return out;
}
