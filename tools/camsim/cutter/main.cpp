// Writes the silhouette of the person in front, once, while the programs are built.
#include <algorithm>
#include <cstdint>
#include <fstream>
#include <span>
#include <vector>

#include "camsim/painter/scene.h"
#include "camsim/people.h"
#include "camsim/silhouette.h"
#include "camsim/view.h"

namespace {

using silhouette::kSide;
using Things = std::span<const Thing>;

constexpr float kFarAway = 100;

/// How far from the lens the nearest of the things is met; `end` when none is before that.
float distanceTo(Things things, Vec direction, float end) {
    constexpr float kTouching = 0.0005f;
    for (const Thing& thing : things) {
        const float middle = dot(thing.centre, direction);
        if (dot(thing.centre, thing.centre) - middle * middle > thing.reach * thing.reach) continue;
        for (float at = std::max(middle - thing.reach, 0.0f); at < std::min(middle + thing.reach, end);) {
            const float free = thing.distance(direction * at);
            if (free < kTouching) end = at;
            at += std::max(free, kTouching);
        }
    }
    return end;
}

/// 255 where the lens sees the person, 0 elsewhere.
std::vector<std::uint8_t> cut(Things person, Things others) {
    std::vector<std::uint8_t> pixels;
    const auto tangent = [](int at) { return static_cast<float>(((at + 0.5) / kSide * 2 - 1) * kHalfWidth); };
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            const Vec direction = normalize({tangent(x), -tangent(y), 1});
            const float far = distanceTo(person, direction, kFarAway);
            pixels.push_back(far < kFarAway && distanceTo(others, direction, far) == far ? 255 : 0);
        }
    }
    return pixels;
}

/// Lets the outline fade inwards, so that it is smooth and nothing of the room clings to it.
std::vector<std::uint8_t> softened(const std::vector<std::uint8_t>& hard) {
    std::vector<std::uint8_t> soft = hard;
    for (std::size_t at = kSide + 1; at < hard.size() - kSide - 1; ++at) {
        int sum = 0;
        for (const std::size_t line : {at - kSide, at, at + kSide})
            sum += hard[line - 1] + hard[line] + hard[line + 1];
        soft[at] = static_cast<std::uint8_t>(std::max(sum - 3 * 255, 0) / 6);
    }
    return soft;
}

}  // namespace

/// cutter FILE
int main(int count, char* arguments[]) {
    if (count != 2) return 2;
    // The room is furnished with the person in front first; the next thing stands far from her.
    const std::vector<Thing> things = furnish();
    const auto next = std::ranges::find_if(things, [](const Thing& thing) {
        return std::hypot(thing.centre.x - kPeople[0].x, thing.centre.z - kPeople[0].z) > 1;
    });
    const std::vector<std::uint8_t> pixels = softened(cut({things.begin(), next}, {next, things.end()}));
    std::ofstream file(arguments[1], std::ios::binary);
    file.write(reinterpret_cast<const char*>(pixels.data()), static_cast<std::streamsize>(pixels.size()));
    return file.flush() ? 0 : 1;
}
