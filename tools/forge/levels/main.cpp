#include <filesystem>

#include "content_out.h"
#include "plan.h"
#include "rig_files.h"

// forge_levels OUT ASSETS: a plan "07-the-assembly.plan" becomes the level text "07.txt".
int main(int, char** words) {
    rig_files_open(words[1] + std::string("/rigs"));  // which kits there are
    std::vector<ContentFile> files;
    for (const auto& entry :
         std::filesystem::directory_iterator(words[2] + std::string("/levels"))) {
        if (entry.path().extension() != ".plan") continue;
        const std::string name = entry.path().filename();
        files.push_back({name.substr(0, 2) + ".txt", level_text_from_plan(entry.path())});
    }
    content_write(words[1], "levels", std::move(files));
}
