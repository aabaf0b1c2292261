/*
 * Writes generated files to disk and an assembler source that pulls them into the program with a
 * table of their names and contents. Each write first compares the bytes on disk, so the age of a
 * file changes only with its content. The table depends on the files, so it is removed before they
 * are written and written last.
 */
#include "content_out.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

std::string file_bytes(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

namespace {

bool file_holds(const std::filesystem::path& path, std::string_view bytes) {
    // The test for existence matters for empty content: a missing file also reads as no bytes and
    // would pass as already written.
    return std::filesystem::exists(path) && file_bytes(path) == bytes;
}

// The table has the layout of EmbeddedFile: two string views, each a length and an address.
std::string assembler_text(const std::string& out, std::string_view family,
                           const std::vector<ContentFile>& files) {
    std::string data = "    .section .rodata\n";
    std::string table = fmt::format(
        "    .section .data.rel.ro,\"aw\"\n    .balign 8\n    .global content_{0}_count\n"
        "content_{0}_count: .quad {1}\n    .global content_{0}\ncontent_{0}:\n",
        family, files.size());
    for (size_t i = 0; i < files.size(); ++i) {
        const auto& [name, bytes] = files[i];
        data += fmt::format("    .balign 16\nf{0}: .incbin \"{1}/{2}/{3}\"\nn{0}: .ascii \"{3}\"\n",
                            i, out, family, name);
        // Lengths come from here because neither the name nor the bytes end in a zero. "grey.txt"
        // gives 8, its label, the size of its content and that label.
        table += fmt::format("    .quad {}, n{}, {}, f{}\n", name.size(), i, bytes.size(), i);
    }
    return data + table + "    .section .note.GNU-stack,\"\",@progbits\n";
}

}  // namespace

void file_update(const std::filesystem::path& path, std::string_view bytes) {
    if (file_holds(path, bytes)) return;
    std::ofstream file(path, std::ios::binary);
    file.write(bytes.data(), std::streamsize(bytes.size()));
    // Closing flushes what is still buffered, so a full disk shows in the test below.
    file.close();
    if (file) return;
    fmt::print(stderr, "cannot write {}\n", path.string());
    std::exit(1);
}

void content_write(const std::string& out, std::string_view family,
                   std::vector<ContentFile> files) {
    // A fixed order keeps the table's text the same however the caller gathered the files.
    std::ranges::sort(files, {}, &ContentFile::name);
    const std::filesystem::path folder = std::filesystem::path(out) / family;
    std::filesystem::create_directories(folder);
    // The assembler does not look at the files that it includes, only at the table's own age.
    const std::filesystem::path table = std::filesystem::path(out) / fmt::format("{}.S", family);
    const auto is_new = [&](const ContentFile& file) {
        return !file_holds(folder / file.name, file.bytes);
    };
    // New bytes of the same length leave the table's text unchanged, and `file_update` would then
    // keep the old table with its old age.
    if (std::ranges::any_of(files, is_new)) std::filesystem::remove(table);
    for (const ContentFile& file : files) file_update(folder / file.name, file.bytes);
    file_update(table, assembler_text(out, family, files));
}
