#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/vectors.h"
#include "levels/levels.h"
#include "textures/texture.h"

struct Player;

// The canvas and the cameras, and what menus, map and HUD show.

struct ViewVertex {
    float vx = 0;  // view space; vz is the depth
    float vy = 0;
    float vz = 0;
    float u = 0;  // texels
    float v = 0;
    Vec3 c{};     // world position where the rasteriser lights it, else its light
    float s = 0;  // column and row in samples of the light grid
    float t = 0;
};

struct CanvasLight {
    Vec3 pos{};
    Vec3 colour{};
    float radius = 0;
};

// Baked lamp light of one face: red, green, blue. The fourth number of a sample is always 0; all
// four are read at once.
struct LightGrid {
    std::vector<Vec4> samples{};
    int width = 0;
    int height = 0;
};

// A rig in a pose: a place for each vertex, a normal for each corner.
struct RigSkin {
    std::vector<Vec3> positions{};
    std::vector<Vec3> normals{};
};

constexpr uint32_t NO_LIGHT_GRID = 0xFFFFFFFF;

// A picture with depth. Colours are 0x00RRGGBB; on the page over the GPU's picture the top byte is
// the transparency, 0 opaque.
struct Canvas {
    std::vector<uint32_t> pixels{};
    std::vector<float> depth{};              // 1 / distance, 0 nothing drawn
    std::vector<CanvasLight> lights{};       // of the frame, at most 28
    std::vector<CanvasLight> lamp_lights{};  // of the sector
    std::vector<LightGrid> light_grids{};
    std::vector<uint32_t> light_grid_index{};  // CELL_LIGHT_SLOTS a cell
    std::vector<ViewVertex> scratch_vertices{};
    std::vector<Vec3> scratch_colours{};
    RigSkin scratch_skin{};
    std::vector<float> shadow{};
    size_t width = 0;
    size_t height = 0;
    Vec3 fog_colour{8, 11, 20};
    float storm = 0;  // 0 to 1: one hardly sees through it
    Vec3 ambient{0.055f, 0.06f, 0.085f};
    Vec3 normal{0, 1, 0};
};

Canvas canvas_new(size_t width, size_t height);

struct FrameCamera {
    float sin_pitch = 0;
    float cos_pitch = 1;
    Vec2 forward{1, 0};
    Vec2 right{0, 1};
    Vec3 eye{};
    float yaw = 0;
    float pitch = 0;
    float kick = 0;   // pixels that the picture is shifted down
    float focal = 0;  // projection scale in pixels
    float centre_x = 0;
    float centre_y = 0;
};

// A camera that is not the local marine's eye: the view of the dead, of an arrival, of a boss that
// wakes. The weapon in hand and the torch are off meanwhile.
struct CameraOverride {
    std::string title{};
    std::string subtitle{};
    Vec3 pos{};
    float yaw = 0;
    float pitch = 0;
    float zoom = 0;
    float fade = 0;
};

struct CameraSide {
    Vec2 pos{};
    float side = 0;
};

struct VisibleCell {
    float key = 0;  // squared distance in cells
    int x = 0;
    int z = 0;
};

struct MarineAimRay {
    Vec3 origin{};
    uint8_t id = 0;
    Vec3 direction{};
};

struct MarineLabelAnchor {
    uint8_t id = 0;
    Vec3 point{};
};

struct MenuViewItem {
    std::string label{};
    bool enabled = true;
};

// The open menu as it is drawn.
struct MenuView {
    std::string title{};
    std::vector<MenuViewItem> items{};
    std::vector<std::string> help{};
    size_t selected = 0;
    bool demo = false;  // a bot plays behind it
};

struct CardLine {
    std::vector<std::string> texts{};
    std::string tag{};
    uint32_t colour = 0;
    bool list = false;
};

// What is told of the next sector.
struct SectorCard {
    std::string title{};
    std::vector<CardLine> lines{};
    std::string goal{};
    uint32_t level_index = 0;
    uint32_t cycle = 0;
    uint64_t sector = 0;  // the entry that it was made for
};

enum class ContactClass : uint8_t { common, strong, boss };

struct RadarContact {
    int id = 0;  // of a machine, or a titan from FIRST_TITAN_CONTACT on
    Vec2 pos{};
    float facing = 0;
    float health = 0;
    float seen = 0;  // clock
    ContactClass contact_class = ContactClass::common;
};

constexpr float HIT_MARK_TIME = 1.6f;  // seconds

struct HitMark {
    Vec2 pos{};
    float time = 0;
    std::string_view name{};  // of what did it, when that is sure
};

// A machine's shot in the last picture.
struct ShotSeen {
    Vec2 pos{};
    Vec2 start{};  // where it was fired
    float age = 0;
    size_t kind = 0;  // of the machine
};

struct RouteCell {
    int x = 0;
    int z = 0;
};

struct MapRadarState {
    std::vector<RadarContact> contacts{};
    std::vector<HitMark> hits{};
    std::vector<ShotSeen> shots{};
    std::vector<RouteCell> route{};
    std::optional<int> last_health{};
    std::array<int, MACHINE_KINDS> harm{};  // done to marines so far
    uint64_t sector = 0;                    // the entry that it belongs to
    std::optional<std::array<int, 4>> route_key{};
    std::optional<std::array<int, 4>> task_key{};  // what the next two were chosen for
    size_t task = 0;
    Vec2 task_pos{};
    float last_clock = 0;
};

enum class MapGoalKind : uint8_t { fuse, blast_door, warden, valve, energy_pylon, boss, exit };

struct MapGoal {
    std::string text{};
    Vec2 pos{};
    MapGoalKind kind = MapGoalKind::fuse;
};

struct VoiceChatState {
    std::array<bool, 4> mutes{};
    uint8_t mic_state = 0;  // 0 idle, 1 opening, 2 sending
    std::vector<uint8_t> talkers{};
    std::string status{};
};

using StageTime = std::pair<std::string_view, double>;  // ms

struct ProfilerStats {
    std::vector<StageTime> stages{};
    double frame_ms = 0;
    std::array<double, 8> phase_ms{};  // AUDIO INPUT NET SIM SNAP RENDER BLIT PRESENT
    double remainder = 0;
    uint32_t ticks = 0;
    std::vector<StageTime> shown_stages{};
    double shown_frame_ms = 0;
    std::array<double, 8> shown_phase_ms{};
    double shown_remainder = 0;
    uint32_t shown_ticks = 0;
    std::array<double, 90> history{};
    size_t history_count = 0;
    size_t history_index = 0;
    double average = 0;
    double rate = 0;
    double peak = 0;
    double low = 0;
    bool on = false;
};

// What the window keeps from picture to picture: where it looks from, what it sees, and what lies
// over the game.
struct View {
    Canvas canvas{};
    Canvas page{};  // that lies over the picture drawn on the processor
    FrameCamera camera{};
    std::optional<CameraOverride> camera_override{};
    std::optional<CameraSide> camera_side{};
    float aspect = 1.6f;                // of the picture that is shown
    float tick_blend = 1;               // 0..1 between the last two ticks
    std::vector<uint8_t> visibility{};  // per cell
    std::vector<VisibleCell> visible_cells{};
    std::vector<MarineAimRay> aim_rays{};  // as the marines were last drawn, like the next
    std::vector<MarineLabelAnchor> label_anchors{};

    std::optional<MenuView> menu_view{};
    std::optional<SectorCard> sector_card{};
    MapRadarState map_radar{};
    bool map_open = false;
    uint8_t radar_zoom = 0;
    uint8_t map_zoom = 0;
    VoiceChatState voice{};
    ProfilerStats profiler{};

    // Of the picture that the processor draws, once the sector has needed them.
    TextureSet textures{};
    uint64_t baked_sector = 0;  // the entry that they were made for
};

// With a canvas for the software picture.
View view_new();

// Along the barrel of a marine's weapon: as it was last drawn, else about where the hands hold it.
MarineAimRay marine_aim(std::span<const MarineAimRay> drawn, const Player& marine);
