/*
 * Runs a real host in memory against a script of datagrams and checks the game after each one. A
 * script is a row of entries, each a sender byte and a block of bytes; host_examples writes
 * well-formed ones and host_try reads whatever it is given. Each entry passes through the
 * LetterBox into net_tick, then the game takes a step with the guests' inputs, the host sends its
 * answers, and game_inspect ends the program if a rule is broken. Time is counted in ticks rather
 * than read from a clock.
 */
#include "fuzz_host.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>
#include <utility>

#include "base/bytes.h"
#include "base/fatal.h"
#include "base/random.h"
#include "game/sectors.h"
#include "game/settings.h"
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "net/codec.h"
#include "net/net.h"
#include "net/net_datagrams.h"

namespace {

constexpr uint64_t SENDERS = 8;
constexpr size_t LONGEST = 600;  // of their datagrams

void demand(bool holds, std::string_view what) {
    if (!holds) fatal(what);
}

// The host tells the console who comes and goes, which is too much here.
class SilentConsole {
public:
    SilentConsole() {
        const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
        dup2(nowhere, STDOUT_FILENO);
        close(nowhere);
    }
    ~SilentConsole() {
        // Flushed while the output still leads nowhere, else text left in the buffer would reach
        // the console once it is back.
        std::fflush(stdout);
        dup2(console, STDOUT_FILENO);
        close(console);
    }
    SilentConsole(const SilentConsole&) = delete;
    SilentConsole& operator=(const SilentConsole&) = delete;

private:
    // Set before the constructor's body runs, so this is a copy of the true output. The flush
    // before it lets earlier text out to where it belongs.
    int console = (std::fflush(stdout), dup(STDOUT_FILENO));
};

struct Sent {
    PeerAddr sender{};
    Datagram bytes{};
};

// Hands out what was put into it, and swallows all answers.
class LetterBox : public Link {
public:
    // Keeps only a reference: the queue belongs to host_try, which declares it before the Net so
    // that it outlives this link.
    explicit LetterBox(std::deque<Sent>& waiting) : letters(waiting) {}

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        // Tells the host that there is nothing more to fetch in this tick.
        if (letters.empty()) return NOBODY;
        const Sent first = std::move(letters.front());
        letters.pop_front();
        buffer = first.bytes;
        return first.sender;
    }
    void send(const PeerAddr&, const std::vector<uint8_t>&) override {}

private:
    std::deque<Sent>& letters;
};

Level yard_level() {
    constexpr uint32_t SIZE = 14;
    Level level;
    level.name = "YARD";
    level.width = level.height = SIZE;
    const size_t cells = SIZE * SIZE;
    level.kind.assign(cells, CellKind::open);
    level.style.assign(cells, 0);
    level.liquid.assign(cells, 0);
    level.floor.assign(cells, 0);
    level.ceil.assign(cells, 160);
    // One turn of the loop sets a cell on each of the four sides; the corners are set twice, to
    // the same kind.
    for (int i = 0; i < int(SIZE); ++i)
        for (const Cell wall : {
                 Cell{i,        0       },
                 {i,        SIZE - 1},
                 {0,        i       },
                 {SIZE - 1, i       }
        })
            level.kind[world_index(level, wall)] = CellKind::wall_1;
    level.start = cell_centre({SIZE / 2, SIZE / 2});
    // The yard is built by hand, so a level that cannot be finished is a mistake here and not in
    // the script.
    demand(level_finish(level).has_value(), "the yard is no level");
    return level;
}

// Marines who join have every weapon.
Game yard_game() {
    Game game;
    game.rng = 1;
    game.cycle = 2;
    game.crew.entry_wait = true;
    game.models = models_shared();
    game.rigs = rigs_shared();
    // The level, models and rigs come before the marine and the machines, which are made from the
    // game as it is by then.
    game.level = yard_level();
    game.players = {player_reset_spawn(game, 0)};
    for (const MachineKind kind : {MachineKind::grey, MachineKind::spitter, MachineKind::lasher}) {
        // The column is 3 to 10 whatever the kind, so in a yard of 14 cells no machine starts in
        // the outer walls.
        Machine machine = machine_new(kind, cell_centre({3 + int(kind) % 8, 3}), game);
        machine.id = uint8_t(game.machines.size() + 1);
        machine.awake = true;
        game.machines.push_back(std::move(machine));
    }
    return game;
}

bool is_number(Vec3 value) {
    return std::isfinite(value.x) && std::isfinite(value.y) && std::isfinite(value.z);
}

void game_inspect(const Game& game) {
    demand(game.players.size() <= SEATS, "more marines than seats");
    // The index is tested first, as the marine may be looked up only when there is one.
    demand(game.local_index < game.players.size() && local_marine(game)->id == game.local_id,
           "the host has lost its own marine");
    for (const Player& marine : game.players) {
        demand(is_number(marine.pos) && is_number(marine.velocity), "a marine is nowhere");
        demand(std::isfinite(marine.yaw) && std::isfinite(marine.pitch), "a marine looks nowhere");
        // Each marine finds itself once, so a count of 2 means that two share an id.
        demand(std::ranges::count(game.players, marine.id, &Player::id) == 1, "a seat for two");
    }
    for (const Machine& machine : game.machines)
        demand(is_number(machine.pos), "a machine is nowhere");
}

// What a guest sends in some moment of its game.
Datagram moment(uint64_t& random, uint32_t& sequence) {
    constexpr PlayerInput RUN{.forward = 1, .strafe = -1, .weapon = 1};
    GuestInputs sent;
    // From 0 to 11 inputs, so an empty message occurs as well.
    for (uint64_t count = splitmix_draw(random) % 12; count > 0; --count) {
        PlayerInput input = RUN;
        input.yaw = float(splitmix_draw(random) % 7);
        // Counts on from letter to letter, as the caller keeps the number; later inputs are thus
        // never numbered lower within a script.
        input.sequence = ++sequence;
        input.weapon = uint8_t(splitmix_draw(random) % WEAPONS);
        const uint64_t buttons = splitmix_draw(random);
        // Either of two bits will do, so it fires in about three of four inputs; the other buttons
        // have one bit each and are down in half of them.
        input.fire = buttons & 3;
        input.second = buttons & 4;
        input.use = buttons & 8;
        input.shoulder = buttons & 16;
        input.restart = buttons & 32;
        sent.inputs.push_back(input);
    }
    return datagram_write(sent);
}

Datagram letter(uint64_t& random, uint32_t& sequence) {
    // Out of 16 letters about one is a goodbye, one a voice, two ask to join and twelve carry
    // inputs.
    switch (splitmix_draw(random) % 16) {
        case 0:
            return GOODBYE;
        case 1:
            return {uint8_t(DatagramKind::voice), 3, 1, 2, 3, 4, 5, 6, 7};
        case 2:
        case 3:
            return datagram_write(JoinRequest{"yard", "ann"});
        default:
            return moment(random, sequence);
    }
}

}  // namespace

std::vector<std::string> host_examples() {
    std::vector<std::string> examples;
    // The seed is the loop's number, so the same twenty scripts come out each time. The draws use
    // a copy, as drawing changes it.
    for (uint64_t random = 1; random <= 20; ++random) {
        uint64_t draws = random;
        uint32_t sequence = 0;
        std::vector<uint8_t> script;
        Writer bytes(script);
        // Senders 1 to 3 ask to join first, so the letters after that can reach a game with guests
        // in it.
        for (const uint8_t sender : {1, 2, 3}) {
            bytes.uint8(sender);
            bytes.long_block(
                datagram_write(JoinRequest{"yard", std::string(1, char('a' + sender))}), LONGEST);
        }
        for (int i = 0; i < 25; ++i) {
            // 0 to 3, where 0 has not asked to join at the outset and so starts as a stranger.
            bytes.uint8(splitmix_draw(draws) % 4);
            bytes.long_block(letter(draws, sequence), LONGEST);
        }
        examples.emplace_back(script.begin(), script.end());
    }
    return examples;
}

bool host_try(const std::string& script) {
    // Declared first and so destroyed last: what the host prints while it is taken down is
    // swallowed too.
    const SilentConsole silence;
    std::deque<Sent> letters;
    Net net{.name = "HOST", .build = "yard"};
    NetHost host = net_host_new(net.name, net.build);
    host.links.push_back(std::make_unique<LetterBox>(letters));
    net.role = std::move(host);
    Game game = yard_game();

    Reader bytes({reinterpret_cast<const uint8_t*>(script.data()), script.size()});
    Instant now{};
    bool anybody = false;
    // An entry that breaks off still gets its tick; the loop ends after it, since the reader is no
    // longer ok.
    while (bytes.ok() && bytes.bytes_left() > 0) {
        uint8_t sender = 0;
        Sent sent;
        bytes.uint8(sender);
        bytes.long_block(sent.bytes, LONGEST);
        // Any byte gives one of eight senders: 11 becomes 3.
        sent.sender = PipeId{sender % SENDERS};
        letters.push_back(std::move(sent));
        now = instant_after(now, TICK);
        // The order matters: net_tick fetches the letter, game_step uses the inputs it brought,
        // and only then is the new state sent and inspected.
        net_tick(net, game, now, TICK);
        game_step(game, {.fire = true}, host_take_tick_inputs(net_host(net)->peers));
        net_send_step(net, game, {}, now);
        // Stays true once a guest was in, even if all have left by the end of the script.
        anybody |= !net_host(net)->peers.empty();
        game_inspect(game);
    }
    return anybody;
}
