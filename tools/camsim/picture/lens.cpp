/*
 * Produces the pictures of a stream from the room, a fixed flat picture or a film. `take` has
 * `draw` renew what the view changed, writes the frame's code over it, then encodes just the rows
 * touched by either. `drawn_` remembers the last view, and an empty `drawn_` makes everything
 * count as changed, as for the first picture.
 */
#include "camsim/picture/lens.h"

#include <algorithm>
#include <cmath>

#include "camsim/frame_code.h"
#include "camsim/picture/flat.h"
#include "camsim/picture/room.h"
#include "camsim/picture/stills.h"

namespace {

/// Returns the rows that the code takes.
Rows writeCode(Picture& picture, std::uint32_t number, bool flash) {
    const int width = picture.width;
    frame_code::write(picture.luma.data(), static_cast<std::size_t>(width), width, picture.height, number,
                      flash);
    const double side = frame_code::cellSide(width, picture.height);
    const int lines = static_cast<int>(std::ceil(frame_code::kRows * side));
    const int columns =
        static_cast<int>(std::ceil((frame_code::kColumns + frame_code::kFlashColumns) * side));
    for (int y = 0; y < (lines + 1) / 2; ++y) {
        // Neutral chroma leaves the code to luma alone; the halves are rounded up so that no
        // colour stays at its edge.
        std::fill_n(picture.blue.data() + static_cast<std::size_t>(y) * (width / 2), (columns + 1) / 2, 128);
        std::fill_n(picture.red.data() + static_cast<std::size_t>(y) * (width / 2), (columns + 1) / 2, 128);
    }
    return {0, (lines + Rows::kHeight - 1) / Rows::kHeight};
}

}  // namespace

Lens::Lens(const Footage& footage, int fps)
    : picture_(footage.size.width, footage.size.height), encoded_(footage.chroma) {
    if (footage.scene == Footage::kGreenScreen) {
        flat_ = drawGreenScreen(footage.size);
    } else if (footage.scene == Footage::kWhiteboard) {
        flat_ = drawWhiteboard(footage.size);
    } else if (footage.still && PictureSize{footage.still->width, footage.still->height} == footage.size) {
        flat_ = *footage.still;
    } else if (footage.scene != Footage::kRoom) {
        // Gives `draw` a picture to hand to the film, which it does through `flat_` without
        // another check.
        flat_ = picture_;
        film_.emplace(footage.scene, footage.size, fps);
    }
}

std::size_t Lens::take(const View& view, std::uint32_t number, bool flash, std::span<std::byte> file) {
    const Rows changed = draw(view);
    const Rows code = writeCode(picture_, number, flash);
    encoded_.encode(picture_, changed);
    // The code is new in each picture, so its rows are encoded even when the view stood still,
    // unless the first call covered them.
    if (changed.first > 0 || changed.last < code.last) encoded_.encode(picture_, code);
    return encoded_.write(file);
}

Rows Lens::draw(View view) {
    // Flat pictures have no eyes to close, so a blink mustn't count as a change.
    if (flat_) view.eyesClosed = false;
    if (film_ && !view.dark && film_->next(*flat_)) drawn_.reset();
    const Rows changed = changedRows(view);
    drawn_ = view;
    if (changed.first == changed.last) return changed;
    if (view.dark) {
        picture_ = Picture(picture_.width, picture_.height);
    } else if (flat_) {
        drawFlat(*flat_, view, picture_);
    } else {
        room::draw(view, picture_, changed);
    }
    return changed;
}

Rows Lens::changedRows(const View& view) const {
    if (!drawn_) return Rows::all(picture_);
    if (*drawn_ == view) return {};
    // If the old view equals the new one once the eyes agree, the blink is the only difference.
    View blinked = *drawn_;
    blinked.eyesClosed = view.eyesClosed;
    return blinked == view ? room::rowsOfEyes(view, picture_) : Rows::all(picture_);
}
