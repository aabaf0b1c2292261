/*
 * Plays scripts of datagrams into a host or a guest, with one game tick after each letter. A
 * script is a plain string of bytes, which Script writes and script_play reads: for each letter a
 * sender and a block with its length. host_examples makes up what guests might send, and
 * guest_examples plays that to a host and keeps its answers. host_try and guest_try play one
 * script and tell whether it got as far as a seated guest or a received state. Letters travel
 * through a Post in memory, not over a network.
 */
#include "fuzz_net.h"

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
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "net/net.h"
#include "net/net_datagrams.h"
#include "net/predict.h"

namespace {

// The sender's byte is taken modulo this, so every byte names a sender: 1 and 9 are the same one.
constexpr uint64_t SENDERS = 8;
// Script and script_play must use the same limit, or a block that was written could not be read
// back.
constexpr size_t LONGEST = 5000;  // of their datagrams

void demand(bool holds, std::string_view what) {
    if (!holds) fatal(what);
}

// The host tells the console who comes and goes, which is too much here.
class SilentConsole {
public:
    SilentConsole() {
        const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
        // From here on descriptor 1 leads to nowhere, so the descriptor that was opened for it can
        // be closed.
        dup2(nowhere, STDOUT_FILENO);
        close(nowhere);
    }
    ~SilentConsole() {
        // Whatever is still buffered must go to nowhere before the console is back, or it would
        // show up there after all.
        std::fflush(stdout);
        dup2(console, STDOUT_FILENO);
        close(console);
    }
    // A copy would restore and close the same descriptor a second time.
    SilentConsole(const SilentConsole&) = delete;
    SilentConsole& operator=(const SilentConsole&) = delete;

private:
    // Members are set up before the body of the constructor runs, so this saves the real output
    // before it is redirected. The flush lets earlier text out first.
    int console = (std::fflush(stdout), dup(STDOUT_FILENO));
};

struct Letter {
    PeerAddr peer{};
    Datagram bytes{};
};

// What lies in a link, both ways.
struct Post {
    // What the side under test will receive, oldest first; its own letters gather in sent.
    std::deque<Letter> arrived{};
    std::vector<Letter> sent{};
};

class LetterBox : public Link {
public:
    explicit LetterBox(Post& both_ways) : post(both_ways) {}

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        if (post.arrived.empty()) return NOBODY;
        const Letter first = std::move(post.arrived.front());
        post.arrived.pop_front();
        buffer = first.bytes;
        return first.peer;
    }
    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override {
        post.sent.push_back({to, bytes});
    }

private:
    // Only borrowed: the box is handed over to the net, while the caller keeps the post to fill
    // and read it. The post must outlive the net.
    Post& post;
};

PeerAddr sender(uint8_t number) {
    return PipeId{number % SENDERS};
}

// --- Scripts ---

struct Script {
    std::vector<uint8_t> text{};
    // Writes into text, which therefore has to be declared before it.
    Writer bytes{text};

    void add(uint8_t from, const Datagram& datagram) {
        bytes.uint8(from);
        bytes.long_block(datagram, LONGEST);
    }
    std::string take() const { return {text.begin(), text.end()}; }
};

void script_play(const std::string& script, Post& post, auto each) {
    Reader bytes({reinterpret_cast<const uint8_t*>(script.data()), script.size()});
    // An empty script plays no tick at all. A damaged one ends the loop as soon as the reader has
    // failed.
    while (bytes.ok() && bytes.bytes_left() > 0) {
        uint8_t from = 0;
        Letter letter;
        bytes.uint8(from);
        bytes.long_block(letter.bytes, LONGEST);
        letter.peer = sender(from);
        post.arrived.push_back(std::move(letter));
        // Called with one new letter in the post, so the number of letters is also the number of
        // ticks.
        each();
    }
}

// --- The game ---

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
    for (int i = 0; i < int(SIZE); ++i)
        for (const Cell wall : {
                 Cell{i,        0       },
                 {i,        SIZE - 1},
                 {0,        i       },
                 {SIZE - 1, i       }
        })
            level.kind[world_index(level, wall)] = CellKind::wall_1;
    // The walls take the outermost cells, which leaves 12 by 12 open ones around this start.
    level.start = cell_centre({SIZE / 2, SIZE / 2});
    demand(level_finish(level).has_value(), "the yard is no level");
    return level;
}

// Marines who join have every weapon.
Game yard_game() {
    Game game;
    // A fixed seed, so that the game doesn't bring chance of its own into a script.
    game.rng = 1;
    game.cycle = 2;
    game.crew.entry_wait = true;
    game.models = models_shared();
    game.rigs = rigs_shared();
    game.level = yard_level();
    // Comes after the level, because the spawn is worked out from the game as it is by then.
    game.players = {player_reset_spawn(game, 0)};
    for (const MachineKind kind : {MachineKind::grey, MachineKind::spitter, MachineKind::lasher}) {
        // The column is between 3 and 10 whatever the kind's number, so always inside the walls.
        Machine machine = machine_new(kind, cell_centre({3 + int(kind) % 8, 3}), game);
        machine.id = uint8_t(game.machines.size() + 1);
        machine.awake = true;
        game.machines.push_back(std::move(machine));
    }
    return game;
}

void game_inspect(const Game& game) {
    demand(game.players.size() <= SEATS, "more marines than seats");
    // The index is checked first, because the marine is looked up only if it holds.
    demand(game.local_index < game.players.size() && local_marine(game)->id == game.local_id,
           "the host has lost its own marine");
    for (const Player& marine : game.players) {
        // One infinite value or NaN taken from a datagram would spread through the sums of later
        // ticks, so it is looked for after each one.
        demand(is_finite(marine.pos) && is_finite(marine.velocity), "a marine is nowhere");
        demand(std::isfinite(marine.yaw) && std::isfinite(marine.pitch), "a marine looks nowhere");
        // The count includes the marine itself, so 1 means that nobody else has its id.
        demand(std::ranges::count(game.players, marine.id, &Player::id) == 1, "a seat for two");
    }
    for (const Machine& machine : game.machines)
        demand(is_finite(machine.pos), "a machine is nowhere");
}

// --- The host ---

// What a guest sends in some moment of its game.
Datagram moment(uint64_t& random, uint32_t& sequence) {
    constexpr PlayerInput RUN{.forward = 1, .strafe = -1, .weapon = 1};
    GuestInputs sent;
    // From 0 to 11 inputs, so an empty list is tried too. The sequence belongs to the caller and
    // goes on rising from one datagram to the next.
    for (uint64_t count = splitmix_draw(random) % 12; count > 0; --count) {
        PlayerInput input = RUN;
        input.yaw = float(splitmix_draw(random) % 7);
        input.sequence = ++sequence;
        input.weapon = uint8_t(splitmix_draw(random) % WEAPONS);
        const uint64_t buttons = splitmix_draw(random);
        // Two bits for fire make it true three times in four; the other buttons have one bit and
        // are down half the time. A draw of 4 gives second without fire.
        input.fire = buttons & 3;
        input.second = buttons & 4;
        input.use = buttons & 8;
        input.shoulder = buttons & 16;
        input.restart = buttons & 32;
        sent.inputs.push_back(input);
    }
    return datagram_write(sent);
}

Datagram guest_datagram(uint64_t& random, uint32_t& sequence) {
    // Of sixteen draws, one says goodbye, one sends voice, two ask to join and twelve send inputs,
    // so that games last a while between the interruptions.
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

bool host_play(const std::string& script, Post& post) {
    // Declared first and so destroyed last: what the net prints while it is taken down stays
    // silent too.
    const SilentConsole silence;
    Net net{.name = "HOST", .build = "yard"};
    NetHost& host = net.role.emplace<NetHost>(net_host_new(net.name, net.build));
    host.links.push_back(std::make_unique<LetterBox>(post));
    Game game = yard_game();
    // Starts at zero and moves by one tick for each letter, so the speed of the computer doesn't
    // matter.
    Instant now{};
    bool anybody = false;
    script_play(script, post, [&] {
        now = instant_after(now, TICK);
        // The letter is taken in first, then its inputs go into the tick, and then the outcome is
        // sent. The game is inspected after all three.
        net_tick(net, game, now, TICK);
        game_step(game, {.fire = true}, host_take_tick_inputs(host.peers));
        net_send_step(net, game, {}, now);
        // Stays true once a guest has been seated, even if it leaves again.
        anybody |= !host.peers.empty();
        game_inspect(game);
    });
    return anybody;
}

}  // namespace

std::vector<std::string> host_examples() {
    std::vector<std::string> examples;
    for (uint64_t number = 1; number <= 20; ++number) {
        // The number is the seed, so the same twenty scripts come out each time.
        uint64_t random = number;
        uint32_t sequence = 0;
        Script script;
        // Three guests ask to join before anything else, so that the inputs that follow can reach
        // seated marines. Sender 0 takes part below without having asked here.
        for (const uint8_t guest : {1, 2, 3})
            script.add(guest, datagram_write(JoinRequest{"yard", std::to_string(guest)}));
        for (int i = 0; i < 25; ++i)
            script.add(splitmix_draw(random) % 4, guest_datagram(random, sequence));
        examples.push_back(script.take());
    }
    return examples;
}

bool host_try(const std::string& script) {
    Post post;
    return host_play(script, post);
}

// What a host has answered the first guest.
std::vector<std::string> guest_examples() {
    std::vector<std::string> examples;
    for (const std::string& played : host_examples()) {
        Post post;
        host_play(played, post);
        Script script;
        // Kept as letters from sender 0, since that is where guest_try expects its host.
        for (const Letter& letter : post.sent)
            if (letter.peer == sender(1)) script.add(0, letter.bytes);
        examples.push_back(script.take());
    }
    return examples;
}

bool guest_try(const std::string& script) {
    Post post;
    Net net{.name = "GUEST", .build = "yard"};
    net.role = net_client_new(std::make_unique<LetterBox>(post), sender(0), net.name, net.build);
    Game game = yard_game();
    game.is_predicted = true;
    // Cleared so that the result tells whether a state arrived during this script.
    game.predict.has_state = false;
    game.predict.level_from_snapshot = true;  // the host plays in the same yard
    Instant now = instant_now();
    script_play(script, post, [&] {
        now = instant_after(now, TICK);
        net_tick(net, game, now, TICK);
        // Predicted after the letter has been taken in and before sending, because the input it
        // returns is what goes to the host.
        const PlayerInput input = predict_step(game, {.forward = 1, .fire = true});
        net_send_step(net, game, input, now);
    });
    return game.predict.has_state;
}
