/*
 * Replaces the face networks with answers that a test sets. FaceEngines hands out one shared
 * Landmarks and one shared FaceFeatures whatever model is asked for, so a change to `nose`,
 * `script` or `status` takes effect at the controller's next call.
 */
#pragma once

#include <algorithm>

#include "support/scripted_trackers.h"
#include "tracking/faces/landmarks_context.h"
#include "tracking/features/feature_extractor_context.h"

namespace scripted {

/// Sees a face in any box. It looks at the camera with the nose in the middle, and else past it.
struct Landmarks : vexa::face_attr::PFLDLandmarks {
    int GetStatus() const override { return 0; }
    int DetectCrop(const cv::Mat&, vexa::face_attr::Landmarks&, bool) override { return 1; }
    int DetectInBox(const cv::Mat&, const cv::Rect2d& box, vexa::face_attr::Landmarks& points) override {
        const auto at = [&](double x, double y) {
            return cv::Point2f(cv::Point2d(box.x + x * box.width, box.y + y * box.height));
        };
        // Points without a place of their own share one spot. For a box at (100, 50) of 200 by
        // 100, points 96 and 97 lie at (150, 90) and (250, 90), and point 54 at (200, 110), midway
        // between them; a nose of 0.75 puts it at x 250, right below point 97.
        points.assign(98, at(0.5, 0.8));
        points[54] = at(nose, 0.6);
        points[96] = at(0.25, 0.4);
        points[97] = at(0.75, 0.4);
        return 0;
    }

    double nose = 0.5;
};

/// Tells faces apart by their colour: red ones have nothing in common with blue ones.
inline std::vector<float> colourOfFace(const cv::Mat& face) {
    const cv::Scalar colour = cv::mean(face);
    // The other 253 values stay zero. Pure red and pure blue fill different places among the first
    // three, so their dot product is 0.
    std::vector<float> feature(256);
    std::copy_n(colour.val, 3, feature.begin());
    return feature;
}

struct FaceFeatures : vexa::FeatureExtractor {
    int GetStatus() const override { return status; }
    int Extract(const cv::Mat& face, Features& features) override {
        features.push_back(script(face));
        return 0;
    }

    std::function<std::vector<float>(const cv::Mat&)> script = colourOfFace;
    int status = 0;
};

struct FaceEngines : Engines {
    std::shared_ptr<vexa::FeatureExtractor> makeFeatureExtractor(const std::string&,
                                                                 const vexa::FeatureExtractorConfig&,
                                                                 vexa::EngineType) const override {
        return features;
    }
    std::shared_ptr<vexa::face_attr::PFLDLandmarks> makeLandmarks(const std::string&,
                                                                  const vexa::face_attr::LandmarksConfig&,
                                                                  vexa::EngineType) const override {
        return landmarks;
    }

    std::shared_ptr<Landmarks> landmarks = std::make_shared<Landmarks>();
    std::shared_ptr<FaceFeatures> features = std::make_shared<FaceFeatures>();
};

}  // namespace scripted
