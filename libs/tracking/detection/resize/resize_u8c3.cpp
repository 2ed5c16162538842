/*
 * Scales a three-channel byte image bilinearly into a packed or planar target of bytes or
 * normalised floats. BilinearResizeU8C3 checks sizes, steps and pointers, then picks the element
 * type. A Resize works out the content's rectangle and the column taps once; then the rows above
 * and below are filled, and parallel bands write the rest. Within a band, source rows are widened
 * to the content's width, two of them are blended, and the result goes out channel by channel. The
 * bands share the Resize read-only and keep their row buffers to themselves.
 */
#include "tracking/detection/resize/resize_u8c3.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <opencv2/core.hpp>
#include <tbb/parallel_for.h>

#include "tracking/common/bilinear.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr int kChannels = 3;
constexpr int kRefused = -1;
using bilinear::Taps;

/// Where the target's columns or rows lie in the source.
class Axis {
public:
    Axis(int from, int to, bool alignCorners) : last_(from - 1) {
        if (alignCorners) {
            // From 5 to 9 pixels the scale is 4 / 8 = 0.5, so target 8 falls on source 4, the last
            // one. A target of one pixel would divide by zero and takes source 0 instead.
            scale_ = to > 1 ? (from - 1.0) / (to - 1) : 0;
        } else {
            // Pixel centres are matched here. From 4 to 2 the scale is 2 and the offset 0.5, so
            // the targets lie at 0.5 and 2.5. When enlarging, places can fall outside the source:
            // from 2 to 4 the first is -0.25.
            scale_ = static_cast<double>(from) / to;
            offset_ = scale_ * 0.5 - 0.5;
        }
    }

    Taps column(int index) const { return bilinear::columnTaps(placeOf(index), last_); }
    Taps row(int index) const { return bilinear::rowTaps(placeOf(index), last_); }

private:
    float placeOf(int index) const { return static_cast<float>(index * scale_ + offset_); }

    int last_;
    double scale_ = 0;
    double offset_ = 0;
};

/// One source row at the content's width, channel after channel.
struct WideRow {
    // No source row has this number, so the first call of widen fills the buffer.
    int sourceRow = -1;
    std::vector<std::uint16_t> values;
};

/// Writes four columns of a WideRow of this width.
void widenFour(const std::uint8_t* row, const Taps* taps, std::uint16_t* out, int width) {
    cv::v_int32x4 channels[4];
    const auto pixel = [&](const Taps& column) {
        return bilinear::widenPixel(row + kChannels * column.first, column);
    };
    // Turns four pixels of three channels into one vector per channel. The fourth vector holds no
    // channel and is dropped.
    cv::v_transpose4x4(pixel(taps[0]), pixel(taps[1]), pixel(taps[2]), pixel(taps[3]), channels[0],
                       channels[1], channels[2], channels[3]);
    // The store saturates as signed 16-bit, so widened values must stay below 32768 to arrive
    // unchanged.
    for (int c = 0; c < kChannels; ++c)
        cv::v_pack_store(reinterpret_cast<std::int16_t*>(out + c * width), channels[c]);
}

/// One call's work. Its tasks only read it, and each writes rows of its own.
template <class Element>
class Resize {
public:
    // The three arguments are kept by reference and must outlive this object. `content_` has to be
    // declared before `rows_`, because members are initialised in that order and `rows_` needs its
    // height.
    Resize(const ResizeSource& source, const ResizeTarget& target, const ResizeU8C3Param& param)
        : source_(source),
          target_(target),
          param_(param),
          content_(contentOf(source.size, target.size, param.keepRatio)),
          rows_(source.size.height, content_.height, param.alignCorners),
          pixelStep_(param.planar ? 1 : kChannels) {
        const Axis columns(source.size.width, content_.width, param.alignCorners);
        columns_.reserve(content_.width);
        for (int x = 0; x < content_.width; ++x)
            columns_.push_back(columns.column(x));
    }

    void fillAboveAndBelow() const {
        for (int y = 0; y < target_.size.height; ++y) {
            if (y < content_.y || y >= content_.br().y) fill(y, 0, target_.size.width);
        }
    }

    void writeBand(int band, int bands) const {
        // Rounded up, so that the bands cover all rows: 10 rows in 4 bands give 3, 3, 3 and 1.
        // With more bands than rows the height is 1, and the surplus bands find nothing to do.
        const int height = (content_.height - 1) / bands + 1;
        WideRow upper, lower;
        std::vector<std::uint8_t> blended(kChannels * content_.width);
        for (int y = band * height; y < std::min((band + 1) * height, content_.height); ++y) {
            const Taps taps = rows_.row(y);
            // Going down, the old lower row often becomes the new upper one. From source rows 3
            // and 4 to rows 4 and 5, the swap saves row 4, and just row 5 is widened.
            if (lower.sourceRow == taps.first) std::swap(upper, lower);
            widen(taps.first, upper);
            widen(taps.second, lower);
            bilinear::blendRows(upper.values.data(), lower.values.data(), taps, blended.data(),
                                static_cast<int>(blended.size()));
            for (int channel = 0; channel < kChannels; ++channel)
                write(blended.data() + channel * content_.width, channel, content_.y + y);
            fill(content_.y + y, 0, content_.x);
            fill(content_.y + y, content_.br().x, target_.size.width);
        }
    }

private:
    static constexpr bool kFloats = std::is_same_v<Element, float>;

    /// Where a channel of the source begins in a row of the target.
    Element* startOf(int channel, int y) const {
        // With `swap`, source channel 0 goes to place 2 and channel 2 to place 0, while channel 1
        // stays.
        const int place = param_.swap ? 2 - channel : channel;
        const auto rowOf = [&](void* image, std::ptrdiff_t row) {
            return reinterpret_cast<Element*>(static_cast<std::uint8_t*>(image) + row * target_.step);
        };
        if (!param_.planar) return rowOf(target_.pixels, y) + place;
        // In one block, a plane starts after the full target height of those before it: at height
        // 10, row 2 of place 1 is row 12.
        return target_.pixels ? rowOf(target_.pixels, place * target_.size.height + y)
                              : rowOf(target_.planes[place], y);
    }

    void fill(int y, int begin, int end) const {
        for (int channel = 0; channel < kChannels; ++channel) {
            const auto grey = static_cast<float>(param_.fill);
            // Padding goes through the same formula as the pixels, with the source channel's mean
            // and normal, so that it looks to the network like a picture of that grey.
            const auto value = kFloats ? static_cast<Element>(param_.normal[channel] *
                                                              (param_.scale * grey - param_.mean[channel]))
                                       : static_cast<Element>(param_.fill);
            Element* out = startOf(channel, y);
            for (int x = begin; x < end; ++x)
                out[x * pixelStep_] = value;
        }
    }

    void widen(int sourceRow, WideRow& row) const {
        if (row.sourceRow == sourceRow) return;
        const int width = content_.width;
        row.sourceRow = sourceRow;
        row.values.resize(static_cast<std::size_t>(kChannels) * width);
        const std::uint8_t* in = source_.pixels + static_cast<std::ptrdiff_t>(sourceRow) * source_.step;
        const Taps* columns = columns_.data();
        std::uint16_t* out = row.values.data();
        // The fast path needs eight readable bytes from a column's first pixel. Three pixels
        // before the row's end there are nine left, two pixels before it just six.
        const int lastWithEightBytes = source_.size.width - 3;
        int x = 0;
        // First taps don't decrease from left to right, so the last of the four answers for the
        // others.
        for (; x + 4 <= width && columns[x + 3].first <= lastWithEightBytes; x += 4)
            widenFour(in, columns + x, out + x, width);
        // The columns left over, and those too near the row's end, read their two neighbours
        // separately and so stay inside the row.
        for (; x < width; ++x) {
            const Taps taps = columns[x];
            const std::uint8_t* left = in + kChannels * taps.first;
            const std::uint8_t* right = in + kChannels * taps.second;
            for (int c = 0; c < kChannels; ++c)
                out[c * width + x] = bilinear::widen(left[c], right[c], taps);
        }
    }

    void write(const std::uint8_t* values, int channel, int y) const {
        const int width = content_.width;
        const int step = pixelStep_;
        // The formula is multiplied out to save work per pixel. With scale 0.5, mean 3 and normal
        // 2, the gain is 1 and the bias 6, so value 10 gives 4, the same as 2 * (5 - 3).
        const float gain = param_.scale * param_.normal[channel];
        const float bias = param_.normal[channel] * param_.mean[channel];
        Element* out = startOf(channel, y) + content_.x * step;
        for (int x = 0; x < width; ++x) {
            if constexpr (kFloats)
                out[x * step] = gain * static_cast<float>(values[x]) - bias;
            else
                out[x * step] = values[x];
        }
    }

    const ResizeSource& source_;
    const ResizeTarget& target_;
    const ResizeU8C3Param& param_;
    cv::Rect content_;
    Axis rows_;
    int pixelStep_;
    std::vector<Taps> columns_;
};

template <class Element>
int BilinearResizeUInt8C3Packed(const ResizeSource& source, const ResizeTarget& target,
                                const ResizeU8C3Param& param) try {
    // At least one band, as writeBand divides by their number.
    const int bands = std::max(param.taskCount, 1);
    const Resize<Element> resize(source, target, param);
    resize.fillAboveAndBelow();
    tbb::parallel_for(0, bands, [&](int band) { resize.writeBand(band, bands); });
    return 0;
} catch (const std::bad_alloc&) {
    // Buffers that can't be allocated inside a task end here too, since parallel_for passes a
    // task's exception on to its caller.
    VEXA_LOG_E("new objs failed, no enough memory");
    return kRefused;
}

// For a width of 100, packed floats need 1200 bytes and planar bytes need 100. Planar rows hold
// one channel, so the step is that of a single plane.
int bytesInRow(int width, const ResizeU8C3Param& param) {
    return width * (param.planar ? 1 : kChannels) * (param.normalize ? static_cast<int>(sizeof(float)) : 1);
}

bool isPossible(const ResizeSource& source, const ResizeTarget& target, const ResizeU8C3Param& param) {
    using enum ResizeU8C3Param::Output;
    // Separate planes count only for planar output, and all three must be there.
    const bool hasPlanes = param.planar && std::ranges::count(target.planes, nullptr) == 0;
    if (param.output != (param.normalize ? Floats : Bytes)) {
        VEXA_LOG_E(
            "the output data type must be float32 when doing normalize, and must be uint8 when not doing "
            "normalize currently.");
    } else if (const int least = bytesInRow(target.size.width, param); target.step < least) {
        VEXA_LOG_E("tar_step must >= %d", least);
    } else if (source.step < source.size.width * kChannels) {
        VEXA_LOG_E("src_step must >= %d", source.size.width * kChannels);
    } else if (source.size.empty() || target.size.empty() || !source.pixels ||
               !(target.pixels || hasPlanes)) {
        VEXA_LOG_E("the source and the target must have pixels");
    } else {
        return true;
    }
    return false;
}

}  // namespace

// The side with the larger ratio of source to target fills the target, and the other shrinks with
// it. 1920x1080 into 416x416 gives 416x234 at (0, 91). If the leftover is odd, the extra line lies
// at the right or the bottom.
cv::Rect contentOf(cv::Size source, cv::Size target, bool keepRatio) {
    if (!keepRatio) return {{}, target};
    const cv::Size2f from = source;
    const cv::Size2f to = target;
    const auto whole = [](float side, int limit) {
        // A very thin picture keeps at least one line: 1000x1 into 100x100 would round to height
        // 0. The upper limit stops rounding from leaving the target.
        return std::clamp(static_cast<int>(std::lround(side)), 1, limit);
    };
    cv::Size size = target;
    if (from.width / to.width >= from.height / to.height)
        size.height = whole(from.height * (to.width / from.width), target.height);
    else
        size.width = whole(from.width * (to.height / from.height), target.width);
    return {{(target.width - size.width) / 2, (target.height - size.height) / 2}, size};
}

int BilinearResizeU8C3(const ResizeSource& source, const ResizeTarget& target, const ResizeU8C3Param& param) {
    if (!isPossible(source, target, param)) return kRefused;
    return param.normalize ? BilinearResizeUInt8C3Packed<float>(source, target, param)
                           : BilinearResizeUInt8C3Packed<std::uint8_t>(source, target, param);
}

int util::ResizeU8C3(const std::uint8_t* src, void* dst, cv::Size from, cv::Size to,
                     const ResizeU8C3Param& param) {
    return BilinearResizeU8C3({.pixels = src, .size = from, .step = from.width * kChannels},
                              {.pixels = dst, .size = to, .step = bytesInRow(to.width, param)}, param);
}

}  // namespace vexa
