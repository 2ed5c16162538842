/*
 * Holds, for each known capture layout, the pairs of tiles to compare and the part of each tile to
 * search. The tables use shares of a tile, so they are independent of its resolution; a second
 * step turns them into pixels for one tile size. Rings, rows and links between rings are built by
 * small helpers that append to one list. The tile numbers in the tables and the ranges of the
 * middle ring describe the same numbering and must change together.
 */
#include "panorama/rotation/pair_layout.h"

namespace qorm::elasticflow {
namespace {

const cv::Rect2f kWhole(0, 0, 1, 1);
const cv::Rect2f kLeft(0, 0, 0.5f, 1);
const cv::Rect2f kRight(0.5f, 0, 0.5f, 1);
const cv::Rect2f kTop(0, 0, 1, 0.5f);
const cv::Rect2f kBottom(0, 0.5f, 1, 0.5f);

// The second number is a height, not a lower edge: band(0.25, 0.75) reaches down to 1.
cv::Rect2f band(float top, float height) {
    return {0, top, 1, height};
}

/// Each tile of a ring overlaps the next one, and the last one the first.
void addRing(PairLayout& layout, cv::Rect2f inA, cv::Rect2f inB, const std::vector<int>& ring) {
    // The remainder closes the ring: {1, 0, 4, 3, 2} ends with the pair 2, 1. The order of the
    // list also decides which tile of a pair gets inA, so reversing it would swap the searched
    // sides.
    for (std::size_t i = 0; i < ring.size(); ++i)
        layout.push_back({ring[i], ring[(i + 1) % ring.size()], inA, inB});
}

struct Neighbours {
    int tile;
    std::vector<int> others;
};

// The listed tile becomes `a` and each of its others `b`, so inTile always goes with the first
// number of an entry.
void addNeighbours(PairLayout& layout, cv::Rect2f inTile, cv::Rect2f inOthers,
                   const std::vector<Neighbours>& list) {
    for (const auto& [tile, others] : list) {
        for (const int other : others)
            layout.push_back({tile, other, inTile, inOthers});
    }
}

// The ends of a row do not meet: five tiles give four pairs, and a single tile gives none.
PairLayout oneRow(int tileCount) {
    PairLayout layout;
    for (int tile = 0; tile + 1 < tileCount; ++tile)
        layout.push_back({tile, tile + 1, kRight, kLeft});
    return layout;
}

/// The rows are 0 1 2, 5 4 3 and 6 7 8.
PairLayout threeByThree(float overlapRatio) {
    // A share outside the range counts as no cut. Within it the moved halves stay inside the tile:
    // at 0.2, raisedBottom covers 0.3 to 0.8 and loweredTop 0.2 to 0.7, while the side halves of
    // the outer rows end at 0.8.
    const float cut = overlapRatio < 0.01f || overlapRatio > 0.49f ? 0 : overlapRatio;
    const cv::Rect2f shortLeft(0, 0, 0.5f, 1 - cut);
    const cv::Rect2f shortRight(0.5f, 0, 0.5f, 1 - cut);
    const cv::Rect2f raisedBottom = band(0.5f - cut, 0.5f);
    const cv::Rect2f loweredTop = band(cut, 0.5f);
    // The middle row is numbered from right to left, so its pairs 3, 4 and 4, 5 join a left half
    // to a right half, the other way round from the outer rows.
    return {{0, 1, shortRight, shortLeft}, {0, 5, raisedBottom, kTop},    {1, 2, shortRight, shortLeft},
            {1, 4, raisedBottom, kTop},    {2, 3, raisedBottom, kTop},    {3, 4, kLeft, kRight},
            {3, 8, kBottom, loweredTop},   {4, 5, kLeft, kRight},         {4, 7, kBottom, loweredTop},
            {5, 6, kBottom, loweredTop},   {6, 7, shortRight, shortLeft}, {7, 8, shortRight, shortLeft}};
}

// Keeps the choice of pairs but searches both tiles of each in full.
PairLayout searchedWhole(PairLayout layout) {
    for (auto& pair : layout)
        pair.inA = pair.inB = kWhole;
    return layout;
}

// The part shared by both layouts of 18. The middle ring is listed from 10, passes from 12 to 5
// and closes from 9 back to 10.
PairLayout ringsOf18() {
    PairLayout layout;
    addRing(layout, kWhole, kWhole, {1, 0, 4, 3, 2});
    addRing(layout, kRight, kLeft, {10, 11, 12, 5, 6, 7, 8, 9});
    addRing(layout, kWhole, kWhole, {14, 13, 17, 16, 15});
    return layout;
}

// Tiles 13 to 17 look up, so their lower half meets the upper half of the middle ring. For tiles 0
// to 4 it is the other way round.
PairLayout sphereOf18() {
    PairLayout layout = ringsOf18();
    addNeighbours(layout, kBottom, kTop,
                  {{14, {10, 11, 9}}, {13, {11, 12}}, {17, {12, 5}}, {16, {6, 7}}, {15, {8, 9}}});
    addNeighbours(layout, kTop, kBottom,
                  {{1, {10, 11, 9}}, {0, {11, 12}}, {4, {12, 5}}, {3, {6, 7}}, {2, {8, 9}}});
    return layout;
}

// Has the rings of the other 18 but its own links between them. The upper tiles are searched from
// 0.4 down to their lower edge, against the top 0.6 of the middle ring.
PairLayout sphereOf18TwoRings() {
    PairLayout layout = ringsOf18();
    addNeighbours(layout, band(0.4f, 0.6f), band(0, 0.6f),
                  {{14, {10, 11, 12}}, {13, {5, 12}}, {17, {6, 7}}, {16, {8, 7}}, {15, {10, 9}}});
    addNeighbours(layout, kTop, band(0.35f, 0.5f),
                  {{1, {10, 11, 9}}, {0, {11, 12}}, {4, {12, 5, 6}}, {3, {6, 7, 8}}, {2, {8, 9}}});
    return layout;
}

// The middle ring is numbered against the direction used for 18 tiles: the left half of tile 7
// meets the right half of tile 8. Swapping the two halves would search the sides that do not
// overlap.
PairLayout sphereOf25() {
    PairLayout layout;
    addRing(layout, band(0.25f, 0.75f), band(0.25f, 0.75f), {0, 1, 2, 3, 4, 5, 6});
    addRing(layout, kLeft, kRight, {7, 8, 9, 10, 11, 12, 13, 14, 15, 16});
    addRing(layout, band(0, 0.7f), band(0, 0.7f), {17, 18, 19, 20, 21, 22, 23});
    addNeighbours(layout, band(0.6f, 0.4f), band(0, 0.4f),
                  {{18, {14, 15, 16}},
                   {19, {12, 13, 14}},
                   {20, {11, 12, 13}},
                   {21, {10, 11, 12}},
                   {22, {9, 10}},
                   {23, {7, 8, 9}},
                   {17, {16, 7}}});
    addNeighbours(layout, kTop, kBottom,
                  {{0, {14, 15, 16}},
                   {1, {13, 14, 15}},
                   {2, {11, 12, 13}},
                   {3, {9, 10, 11}},
                   {4, {8, 9}},
                   {5, {7, 8}},
                   {6, {16, 15, 7}}});
    // Tile 24 is tied to each tile of the ring below it, and both are searched in full.
    addNeighbours(layout, kWhole, kWhole, {{24, {17, 18, 19, 20, 21, 22, 23}}});
    return layout;
}

PairLayout sphereOf26() {
    PairLayout layout;
    addRing(layout, kWhole, kWhole, {0, 1, 2, 3, 4, 5, 6, 7});
    addRing(layout, kLeft, kRight, {8, 9, 10, 11, 12, 13, 14, 15, 16, 17});
    addRing(layout, kWhole, kWhole, {18, 19, 20, 21, 22, 23, 24, 25});
    addNeighbours(layout, band(0.8f, 0.2f), band(0, 0.2f),
                  {{18, {17, 16}},
                   {19, {16, 15}},
                   {20, {14}},
                   {21, {13}},
                   {22, {12, 11}},
                   {23, {11, 10}},
                   {24, {10, 9}},
                   {25, {8, 17}}});
    addNeighbours(layout, kTop, kBottom,
                  {{0, {8, 17}},
                   {1, {16, 15}},
                   {2, {15, 14}},
                   {3, {13}},
                   {4, {12}},
                   {5, {11, 10}},
                   {6, {10, 9}},
                   {7, {8}}});
    return layout;
}

// Position and size are cut off separately: the right half of a tile 101 pixels wide starts at 50
// and is 50 wide, so its last column is left out.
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
            // The three layouts share one table, whose length comes from the capture's own number
            // of images.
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

// Keeps the order, so entry k of the result belongs to entry k of the layout.
std::vector<PixelPair> MakeFlowPointSet(cv::Size tile, const PairLayout& layout) {
    std::vector<PixelPair> pairs;
    for (const auto& [a, b, inA, inB] : layout)
        pairs.push_back({a, b, inPixels(inA, tile), inPixels(inB, tile)});
    return pairs;
}

// The end is not part of the range: for 18 tiles it covers 5 to 12. The rules for full spheres use
// it to tell ring tiles from the others.
cv::Range middleRing(int tileCount) {
    if (tileCount == 18) return {5, 13};
    if (tileCount == 25) return {7, 17};
    if (tileCount == 26) return {8, 18};
    return {};
}

}  // namespace qorm::elasticflow
