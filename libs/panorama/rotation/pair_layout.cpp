#include "panorama/rotation/pair_layout.h"

namespace qorm::elasticflow {
namespace {

const cv::Rect2f kWhole(0, 0, 1, 1);
const cv::Rect2f kLeft(0, 0, 0.5f, 1);
const cv::Rect2f kRight(0.5f, 0, 0.5f, 1);
const cv::Rect2f kTop(0, 0, 1, 0.5f);
const cv::Rect2f kBottom(0, 0.5f, 1, 0.5f);

cv::Rect2f band(float top, float height) {
    return {0, top, 1, height};
}

void addPairs(PairLayout& layout, cv::Rect2f inA, cv::Rect2f inB,
              std::initializer_list<std::pair<int, int>> pairs) {
    for (const auto& [a, b] : pairs)
        layout.push_back({a, b, inA, inB});
}

PairLayout oneRow(int tileCount) {
    PairLayout layout;
    for (int tile = 0; tile + 1 < tileCount; ++tile)
        layout.push_back({tile, tile + 1, kRight, kLeft});
    return layout;
}

/// The rows are 0 1 2, 5 4 3 and 6 7 8.
PairLayout threeByThree(float overlapRatio) {
    const float cut = overlapRatio < 0.01f || overlapRatio > 0.49f ? 0 : overlapRatio;
    const cv::Rect2f shortLeft(0, 0, 0.5f, 1 - cut);
    const cv::Rect2f shortRight(0.5f, 0, 0.5f, 1 - cut);
    const cv::Rect2f raisedBottom = band(0.5f - cut, 0.5f);
    const cv::Rect2f loweredTop = band(cut, 0.5f);
    return {{0, 1, shortRight, shortLeft}, {0, 5, raisedBottom, kTop},    {1, 2, shortRight, shortLeft},
            {1, 4, raisedBottom, kTop},    {2, 3, raisedBottom, kTop},    {3, 4, kLeft, kRight},
            {3, 8, kBottom, loweredTop},   {4, 5, kLeft, kRight},         {4, 7, kBottom, loweredTop},
            {5, 6, kBottom, loweredTop},   {6, 7, shortRight, shortLeft}, {7, 8, shortRight, shortLeft}};
}

PairLayout searchedWhole(PairLayout layout) {
    for (auto& pair : layout)
        pair.inA = pair.inB = kWhole;
    return layout;
}

PairLayout ringsOf18() {
    PairLayout layout;
    addPairs(layout, kWhole, kWhole, {{1, 0}, {0, 4}, {4, 3}, {3, 2}, {2, 1}});
    addPairs(layout, kRight, kLeft, {{10, 11}, {11, 12}, {12, 5}, {5, 6}, {6, 7}, {7, 8}, {8, 9}, {9, 10}});
    addPairs(layout, kWhole, kWhole, {{14, 13}, {13, 17}, {17, 16}, {16, 15}, {15, 14}});
    return layout;
}

PairLayout sphereOf18() {
    PairLayout layout = ringsOf18();
    addPairs(layout, kBottom, kTop,
             {{14, 10},
              {14, 11},
              {14, 9},
              {13, 11},
              {13, 12},
              {17, 12},
              {17, 5},
              {16, 6},
              {16, 7},
              {15, 8},
              {15, 9}});
    addPairs(layout, kTop, kBottom,
             {{1, 10}, {1, 11}, {1, 9}, {0, 11}, {0, 12}, {4, 12}, {4, 5}, {3, 6}, {3, 7}, {2, 8}, {2, 9}});
    return layout;
}

PairLayout sphereOf18TwoRings() {
    PairLayout layout = ringsOf18();
    addPairs(layout, band(0.4f, 0.6f), band(0, 0.6f),
             {{14, 10},
              {14, 11},
              {14, 12},
              {13, 5},
              {13, 12},
              {17, 6},
              {17, 7},
              {16, 8},
              {16, 7},
              {15, 10},
              {15, 9}});
    addPairs(layout, kTop, band(0.35f, 0.5f),
             {{1, 10},
              {1, 11},
              {1, 9},
              {0, 11},
              {0, 12},
              {4, 12},
              {4, 5},
              {4, 6},
              {3, 6},
              {3, 7},
              {3, 8},
              {2, 8},
              {2, 9}});
    return layout;
}

PairLayout sphereOf25() {
    PairLayout layout;
    addPairs(layout, band(0.25f, 0.75f), band(0.25f, 0.75f),
             {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 0}});
    addPairs(layout, kLeft, kRight,
             {{7, 8}, {8, 9}, {9, 10}, {10, 11}, {11, 12}, {12, 13}, {13, 14}, {14, 15}, {15, 16}, {16, 7}});
    addPairs(layout, band(0, 0.7f), band(0, 0.7f),
             {{17, 18}, {18, 19}, {19, 20}, {20, 21}, {21, 22}, {22, 23}, {23, 17}});
    addPairs(layout, band(0.6f, 0.4f), band(0, 0.4f),
             {{18, 14},
              {18, 15},
              {18, 16},
              {19, 12},
              {19, 13},
              {19, 14},
              {20, 11},
              {20, 12},
              {20, 13},
              {21, 10},
              {21, 11},
              {21, 12},
              {22, 9},
              {22, 10},
              {23, 7},
              {23, 8},
              {23, 9},
              {17, 16},
              {17, 7}});
    addPairs(layout, kTop, kBottom,
             {{0, 14},
              {0, 15},
              {0, 16},
              {1, 13},
              {1, 14},
              {1, 15},
              {2, 11},
              {2, 12},
              {2, 13},
              {3, 9},
              {3, 10},
              {3, 11},
              {4, 8},
              {4, 9},
              {5, 7},
              {5, 8},
              {6, 16},
              {6, 15},
              {6, 7}});
    addPairs(layout, kWhole, kWhole, {{24, 17}, {24, 18}, {24, 19}, {24, 20}, {24, 21}, {24, 22}, {24, 23}});
    return layout;
}

PairLayout sphereOf26() {
    PairLayout layout;
    addPairs(layout, kWhole, kWhole, {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 7}, {7, 0}});
    addPairs(
        layout, kLeft, kRight,
        {{8, 9}, {9, 10}, {10, 11}, {11, 12}, {12, 13}, {13, 14}, {14, 15}, {15, 16}, {16, 17}, {17, 8}});
    addPairs(layout, kWhole, kWhole,
             {{18, 19}, {19, 20}, {20, 21}, {21, 22}, {22, 23}, {23, 24}, {24, 25}, {25, 18}});
    addPairs(layout, band(0.8f, 0.2f), band(0, 0.2f),
             {{18, 17},
              {18, 16},
              {19, 16},
              {19, 15},
              {20, 14},
              {21, 13},
              {22, 12},
              {22, 11},
              {23, 11},
              {23, 10},
              {24, 10},
              {24, 9},
              {25, 8},
              {25, 17}});
    addPairs(layout, kTop, kBottom,
             {{0, 8},
              {0, 17},
              {1, 16},
              {1, 15},
              {2, 15},
              {2, 14},
              {3, 13},
              {4, 12},
              {5, 11},
              {5, 10},
              {6, 10},
              {6, 9},
              {7, 8}});
    return layout;
}

cv::Rect inPixels(cv::Rect2f shares, cv::Size2f tile) {
    return {static_cast<int>(tile.width * shares.x), static_cast<int>(tile.height * shares.y),
            static_cast<int>(tile.width * shares.width), static_cast<int>(tile.height * shares.height)};
}

}  // namespace

PairLayout pairLayoutOf(const CaptureLayout& capture, float overlapRatio) {
    switch (capture.layout_code_) {
        case CaptureLayout::kRowOf5:
        case CaptureLayout::kRowOf7:
        case CaptureLayout::kRoomSweep:
            return oneRow(capture.num_images_);
        case CaptureLayout::kGrid:
        case CaptureLayout::kGridUncropped:
            return threeByThree(overlapRatio);
        case CaptureLayout::kGridByHomography:
            return searchedWhole(threeByThree(0));
        case CaptureLayout::kSphereOf18:
            return sphereOf18();
        case CaptureLayout::kSphereOf18TwoRings:
            return sphereOf18TwoRings();
        case CaptureLayout::kSphereOf25:
            return sphereOf25();
        case CaptureLayout::kSphereOf26:
            return sphereOf26();
        default:
            return {};
    }
}

std::vector<PixelPair> MakeFlowPointSet(cv::Size tile, const PairLayout& layout) {
    std::vector<PixelPair> pairs;
    for (const auto& [a, b, inA, inB] : layout)
        pairs.push_back({a, b, inPixels(inA, tile), inPixels(inB, tile)});
    return pairs;
}

cv::Range middleRing(int tileCount) {
    if (tileCount == 18) return {5, 13};
    if (tileCount == 25) return {7, 17};
    if (tileCount == 26) return {8, 18};
    return {};
}

}  // namespace qorm::elasticflow
