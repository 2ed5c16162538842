#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

#include "tracking/configurations/head_param.h"

/// The form in which the versions of the models are written down. All of it is constant data, for which no
/// code runs when a program starts. What a row leaves out, it leaves as it was in the records that it fills.
namespace vexa::mmdet::models {

/// Its elements live as long as the constant in whose braces they stand.
template <class T>
using List = std::initializer_list<T>;

struct InputSize {
    int height;
    int width;
};

struct TensorNames {
    const char* input = "img";
    List<const char*> cls;
    List<const char*> reg;
    List<const char*> obj;
    List<const char*> kpt;
    List<const char*> attr;
};
using Group = List<const char*> TensorNames::*;

struct Normalisation {
    List<float> mean;
    List<float> norm;
};

struct Letterbox {
    bool keepRatio;
    bool fuse;
};

struct Scores {
    bool sigmoid;
    bool backgroundFirst;
};

struct Anchors {
    List<float> ratios;
    List<float> scales;
    List<float> baseSizes;
};

struct Centers {
    bool used = false;
    List<float> ofLevels;
    float offset = 0.5f;
};

struct Landmarks {
    int count;
    float deviation;
};

struct Attribute {
    List<const char*> labels;
    List<float> baseEdges;
};

inline constexpr List<float> kThreeLevels{8, 16, 32};
inline constexpr List<float> kUsualDeviations{0.1f, 0.1f, 0.2f, 0.2f};

struct Head {
    HeadType type;
    std::optional<int> classes;
    List<float> strides = kThreeLevels;

    // For heads with anchors.
    std::optional<Scores> scores;
    const Anchors* anchors = nullptr;
    Centers centers;
    List<float> deviations = kUsualDeviations;
    std::optional<Landmarks> landmarks;

    // For the others.
    std::optional<float> gridOffset;
    List<float> boxSizes;  ///< Width and height of the boxes that each level's outputs are measured in.
    const Attribute* attribute = nullptr;
};

/// What only some versions say.
struct Extras {
    std::optional<Letterbox> letterbox;
    List<Group> order;  ///< In which the outputs are fetched.
    std::optional<int> padValue;
    std::optional<InputSize> gridsOf;  ///< The output shapes are those of this input, not of the real one.
    /// Versions with an anchor head also derive the level map and the output names and empty the objectness
    /// names, as `MMDetectionModelInfo::Set` does; unless they say this.
    bool derivesNothing = false;
};

/// The versions of a model that are described alike.
struct Row {
    List<const char*> ids;
    InputSize input;
    const TensorNames& names;
    /// Each entry gives one output shape for each level. They are what the version declares, which isn't
    /// always what its head reads.
    List<int> channels;
    const Normalisation& normalisation;
    Head head;
    Extras extras;
};

/// The version that serves each aspect-ratio code when none is named. Most families have only one.
struct Releases {
    std::string_view square;      ///< Code 0.
    std::string_view wide;        ///< Code 1.
    std::string_view tall;        ///< Code 2.
    std::string_view threeToOne;  ///< Code 4.
};

/// All versions of one model. An id means something only within its family.
struct Family {
    const char* logName;  ///< The source file that the family's error lines name.
    Releases releases;
    std::span<const Row> rows;
    bool multiHead = false;  ///< Each version has one row for each of its heads.
    bool logsUnknownId = true;
    const char* noReleaseText = "invalid aspect ratio";
};

}  // namespace vexa::mmdet::models
