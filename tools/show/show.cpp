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

}  // namespace

bool show_add(const ShowWord& word) {
    show_words().push_back(word);
    return true;
}

int main(int count, char** arguments) {
    fatal_install("", "");
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words.empty()) return help_show();
    const auto word = std::ranges::find(show_words(), words[0], &ShowWord::name);
    return word == show_words().end() ? help_show() : word->run(Words(words).subspan(1));
}
