/*
 * Reads a recipe by splitting its text ever finer: layers at ';', blocks at '|', points at '>',
 * and time and range within a point. One Parser holds the recipe while it grows, and a family goes
 * through the same layers method, so numbers and text run on through it. Anything refused ends the
 * program, so a caller never gets half a recipe.
 */
#include "recipe.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "blocks.h"

namespace {

struct Parser {
    std::string_view sound;
    const std::vector<SoundFamily>& families;
    Recipe recipe{};

    // Since it never returns, callers use a value right after the check.
    [[noreturn]] void refuse(std::string_view word) const {
        fmt::print(stderr, "assets/sounds: {}: cannot read: {}\n", sound, word);
        std::exit(1);
    }

    float number(std::string_view word) const {
        const auto value = text_number<float>(word);
        if (!value) refuse(word);
        return *value;
    }

    Point point(std::string_view word) const {
        Point point;
        const auto timed = text_split(word, '@');
        if (timed.size() == 2) point.time = number(timed[1]);
        std::string_view value = timed[0];
        point.is_factor = value.starts_with('x');
        if (point.is_factor) value.remove_prefix(1);
        // Without a '~' front and back are the same piece, so low equals high. "x1.2~1.8@.5" is a
        // factor from 1.2 to 1.8 at half a second.
        const auto range = text_split(value, '~');
        if (timed.size() > 2 || range.size() > 2) refuse(word);
        point.low = number(range.front());
        point.high = number(range.back());
        return point;
    }

    Course course(std::string_view word) const {
        Course points;
        for (const std::string_view piece : text_split(word, '>')) points.push_back(point(piece));
        return points;
    }

    Block block(std::string_view text) const {
        const auto words = text_words(text);
        if (words.empty()) refuse("a bar without a block");
        Block block{.kind = block_kind(words[0])};
        if (!block.kind) refuse(words[0]);
        size_t next = 1;
        // Kinds with a word take it before the values, so those start at the third word.
        if (block.kind->word_fits) {
            if (words.size() < 2 || !block.kind->word_fits(words[1])) refuse(text);
            block.word = words[next++];
        }
        for (; next < words.size(); ++next) block.values.push_back(course(words[next]));
        // Comes last, as it judges the block by its finished values.
        if (!block_fits(block)) refuse(text);
        return block;
    }

    // "12" or "0.3.:.2"
    Repeats repeats(std::string_view word) const {
        const auto pieces = text_split(word, ':');
        if (pieces.size() == 1) return {.count = int(number(word))};
        Repeats repeats{.step = number(pieces[1])};
        // Each character is one step, and letters go on where digits end, with a as 10. "0.3." is
        // 0, a rest, 3 and a rest.
        for (const char c : pieces[0]) {
            const bool is_digit = c >= '0' && c <= '9';
            if (c == '.')
                repeats.pattern.push_back({});
            else
                repeats.pattern.push_back(float(is_digit ? c - '0' : c - 'a' + 10));
        }
        return repeats;
    }

    void use_family(Layer& layer, std::string_view text) {
        const auto words = text_words(text);
        const auto family = std::ranges::find(families, words[0].substr(1), &SoundFamily::name);
        if (family == families.end() || words.size() > 3) refuse(text);
        if (words.size() > 1) layer.pitch = number(words[1]);
        if (words.size() > 2) layer.stretch = number(words[2]);
        // The family is read anew at each use, so its layers get numbers of their own and its text
        // joins the recipe's. A changed family thus changes the key of the sounds that use it.
        layer.family = layers(family->recipe);
    }

    // What stands before the chain: start, length, level and events, in any order.
    std::string_view head(Layer& layer, std::string_view text) const {
        // Words are taken from a copy, and text moves on only when one was understood, so the
        // first word of the chain stays in place. "@.5 -6 noise | lp 900" sets start and level and
        // gives back "noise | lp 900".
        while (true) {
            std::string_view rest = text_trim(text);
            const std::string_view word = text_take_word(rest);
            if (word.starts_with('@'))
                layer.start = number(word.substr(1));
            else if (word.starts_with('/'))
                layer.length = number(word.substr(1));
            else if (word.starts_with('*'))
                layer.repeats = repeats(word.substr(1));
            else if (word.starts_with('^'))
                layer.event_length = number(word.substr(1));
            else if (const auto level = text_number<float>(word))
                layer.level = *level;
            else
                return text_trim(text);
            text = rest;
        }
    }

    Layer layer(std::string_view text) {
        // The number is taken before a family is read: if layer 0 uses a family of two plain
        // layers, those are 1 and 2, and the next layer is 3.
        Layer layer{.number = recipe.layer_count++};
        const auto pieces = text_split(head(layer, text), '|');
        size_t next = 0;
        if (pieces[0].starts_with('&')) use_family(layer, pieces[next++]);
        std::vector<Block>* chain = &layer.chain;
        for (; next < pieces.size(); ++next) {
            // "a||b" splits into a, an empty piece and b; from the empty piece on, blocks go to
            // whole.
            if (pieces[next].empty())
                chain = &layer.whole;  // between the two bars
            else
                chain->push_back(block(pieces[next]));
        }
        return layer;
    }

    std::vector<Layer> layers(std::string_view text) {
        recipe.text.append(text).append("\n");
        std::vector<Layer> list;
        for (const std::string_view piece : text_split(text, ';')) list.push_back(layer(piece));
        return list;
    }
};

}  // namespace

Recipe recipe_read(std::string_view name, std::string_view text,
                   const std::vector<SoundFamily>& families) {
    Parser parser{.sound = name, .families = families};
    const auto halves = text_split(text, '=', 2);
    parser.recipe.layers = parser.layers(halves[0]);
    if (halves.size() == 2) {
        // Added here because layers has recorded only the first half.
        parser.recipe.text.append(halves[1]);
        for (const std::string_view piece : text_split(halves[1], '|'))
            parser.recipe.sum.push_back(parser.block(piece));
    }
    // What no loudspeaker can play only takes up room.
    parser.recipe.sum.push_back(parser.block("hp 25"));
    return parser.recipe;
}
