#pragma once

#include <fmt/format.h>

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#include "levels/levels.h"
#include "levels/levels_play.h"

// What the game asks of its sectors. One that breaks a rule is still read, but cannot be won, is
// unfair or looks wrong.

// What the rules look at, and where they complain.
struct Survey {
    const Level& level;
    const LevelPlay& play;  // a run through it
    std::vector<std::string>& faults;
};

using LevelRule = void (*)(const Survey& survey);

// One line for each broken rule, "door at 34,21: no wall at its end"; nothing for a good sector.
// Rules that need more than the level are handed in.
std::vector<std::string> level_faults(const Level& level,
                                      std::initializer_list<LevelRule> more = {});

template <class... Values>
void fault(const Survey& survey, fmt::format_string<Values...> text, Values&&... values) {
    survey.faults.push_back(fmt::format(text, std::forward<Values>(values)...));
}

// Sectors 0 to 10 and generated ones; from 90 on there are arenas.
bool is_campaign(const Level& level);

// Some rules are about care, not about play: only sectors that people have drawn keep them.
bool is_drawn(const Level& level);

// The larger groups of rules, called by `level_faults`.
void check_things(const Survey& survey);
void check_boss(const Survey& survey);
void check_mechanisms(const Survey& survey);
void check_halls(const Survey& survey);
void check_weather(const Survey& survey);
void check_titans(const Survey& survey);
