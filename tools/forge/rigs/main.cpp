#include <atomic>
#include <thread>

#include "content_out.h"
#include "recipes.h"
#include "rig_text.h"

namespace {

// Each group on whatever processor is free; the texts do not depend on the order.
std::vector<std::vector<std::string>> texts_of(std::vector<std::vector<NamedRig>>& groups) {
    std::vector<std::vector<std::string>> texts(groups.size());
    std::atomic<size_t> next = 0;
    auto work = [&] {
        for (size_t i = next++; i < groups.size(); i = next++) texts[i] = rig_texts(groups[i]);
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i) workers.emplace_back(work);
    work();
    workers.clear();  // waits for all
    return texts;
}

}  // namespace

// forge_rigs OUT ASSETS: a recipe's rig "grey" becomes the text "grey.rig".
int main(int, char** words) {
    Maker maker;
    for (Recipe* recipe : RECIPES) recipe(maker);
    const auto texts = texts_of(maker.groups);
    std::vector<ContentFile> files;
    for (size_t i = 0; i < texts.size(); ++i) {
        for (size_t k = 0; k < texts[i].size(); ++k)
            files.push_back({maker.groups[i][k].name + ".rig", texts[i][k]});
    }
    content_write(words[1], "rigs", std::move(files));
}
