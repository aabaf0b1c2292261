#pragma once

#include <string_view>

// Eight hexadecimal digits made from all sources and recipes of content. Programs with the same id
// build the same sectors and understand each other's datagrams.
std::string_view build_id();
