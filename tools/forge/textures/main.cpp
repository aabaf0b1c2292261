#include "content_out.h"

// forge_textures OUT ASSETS
int main(int, char** words) {
    content_write(words[1], "textures", {});
}
