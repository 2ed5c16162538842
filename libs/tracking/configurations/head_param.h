#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vexa::mmdet {

/// The head that turns a model's outputs into detections.
enum class HeadType : std::int32_t {
    None = 0,
    KYOLOXHead = 1,
    KFoveaAttrHead = 2,  ///< Boxes with attributes.
    KAnchorHead = 3,     ///< This and the next two are decoded alike.
    KAnchorHeadB = 4,
    KAnchorHeadC = 5,
    KRetinaFaceHead = 6,  ///< Boxes with landmarks.
    KYOLOv5Head = 7,
    KYOLOv8Head = 8,
    KYOLOv8KptHead = 9,    ///< Boxes with key points.
    KMultiYOLOXHead = 10,  ///< One of several heads over the same network.
    KYOLOv11Head = 11,
};

[[nodiscard]] constexpr bool isAnchorHead(HeadType type) {
    return type == HeadType::KAnchorHead || type == HeadType::KAnchorHeadB || type == HeadType::KAnchorHeadC;
}

/// What a head needs to decode its outputs. A model sets only what its head reads.
struct HeadParam {
    /// Each class has a sigmoid and the background has no channel. Otherwise all share a softmax.
    bool use_sigmoid = false;
    /// The anchors of a level lie at its entry of `centers`; unless each level has one, at half its stride.
    bool use_centers = false;
    bool background_first = false;  ///< The background is the softmax's first channel, not its last.
    /// Anchor heads count the background too. Some face models with landmarks leave it 0.
    int num_classes = 0;
    int num_keypoints = 0;
    float center_offset = 0;  ///< Where an anchor or grid point lies in its cell: 0 or 0.5.
    float keypoint_std = 0;   ///< A landmark is the anchor's centre + this * delta * the anchor's size.
    HeadType head_type = HeadType::None;

    std::vector<float> ratios;        ///< Of the anchors' heights to their widths.
    std::vector<float> strides;       ///< One for each feature level.
    std::vector<float> target_means;  ///< A box's four deltas are output * std + mean.
    std::vector<float> target_stds;
    /// One for each level; if empty, the strides serve. For YOLOv5, the width and height of every anchor.
    std::vector<float> base_sizes;
    std::vector<float> scales;  ///< Of the anchors, as multiples of the base size.
    std::vector<float> centers;

    /// For the head with attributes: the edge that each level's boxes are measured in, and the number and
    /// the labels of each attribute's values.
    std::vector<float> base_edges;
    std::vector<int> attr_num_classes;
    std::vector<std::vector<std::string>> attr_labels;

    /// Replaces all that anchors are made from and decoded with, and nothing else.
    void SetAnchors(const std::vector<float>& newRatios, const std::vector<float>& newStrides,
                    const std::vector<float>& newScales, const std::vector<float>& baseSizes,
                    const std::vector<float>& targetMeans, const std::vector<float>& targetStds,
                    bool useCenters, float centerOffset, std::vector<float> newCenters);
};

}  // namespace vexa::mmdet
