/*
 * Writes and reads a tone curve through one camera control, a page at a time. Sending puts the
 * index of the first value, the flags and the values into each page; reading writes the index it
 * wants and then fetches the page that answers it.
 */
#include <algorithm>

#include "uvc/camera_connection.h"
#include "uvc/uvc_camera_extend.h"

// A tone curve travels in pages:
// index of the first value | flag | flag | up to 126 values. The flags of all but the last page are 2 and 0.
namespace uvc {
namespace {

constexpr std::size_t kValuesAt = 3;
// A full page takes 3 + 2 * 126 = 255 bytes, exactly what a payload holds.
constexpr std::size_t kPageValues = 126;
constexpr std::uint8_t kMoreFollows = 2;
constexpr std::size_t kCurveValues = 256;

}  // namespace

bool UVCCameraExtendZeruzezera::SetCurveData(const UVCCurveData& curve) {
    if (curve.values.empty()) return false;
    const std::span values(curve.values);
    Payload page;
    for (std::size_t first = 0; first < values.size(); first += kPageValues) {
        const auto part = std::as_bytes(values.subspan(first, std::min(kPageValues, values.size() - first)));
        const bool last = first + kPageValues >= values.size();
        page.putByte(0, static_cast<std::int32_t>(first));
        page.putByte(1, last ? curve.curve_flag1 : kMoreFollows).putByte(2, last && curve.curve_flag2);
        std::ranges::copy(part, page.bytes().begin() + kValuesAt);
        if (!camera_->write(control::kToneCurve, page)) return false;
    }
    return true;
}

bool UVCCameraExtendZeruzezera::GetCurveData(UVCCurveData& curve) {
    std::vector<std::uint16_t> values(kCurveValues);
    bool flag = false;
    // For 256 values the pages start at 0, 126 and 252, and the last one brings 4 values.
    for (std::size_t first = 0; first < values.size(); first += kPageValues) {
        if (!camera_->set<std::uint8_t>(control::kToneCurve, first)) return false;
        const auto page = camera_->read(control::kToneCurve);
        if (!page) return false;
        // Each page overwrites the flag, so the one of the last page counts, which is where
        // SetCurveData puts it.
        flag = page->byte(2) == 1;
        const std::size_t count = std::min(kPageValues, values.size() - first);
        for (std::size_t i = 0; i < count; ++i)
            values[first + i] = page->get<std::uint16_t>(kValuesAt + 2 * i);
    }
    curve.values = std::move(values);
    curve.curve_flag2 = flag;
    return true;
}

}  // namespace uvc
