/*
 * Follows one box through a video with a tracker chosen by name. `makeTracker` builds it; for
 * those with networks, `loaded` enters the file names into the parameters and has the tracker read
 * them. `follow` then gives `play` a callback that starts the tracker on frame 0 and updates it on
 * later ones, with the box kept between calls.
 */
#include <memory>
#include <stdexcept>

#include <opencv2/core.hpp>

#include "tracking/single/amba/staple_tracker_amba.h"
#include "tracking/single/fear/fear_tracker.h"
#include "tracking/single/light/light_tracker.h"
#include "tracking/single/siamrpn/siamrpn_tracker.h"
#include "tracking/single/staple/staple_tracker.h"
#include "tracking/single/tracker_param.h"
#include "tracklab/commands.h"
#include "tracklab/video.h"

namespace tracklab {
namespace {

using Tracker = std::unique_ptr<vexa::TrackerAlgorithm>;

/// Enters the networks' files into the places that `param` has for them, and loads them.
Tracker loaded(Tracker tracker, vexa::TrackerParam& param, const std::vector<std::string*>& places,
               const std::vector<std::string>& networks) {
    // The files are matched to the places by position alone, so the count must be exact. For
    // siamrpn, files a,b,c,d become template, template neck, detect and head.
    if (networks.size() != places.size())
        throw std::runtime_error(cv::format("this tracker needs %zu networks", places.size()));
    for (std::size_t i = 0; i < places.size(); ++i)
        *places[i] = networks[i];
    // Must come after the loop, since the tracker gets its file names from `param`. The places
    // point into that same object, which the caller keeps alive during this call.
    if (const int code = tracker->ReadParam(param))
        throw std::runtime_error(cv::format("the tracker can't use these networks: %d", code));
    return tracker;
}

Tracker makeTracker(const std::string& algorithm, const std::vector<std::string>& networks) {
    if (algorithm == "staple") return std::make_unique<vot::StapleTrackerv2>();
    if (algorithm == "amba") return std::make_unique<vot_amba::StapleTrackerAmba>();
    if (algorithm == "amba-lite") return std::make_unique<vot_amba::PersonTrackerLite>();

    // The trackers above take no network files and have returned by now; the ones below share this
    // parameter object, each filling its own part.
    vexa::TrackerParam param;
    vexa::TrackerParam::SiamRpn& siamrpn = param.siamrpn;
    if (algorithm == "siamrpn") {
        return loaded(std::make_unique<vot::SiamRPNTrackerv2>(), param,
                      {&siamrpn.siamrpn_template, &siamrpn.siamrpn_template_neck, &siamrpn.siamrpn_detect,
                       &siamrpn.siamrpn_head},
                      networks);
    }
    if (algorithm == "fear") {
        return loaded(std::make_unique<vot::FearTracker>(), param,
                      {&param.fear.template_model, &param.fear.track_model}, networks);
    }
    if (algorithm == "light") {
        return loaded(std::make_unique<vot::LightTracker>(), param,
                      {&param.light.template_model, &param.light.search_model, &param.light.head_model},
                      networks);
    }
    throw std::runtime_error("there is no tracker " + algorithm);
}

}  // namespace

void follow(const std::string& algorithm, const std::vector<std::string>& networks,
            const std::string& videoPath, const cv::Rect2d& start,
            const std::optional<std::string>& outputPath) {
    const Tracker tracker = makeTracker(algorithm, networks);
    cv::Rect2d box = start;
    play(videoPath, outputPath, [&](const Frame& frame) -> std::vector<Mark> {
        float confidence = 0;
        // `box` is both the last position and the place for the new one, so each update starts
        // from the result before it. `Init` gives no confidence, so the first caption is "0: 0".
        const int result = frame.number == 0 ? tracker->Init(frame.image, box)
                                             : tracker->Update(frame.image, box, box, confidence);
        return {tell(frame, result, box, cv::format("%.3g", confidence))};
    });
}

}  // namespace tracklab
