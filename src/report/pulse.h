#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "game/settings.h"

// What the game tells its makers, if a server for it is named. Nothing leaves the machine
// otherwise. All of it is sent by a thread of its own; play never waits for it.

// Values as JSON has them. A number that is none becomes null; a whole one keeps its ".0".
std::string pulse_number(double value);

using PulsePayload = std::map<std::string, std::string>;  // values are JSON

// All of it as one JSON object.
std::string pulse_object(const PulsePayload& payload);

struct PulseQueue {
    std::mutex mutex{};
    std::condition_variable changed{};
    std::vector<std::string> events{};
    bool closed = false;
};

struct Reporter {
    std::shared_ptr<PulseQueue> queue{};  // none: off
    std::string address{};
    std::string install_id{};  // of the machine, kept in a file
    std::string session_id{};  // of this run
    uint64_t events = 0;
    bool from_a_maker = false;
    std::thread sender{};

    bool is_on() const { return queue != nullptr; }
};

// Off when no server is named, or when the player does not want it.
void pulse_start(Reporter& reporter, const ReportSwitches& switches, bool wanted);

void pulse_send_event(Reporter& reporter, std::string_view name, const PulsePayload& payload);

// The same without the thread: waits for the answer, so many milliseconds at most.
void pulse_send_now(Reporter& reporter, std::string_view name, const PulsePayload& payload,
                    int limit);

// From now on a fatal error is told before the program ends.
void pulse_report_failures(const Reporter& reporter);

// Sends what is left.
void pulse_stop(Reporter& reporter);
