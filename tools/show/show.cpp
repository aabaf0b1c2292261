#include "show.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/fatal.h"

namespace {

// In a function, since words add themselves before main begins, in any order.
std::vector<ShowWord>& show_words() {
    static std::vector<ShowWord> words;
    return words;
}

int help_show() {
    std::ranges::sort(show_words(), {}, &ShowWord::name);
    for (const ShowWord& word : show_words())
        fmt::print("show {:<32} {}\n", fmt::format("{} {}", word.name, word.arguments), word.help);
    return 1;
}

// How many of the words name it: "sound mix" is found before "sound".
size_t name_length(const ShowWord& word, Words words) {
    const std::string both = words.size() < 2 ? "" : words[0] + " " + words[1];
    return word.name == both ? 2 : word.name == words[0] ? 1 : 0;
}

}  // namespace

bool show_add(const ShowWord& word) {
    show_words().push_back(word);
    return true;
}

int main(int count, char** arguments) {
    fatal_install("", "");
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words.empty()) return help_show();
    const auto length = [&](const ShowWord& word) { return name_length(word, words); };
    const ShowWord& word = std::ranges::max(show_words(), {}, length);
    return length(word) == 0 ? help_show() : word.run(Words(words).subspan(length(word)));
}
