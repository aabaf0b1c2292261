/*
 * Lays faces out on a square texture at the finest of the tried scales that fits. `sheet_pack`
 * measures a chart for each face that needs one, sends slim ones to shared strips and lets
 * `charts_place` set the rest in rows below the strips. When they don't fit, it starts anew four
 * percent coarser. Charts point into `looks`, which must outlive the sheet.
 */
#include "charts.h"

#include <algorithm>

#include "parts.h"
#include "skins.h"

namespace {

Chart chart_of(const FaceLook& look, float texels) {
    float left = 1e9f, right = -1e9f, top = 1e9f, foot = -1e9f;
    for (size_t k = 0; k < look.face->corners.size(); ++k) {
        const float x = dot(corner_of(look, k), look.across);
        const float y = dot(corner_of(look, k), look.down);
        left = std::min(left, x);
        right = std::max(right, x);
        top = std::min(top, y);
        foot = std::max(foot, y);
    }
    const float share = skin_stats(look.face->skin).texels * (look.shade > COVERED ? 0.5f : 1);
    Chart chart{.look = &look, .wide = right - left, .high = foot - top};
    // The point of the face's plane at the rectangle's left and top edge. The sum holds as long as
    // the three directions are of length 1 and at right angles.
    chart.origin =
        look.normal * dot(corner_of(look, 0), look.normal) + look.across * left + look.down * top;
    chart.columns = ceil_to<int>(chart.wide * (texels * share));
    chart.rows = ceil_to<int>(chart.high * (texels * share));
    return chart;
}

bool chart_is_slim(const Chart& chart, float texels) {
    if (chart.look->face->rim || chart.look->covered) return true;
    const float share =
        skin_stats(chart.look->face->skin).texels * (chart.look->shade > COVERED ? 0.5f : 1);
    return std::min(chart.wide, chart.high) * (texels * share) < 1.3f;
}

int strips_a_row(int size) {
    return size / STRIP_LENGTH;
}

// In rows, the highest charts first, each with a hem of one texel.
bool charts_place(Sheet& sheet) {
    std::ranges::stable_sort(sheet.charts, std::greater{}, &Chart::rows);
    const int a_row = strips_a_row(sheet.size);
    // The strips fill the top rows: on a texture of 256 ten fit side by side, so twelve take two
    // rows and the charts begin at y = 6.
    int x = 0, y = (int(sheet.strips.size()) + a_row - 1) / a_row * STRIP_ROWS, row = 0;
    for (Chart& chart : sheet.charts) {
        const int wide = chart.columns + 2, high = chart.rows + 2;
        if (x + wide > sheet.size) {
            x = 0;
            y += row;
            row = 0;
        }
        if (wide > sheet.size || y + high > sheet.size) return false;
        chart.x = x + 1;
        chart.y = y + 1;
        x += wide;
        row = std::max(row, high);
    }
    return true;
}

}  // namespace

int strip_of(const FaceLook& look) {
    const float light = (look.face->rim ? 0.9f : 0) + plane_level(look.normal) -
                        2.6f * std::max(0.0f, look.shade - 0.12f);
    // With a plane level of 0, an unshaded rim gets 0.9 and is light, while a plain face of shade
    // 0.5 gets about -0.99 and is dark.
    const int tone = light < -0.3f ? 0 : light < 0.9f ? 1 : 2;
    return skin_at(look, look.middle) * TONES + tone;
}

TexelPlace strip_place(const Sheet& sheet, int strip) {
    const int place = sheet.strips.at(strip), a_row = strips_a_row(sheet.size);
    return {place % a_row * STRIP_LENGTH, place / a_row * STRIP_ROWS};
}

Sheet sheet_pack(const std::vector<FaceLook>& looks, const Rig& rig) {
    for (float texels = rig.finest; texels >= 0.2f; texels *= 0.96f) {
        Sheet sheet{.size = rig.texture, .texels = texels};
        for (const FaceLook& look : looks) {
            if (!wears_skin(look) || look.like >= 0) continue;
            const Chart chart = chart_of(look, texels);
            const bool slim = chart_is_slim(chart, texels);
            (slim ? sheet.slim : sheet.charts).push_back(chart);
            // `emplace` keeps the place of a strip that is already there, so places run from 0
            // without gaps. `charts_place` needs the final count.
            if (slim) sheet.strips.emplace(strip_of(look), int(sheet.strips.size()));
        }
        if (charts_place(sheet)) return sheet;
    }
    recipe_fault(rig, "its faces do not fit on the texture");
}
