#pragma once

#include <memory>
#include <string>

#include "vision/common/engine_type.h"

namespace vexa {

class Detector;
class EngineFactory;
class RoiReID;
class Settings;

/// The detector and the re-identification engine with which a controller finds its target again. Each is
/// loaded when it is first needed, and kept until its settings change.
class SearchEngines {
public:
    // Both are read from the object of a settings file that names the models.
    /// The model's file is checked against the id unless that is 0.
    struct DetectorModel {
        [[nodiscard]] static DetectorModel readFrom(const Settings& models);

        std::string path;
        EngineType engine = EngineType::MNN;
        int modelId = 0;

        bool operator==(const DetectorModel&) const = default;
    };
    struct ReIDModel {
        [[nodiscard]] static ReIDModel readFrom(const Settings& models);

        std::string path;
        std::string size = "tiny";  ///< A key of `kModelSizes`.
        EngineType engine = EngineType::MNN;
        int modelId = 0;

        bool operator==(const ReIDModel&) const = default;
    };

    explicit SearchEngines(const EngineFactory& factory) : factory_(factory) {}

    void set(const DetectorModel& model);
    void set(const ReIDModel& model);

    /// Returns 0, or 1 after an error line if one of them can't be used.
    [[nodiscard]] int load();
    /// Ready after `load`, as the next.
    [[nodiscard]] const std::shared_ptr<Detector>& detector() const { return detector_; }
    [[nodiscard]] const std::shared_ptr<RoiReID>& reid() const { return reid_; }

private:
    const EngineFactory& factory_;
    DetectorModel detectorModel_;
    ReIDModel reidModel_;
    std::shared_ptr<Detector> detector_;
    std::shared_ptr<RoiReID> reid_;
};

}  // namespace vexa
