/*
 * Runs all recipes, turns their groups of rigs into texts in parallel and writes one file per rig.
 */
#include "base/parallel.h"
#include "content_out.h"
#include "recipes.h"
#include "rig_text.h"

// forge_rigs OUT ASSETS: a recipe's rig "grey" becomes the text "grey.rig".
int main(int, char** words) {
    Maker maker;
    for (Recipe* recipe : RECIPES) recipe(maker);
    std::vector<std::vector<std::string>> texts(maker.groups.size());
    // Each job fills only its own slot, so no lock is needed and the order stays that of the
    // recipes.
    parallel_for(texts.size(), [&](size_t i) { texts[i] = rig_texts(maker.groups[i]); });

    std::vector<ContentFile> files;
    for (size_t i = 0; i < texts.size(); ++i) {
        for (size_t k = 0; k < texts[i].size(); ++k)
            files.push_back({maker.groups[i][k].name + ".rig", texts[i][k]});
    }
    content_write(words[1], "rigs", std::move(files));
}
