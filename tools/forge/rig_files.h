#pragma once

#include <string>

// From now on the program's own functions read the rigs of this folder.
void rig_files_open(const std::string& folder);
