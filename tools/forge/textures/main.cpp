#include "content_out.h"
#include "station.h"

// forge_textures OUT ASSETS
int main(int, char** words) {
    const std::string recipes = words[2] + std::string("/textures/");
    const std::vector<Surface> surfaces = station_surfaces(recipes + "station.txt");
    std::vector<ContentFile> files;
    files.push_back({"station.bin", station_pack(surfaces)});
    content_write(words[1], "textures", std::move(files));
}
