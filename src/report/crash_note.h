#pragma once

// From now on a failure leaves `crash.txt` in the data folder. The first thing that a run does.
void crash_note_install();
