#include "platform/system.h"
#include "report/crash_note.h"

int main() {
    crash_note_install();
    program_end(0);
}
