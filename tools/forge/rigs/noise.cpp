/*
 * Turns whole coordinates into repeatable chances and blends those at the eight corners around a
 * place into smooth noise; nothing is stored, so calls may come in any order.
 */
#include "noise.h"

#include "base/random.h"

float steady_chance(int x, int y, int z, int use) {
    uint32_t bits = uint32_t(x) * 0x8da6b343u ^ uint32_t(y) * 0xd8163841u ^
                    uint32_t(z) * 0xcb1ab31fu ^ uint32_t(use) * 0x9e3779b9u;
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 12) * 0x297a2d39u;
    return unit_of_bits((bits ^ bits >> 15) << 8);
}

float lumps(Vec p, int use) {
    const int x = floor_to<int>(p.x), y = floor_to<int>(p.y), z = floor_to<int>(p.z);
    const float u = smooth(p.x - float(x)), v = smooth(p.y - float(y)), w = smooth(p.z - float(z));
    float sum = 0;
    for (int i = 0; i < 8; ++i) {
        // The bits of i pick a corner: 5 is right and far but not up. The eight shares add up to
        // 1.
        const int right = i & 1, up = i >> 1 & 1, far = i >> 2;
        const float share = (right ? u : 1 - u) * (up ? v : 1 - v) * (far ? w : 1 - w);
        sum += steady_chance(x + right, y + up, z + far, use) * share;
    }
    return sum;
}
