#pragma once

#include <cstdint>
#include <expected>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

// JSON as it comes from elsewhere. Whatever is missing or of another kind is simply not there.

struct Json;
using JsonList = std::vector<Json>;
using JsonMembers = std::vector<std::pair<std::string, Json>>;

struct Json {
    // A number stays as it was written: whole ones must not lose their last digits.
    struct Number {
        std::string text{};
    };
    std::variant<std::monostate, bool, Number, std::string, JsonList, JsonMembers> value{};
};

// The whole text, or where it stops to make sense: "line 1, column 7: ...".
std::expected<Json, std::string> json_read(std::string_view text);

// Null when the value is no list.
const JsonList* json_list(const Json& json);

// The member of that name; null when there is none, or the value has no members.
const Json* json_member(const Json& json, std::string_view name);

// Members of one kind.
const std::string* json_text(const Json& json, std::string_view name);

// Written without sign, fraction or exponent, and not too large.
std::optional<uint64_t> json_whole(const Json& json, std::string_view name);

// JSON without blanks, broken into lines with two blanks for each level.
std::string json_spread(std::string_view text);

// The text in quotation marks, as JSON wants it.
std::string json_quoted(std::string_view text);
