#pragma once

#include <cstdint>

#include "audio/notes.h"
#include "game/records.h"

// What an event of each kind sounds like. A kind without its row does not compile, so no event is
// mute by mistake. Shots fired, steps and doors are no events: who listens sees them change.

// Who finds the sound of an event.
enum class EventVoice : uint8_t {
    by_class,  // a blast explodes; an impact sounds like what it met: metal, rock, armour, acid ...
    blast,     // it explodes; a guest is not told that it is a blast
    metal,     // an impact rings like bare metal with a ricochet, whatever it met
    notes,     // nobody: it is always the notes of the row
    drowns,    // the same, and impacts beside it are not heard
    hits,      // the note joins the hits of the tick, unless another rings there already
    attacker,  // the attacking machine, at the same time: the event itself is silent
};

// The pitch of an explosion is drawn between the two.
struct PitchRange {
    float low = 1;
    float high = 1;
};

struct EventSound {
    EventKind kind;
    EventVoice voice;
    bool explodes;  // as a blast: near or small, by the shot that ended there
    PitchRange pitch;
    Notes notes;  // as a blast besides the explosion
};

const EventSound& event_sound(EventKind kind);
