/*
 * Turns the held key into voice packets and arriving packets into sound. talk_step first lets
 * key_follow open or close the microphone, then microphone_hear gathers samples and sends full
 * frames through captured_send, and last loneliness_tell explains a key that does nothing.
 * voices_hear goes the other way, from the queue of host or client through decoding, order check
 * and gain to playback. Both share TalkState, whose times of the last packets also tell
 * talkers_now whom to show.
 */
#include "net/talk.h"

#include <algorithm>
#include <cmath>

#include "audio/device.h"
#include "audio/voice_chat.h"
#include "game/game_messages.h"
#include "game/settings.h"
#include "net/net.h"
#include "net/net_datagrams.h"

namespace {

constexpr size_t MOST_CAPTURED = 8000;   // samples: half a second
constexpr size_t LEAST_LAST_WORD = 160;  // samples that are worth a packet of their own
constexpr double MICROPHONE_KEPT = 2;    // seconds after the key was let go
constexpr double SILENCE = 1;            // seconds after which a voice may begin anew
constexpr double TALKER_SHOWN = 0.3;

bool has_company(const Net& net) {
    if (const NetHost* host = net_host(net)) return !host->peers.empty();
    const NetClient* client = net_client(net);
    return client && client->welcomed && client->roster.size() >= 2;
}

// A host sends to each peer itself under its own seat; a client sends once, to the host, and
// leaves the seat at 0.
void voice_send(Net& net, const VoicePacket& packet) {
    const auto datagram = [&](uint8_t seat) {
        Datagram bytes{uint8_t(DatagramKind::voice), seat};
        bytes.insert(bytes.end(), packet.begin(), packet.end());
        return bytes;
    };
    if (NetHost* host = net_host(net))
        for (const Peer& peer : host->peers) host_send(*host, peer, datagram(host->seat));
    if (NetClient* client = net_client(net); client && client->welcomed)
        client->link->send(client->host, datagram(0));
}

// The first so many samples, as one packet.
void captured_send(Net& net, size_t count) {
    TalkState& talk = net.talk;
    const std::span<int16_t> samples(talk.captured.data(), count);
    // Works on the captured samples in place, so they must be encoded before the erase below moves
    // the rest to the front.
    voice_process_frame(talk.clean, samples);
    voice_send(net, voice_encode(talk.coder, talk.sequence++, samples));
    ++talk.sent;
    talk.captured.erase(talk.captured.begin(), talk.captured.begin() + ptrdiff_t(count));
}

// A microphone still open from the last words is used again, unless another device has been chosen
// since. Clearing the failure lets the same one be told anew at the next press.
void talk_begin(TalkState& talk, const VoiceSettings& settings) {
    talk.captured.clear();
    talk.failure.clear();
    talk.released_at.reset();
    if (talk.device != settings.microphone) talk.microphone.reset();
    if (!talk.microphone)
        talk.microphone = GAME_SWITCHES.voice_is_a_tone ? microphone_open_tone()
                                                        : microphone_open(settings.microphone);
    talk.device = settings.microphone;
    talk.talks = true;
}

void talk_end(Net& net, Instant now) {
    TalkState& talk = net.talk;
    // Less than a frame is left here, as microphone_hear sends the full ones. A rest of 160 to 639
    // samples goes out as a short packet, a smaller one is dropped.
    if (talk.captured.size() >= LEAST_LAST_WORD)
        captured_send(net, std::min(talk.captured.size(), VOICE_FRAME));
    talk.captured.clear();
    talk.released_at = now;
    talk.talks = false;
}

void key_follow(Net& net, const VoiceSettings& settings, Instant now) {
    TalkState& talk = net.talk;
    const bool wants = has_company(net) && talk.held && settings.on;
    if (wants && !talk.talks) talk_begin(talk, settings);
    if (!wants && talk.talks) talk_end(net, now);
    // It stays open for a while: the next words may follow soon.
    const bool is_kept = settings.on && (!talk.released_at ||
                                         seconds_between(*talk.released_at, now) < MICROPHONE_KEPT);
    if (!talk.talks && !is_kept) {
        talk.microphone.reset();
        talk.released_at.reset();
    }
}

// A lasting failure is told once while the key is held, since its text is kept to compare with.
// The microphone goes either way, and none is opened until the next talk_begin.
void failure_tell(TalkState& talk, Game& game, std::string_view failure) {
    if (talk.talks && talk.failure != failure) {
        talk.failure = failure;
        game_set_hud_text(game, failure, 3);
    }
    talk.microphone.reset();
}

void microphone_hear(Net& net, Game& game) {
    TalkState& talk = net.talk;
    talk.mic = MicState::idle;
    if (!talk.microphone) return;
    if (const auto failure = microphone_failure(*talk.microphone); !failure.empty())
        return failure_tell(talk, game, failure);
    std::vector<int16_t> heard;
    // What comes in between two presses is read and thrown away, so it is not sent with the next
    // words.
    microphone_read(*talk.microphone, heard);
    if (!talk.talks) return;
    talk.mic = MicState::sending;
    // Cannot wrap below zero: the loop below leaves fewer than 640 samples, so at least 7361 find
    // room. Of a longer piece the newest samples are dropped.
    const size_t room = MOST_CAPTURED - talk.captured.size();
    talk.captured.insert(talk.captured.end(), heard.begin(),
                         heard.begin() + ptrdiff_t(std::min(heard.size(), room)));
    while (talk.captured.size() >= VOICE_FRAME) captured_send(net, VOICE_FRAME);
}

// Told once each time the key is pressed.
void loneliness_tell(Net& net, Game& game, const VoiceSettings& settings) {
    TalkState& talk = net.talk;
    if (!talk.held) talk.nobody_told = false;
    if (!talk.held || !settings.on || has_company(net) || talk.microphone || talk.nobody_told)
        return;
    talk.nobody_told = true;
    game_set_hud_text(game, "VOICE: NOBODY ELSE IN THE GAME", 2);
}

// Packets overtake each other on the way; an old one comes too late.
bool is_next(const VoiceHeard& voice, uint16_t sequence, Instant now) {
    if (!voice.at || seconds_between(*voice.at, now) > SILENCE) return true;
    // Wraps with the counter: 2 after 65535 is 3 ahead and taken, while 8 after 10 is 65534 ahead
    // and refused.
    const auto ahead = uint16_t(sequence - voice.sequence);
    return ahead != 0 && ahead <= 32768;
}

// Brings everybody to about the same loudness.
float level_gain(VoiceHeard& voice, std::span<const int16_t> samples, double since_last) {
    int loudest = 0;
    for (const int16_t sample : samples) loudest = std::max(loudest, std::abs(int(sample)));
    // The peak rises at once but sinks by 0.15 a second at most, so the gain does not jump up in a
    // short pause. A peak of 0.25 gives a gain of 2.
    const float faded = voice.peak - 0.15f * float(std::min(since_last, 1.0));
    voice.peak = std::max(float(loudest) / 32768, faded);
    return voice.peak > 0.01f ? clamp(0.5f / voice.peak, 0.5f, 3) : 1;
}

void voice_hear(TalkState& talk, const VoicePiece& piece, const VoiceSettings& settings,
                Instant now) {
    const auto frame = voice_decode(piece.packet);
    if (!frame) return;
    ++talk.decoded;
    VoiceHeard& voice = talk.heard[piece.seat];
    if (!is_next(voice, frame->sequence, now)) return;
    const double since_last = voice.at ? seconds_between(*voice.at, now) : 0;
    // Noted before the mutes are looked at, so talkers_now shows a muted marine as talking too.
    voice.at = now;
    voice.sequence = frame->sequence;
    if (!settings.on || settings.mutes[piece.seat]) return;

    const float gain = clamp(level_gain(voice, frame->samples, since_last) * settings.volume, 0, 8);
    std::vector<float> samples;
    for (const int16_t sample : frame->samples) samples.push_back(float(sample) / 32768 * gain);
    if (AUDIO_LIVE) voice_chat_write(piece.seat, samples);
}

}  // namespace

void talk_step(Net& net, Game& game, Instant now) {
    const VoiceSettings settings = VOICE_SETTINGS.read();
    key_follow(net, settings, now);
    microphone_hear(net, game);
    loneliness_tell(net, game, settings);
}

void voices_hear(Net& net, uint8_t own_seat, Instant now) {
    std::vector<VoicePiece> pieces;
    // Swapped out even when voice is off, so the queue does not grow meanwhile.
    if (NetHost* host = net_host(net)) pieces.swap(host->voice_queue);
    if (NetClient* client = net_client(net)) pieces.swap(client->voice_queue);
    const VoiceSettings settings = VOICE_SETTINGS.read();
    for (const VoicePiece& piece : pieces)
        if (piece.seat < SEATS && piece.seat != own_seat)
            voice_hear(net.talk, piece, settings, now);
}

std::vector<uint8_t> talkers_now(const TalkState& talk, uint8_t own_seat, Instant now) {
    std::vector<uint8_t> talkers;
    for (uint8_t seat = 0; seat < SEATS; ++seat) {
        const auto& at = talk.heard[seat].at;
        if (at && seconds_between(*at, now) <= TALKER_SHOWN) talkers.push_back(seat);
    }
    if (talk.mic == MicState::sending) talkers.push_back(own_seat);
    return talkers;
}
