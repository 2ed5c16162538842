/*
 * Turns a layout code into a tile count with its stitching parameters, and gives the order in
 * which the tiles are fed. The constructor settles the fields; feedOrder() then goes by the tile
 * count alone, so layouts with equally many tiles share an order.
 */
#include "panorama/geometry/capture_layout.h"

namespace qorm::elasticflow {

CaptureLayout::CaptureLayout(int layout_code) : layout_code_(layout_code) {
    if (layout_code == kRowOf7Variant) layout_code_ = kRowOf7;
    if (layout_code == kSphereOf25Variant) layout_code_ = kSphereOf25;
    // True just for the two variants: code 1007 is stored as 7 with the flag set, so the switch
    // below needs no case for them.
    layout_alt_ = layout_code_ != layout_code;

    switch (layout_code_) {
        case kRowOf5:
            num_images_ = 5;
            break;
        case kRowOf7:
        case kRoomSweep:
            num_images_ = 7;
            break;
        case kGrid:
        case kGridByHomography:
        case kGridUncropped:
            num_images_ = 9;
            break;
        case kSphereOf18:
            num_images_ = 18;
            break;
        case kSphereOf18TwoRings:
            num_images_ = 18;
            max_fill_count_ = 4;
            focal_groups_ = 2;
            break;
        case kSphereOf25:
            num_images_ = 25;
            ring_sectors_ = 7;
            focal_groups_ = 2;
            break;
        case kSphereOf26:
            num_images_ = 26;
            ring_sectors_ = 8;
            focal_groups_ = 2;
            break;
        // The defaults stay, so an unknown code keeps no tiles and gets an empty feed order.
        default:
            break;
    }
}

std::vector<int> CaptureLayout::feedOrder() const {
    switch (num_images_) {
        case 5:
            return {2, 0, 4, 1, 3};
        case 7:
            return {0, 2, 4, 6, 1, 3, 5};
        case 9:
            return {4, 5, 3, 1, 7, 0, 2, 6, 8};
        case 18:
            return {10, 12, 6, 8, 11, 5, 7, 9, 14, 13, 17, 16, 15, 1, 0, 4, 3, 2};
        case 25:
            // Tile 24 comes last, at step 24, where closesZenith() expects it.
            return {12, 14, 16, 8, 10, 13, 15, 7, 9, 11, 17, 18, 19, 20, 21, 22, 23, 0, 1, 2, 3, 4, 5, 6, 24};
        case 26:
            return {13, 15, 17, 9,  11, 14, 16, 8, 10, 12, 18, 19, 20,
                    21, 22, 23, 24, 25, 0,  1,  2, 3,  4,  5,  6,  7};
        default:
            return {};
    }
}

}  // namespace qorm::elasticflow
