/*
 * Emits each note from the same source, with its own pitch multiplied by the common one.
 */
#include "audio/notes.h"

void notes_emit(EarsState& ears, const Game& game, Vec3 source, const Notes& notes, float pitch) {
    for (const SoundNote& note : notes)
        ears_emit(ears, game, note.sound, source,
                  {.gain = note.gain, .pitch = pitch * note.pitch, .delay = note.delay});
}
