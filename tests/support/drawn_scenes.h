#pragma once

#include <cmath>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

#include <opencv2/imgproc.hpp>

#include "tracking/geometry/box_measures.h"
#include "tracking/single/tracker_algorithm.h"

/// Short films with a known truth, for whatever follows one thing: a mottled red target on mottled green
/// ground.
namespace drawn_scenes {

inline const cv::Size kSize(640, 480);

struct Scene {
    std::string name;
    int frames = 0;
    std::function<cv::Rect2d(int frame)> truth;

    [[nodiscard]] cv::Mat image(int frame) const;
};

/// A surface of one colour with lighter and darker spots of several sizes.
inline cv::Mat mottled(cv::Size size, const cv::Scalar& colour, int seed) {
    cv::RNG random(seed);
    cv::Mat1f shades(size, 0);
    for (const int spot : {40, 16, 6}) {
        cv::Mat1f spots(size / spot + cv::Size(2, 2));
        random.fill(spots, cv::RNG::NORMAL, 0, 20);
        cv::resize(spots, spots, size, 0, 0, cv::INTER_CUBIC);
        shades += spots;
    }
    cv::Mat surface;
    cv::merge(std::vector<cv::Mat>(3, shades), surface);
    surface += colour;
    surface.convertTo(surface, CV_8U);
    return surface;
}

inline cv::Mat Scene::image(int frame) const {
    static const cv::Mat ground = mottled(kSize, {80, 130, 100}, 1);
    const cv::Rect2d box = truth(frame);
    const cv::Size size = truth(0).size();
    const cv::Mat target = mottled(size, {80, 80, 160}, 2);
    const cv::Size2d scale(box.width / size.width, box.height / size.height);
    const cv::Matx23d placing(scale.width, 0, box.x + scale.width / 2 - 0.5, 0, scale.height,
                              box.y + scale.height / 2 - 0.5);
    cv::Mat picture = ground.clone();
    cv::warpAffine(target, picture, placing, picture.size(), cv::INTER_LINEAR, cv::BORDER_TRANSPARENT);
    return picture;
}

/// The target slides in a curve, comes nearer, goes to a corner and rests there before it comes back, and is
/// a thin pole.
inline std::vector<Scene> all() {
    using cv::Rect2d;
    const auto wave = [](int frame, int period) { return std::sin(2 * std::numbers::pi * frame / period); };
    return {
        {"sliding", 120,
         [=](int frame) { return Rect2d(60 + 3.5 * frame, 200 + 100 * wave(frame, 90), 60, 80); }},
        {"growing", 120,
         [=](int frame) {
             const double side = 50 * std::pow(1.01, frame);
             return Rect2d(320 + 60 * wave(frame, 60) - side / 2, 240 - side / 2, side, side);
         }},
        {"resting at the edge", 120,
         [=](int frame) {
             const int away = std::clamp(std::abs(frame - 60) - 20, 0, 40);
             return Rect2d(570 - 4 * away, 400 - 3 * away, 70, 80);
         }},
        {"thin pole", 120,
         [=](int frame) { return Rect2d(100 + 3 * frame, 150 + 40 * wave(frame, 80), 24, 160); }},
    };
}

struct Outcome {
    int status = 0;      ///< Of the first call that failed.
    double overlap = 0;  ///< The mean over all frames but the first; 0 counts from a failure on.
};

inline Outcome follow(vexa::TrackerAlgorithm& tracker, const Scene& scene) {
    cv::Rect2d box = scene.truth(0);
    Outcome outcome{.status = tracker.Init(scene.image(0), box)};
    for (int frame = 1; frame < scene.frames && outcome.status == 0; ++frame) {
        float confidence = 0;
        outcome.status = tracker.Update(scene.image(frame), box, box, confidence);
        if (outcome.status == 0)
            outcome.overlap += vexa::util::BoxIoU(box, scene.truth(frame)) / (scene.frames - 1);
    }
    return outcome;
}

}  // namespace drawn_scenes
