#include "content_out.h"

// forge_levels OUT ASSETS
int main(int, char** words) {
    content_write(words[1], "levels", {});
}
