#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "rigs/rig.h"

// Draws rigs for the eyes of developers: plain light, no game around them.

struct StudioPicture {
    int width = 0;
    int height = 0;
    std::vector<Vec3> pixels{};  // linear light, row by row from the top
};
StudioPicture picture_new(int width, int height, Vec3 colour = {});
void picture_paste(StudioPicture& onto, const StudioPicture& part, int x, int y, int zoom = 1);
void picture_save(const StudioPicture& picture, const std::string& path);

struct Figure {
    const Rig* rig = nullptr;
    std::vector<PartMatrix> pose{};
    Vec3 place{};
    float yaw = 0;  // 0 looks along x
    float scale = 1;
    std::vector<uint8_t> hidden{};  // 1 for parts that are left out; may be empty
};

// The rig in a pose, standing on the floor. What reaches below its origin, as weapons do, is
// lifted.
Figure figure_of(const Rig& rig, const std::vector<ClipLayer>& layers, float yaw);

// Looks from `eye` at `middle`. A height makes it a drawing without perspective that shows so much.
struct StudioCamera {
    Vec3 eye{};
    Vec3 middle{};
    float height = 0;
    float zoom = 4;
};

// Looks along x at the whole rig, from so many times its size above its middle.
StudioCamera camera_for(const Rig& rig, float lift);

// The same as a flat drawing, as high as it is wide, with the floor at its lower edge.
StudioCamera camera_flat(const Rig& rig);

// With a warm lamp that throws shadows, a cold one, and a floor.
StudioPicture studio_lit(const std::vector<Figure>& figures, const StudioCamera& camera, int width,
                   int height);

// Black before grey.
StudioPicture studio_outline(const std::vector<Figure>& figures, const StudioCamera& camera, int width,
                       int height);
