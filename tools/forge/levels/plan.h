#pragma once

#include <string>

// The text of a level from its plan; assets/levels/README.md tells how plans are written. A fault
// in the plan ends the program with its line.
std::string level_text_from_plan(const std::string& path);
