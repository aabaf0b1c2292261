/*
 * Makes the four texture files from the recipes under ASSETS and hands them over to be written
 * together. The surfaces are painted once, as both the pack and the pictures need them.
 */
#include "content_out.h"
#include "icon.h"
#include "station.h"
#include "trims.h"

// forge_textures OUT ASSETS
int main(int, char** words) {
    const std::string recipes = words[2] + std::string("/textures/");
    const std::vector<Surface> surfaces = station_surfaces(recipes + "station.txt");
    std::vector<ContentFile> files;
    files.push_back({"icon.bin", icon_pixels(recipes + "icon.txt")});
    files.push_back({"station.bin", station_pack(surfaces)});
    files.push_back({"surfaces.txt", surface_pictures(surfaces)});
    files.push_back({"trims.bin", trims_pack(recipes + "trims.txt")});
    content_write(words[1], "textures", std::move(files));
}
