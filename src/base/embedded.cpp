/*
 * Finds linked-in files by family and name, straight in the tables that the forge wrote. The views
 * returned point into those tables, so nothing is copied here.
 */
#include "base/embedded.h"

#include <algorithm>

// Written by the forge, one table and its length for each family.
extern "C" {
// The arrays are declared without a size, so each needs its count beside it to become a span.
extern const EmbeddedFile content_levels[];
extern const size_t content_levels_count;
extern const EmbeddedFile content_rigs[];
extern const size_t content_rigs_count;
extern const EmbeddedFile content_models[];
extern const size_t content_models_count;
extern const EmbeddedFile content_textures[];
extern const size_t content_textures_count;
extern const EmbeddedFile content_shader[];
extern const size_t content_shader_count;
extern const EmbeddedFile content_sounds[];
extern const size_t content_sounds_count;
}

std::span<const EmbeddedFile> embedded_files(std::string_view family) {
    if (family == "levels") return {content_levels, content_levels_count};
    if (family == "rigs") return {content_rigs, content_rigs_count};
    if (family == "models") return {content_models, content_models_count};
    if (family == "textures") return {content_textures, content_textures_count};
    if (family == "shader") return {content_shader, content_shader_count};
    if (family == "sounds") return {content_sounds, content_sounds_count};
    // An unknown family gives an empty span, in which embedded_file then finds nothing.
    return {};
}

std::string_view embedded_file(std::string_view family, std::string_view name) {
    const auto files = embedded_files(family);
    // A binary search, which relies on the tables being sorted by name. It stops at the first name
    // not below the wanted one: looking for "b.txt" among "a.txt" and "c.txt" lands on "c.txt",
    // hence the comparison afterwards.
    const auto found = std::ranges::lower_bound(files, name, {}, &EmbeddedFile::name);
    return found != files.end() && found->name == name ? found->bytes : std::string_view{};
}
