/*
 * Computes the picture that the keyers' tests compare against, in double precision. Each pixel's
 * chroma distance from the key, less the similarity, gives its alpha. Where that alpha bends,
 * colours fade to grey against spill; where the luma has edges, the pixel gains opacity. Last, the
 * result is mixed with the background.
 */
#include "chroma_key/plain_keyer.h"

#include <opencv2/imgproc.hpp>

namespace {

cv::Vec2d chromaOf(const cv::Vec3d& rgb) {
    return {rgb.dot({-0.100644, -0.338572, 0.439216}) + 0.501961,
            rgb.dot({0.439216, -0.398942, -0.040274}) + 0.501961};
}

double smoothstep(double t) {
    return t * t * (3 - 2 * t);
}

// For green, differences in the second chroma value weigh 1.5 times, greenish chroma comes up to
// 0.11 nearer, and a first value above 0.55 adds up to 0.15. The result can be negative: kScreen
// against itself gives about -0.094.
double distanceOf(const cv::Vec3d& rgb, const PlainKey& key) {
    const cv::Vec2d chroma = chromaOf(rgb);
    const cv::Vec2d away = chroma - chromaOf(cv::Vec3d(key.color[0], key.color[1], key.color[2]) / 255);
    if (!key.isGreen) return cv::norm(away);
    const auto g = [](double t) { return 1 / (1 + std::exp(15 * (t - 0.5))); };
    const double r = 20 * std::hypot(std::max(chroma[0] - 0.5, 0.0), std::max(chroma[1] - 0.5, 0.0));
    return std::hypot(away[0], 1.5 * away[1]) - 0.11 * g(chroma[0]) * g(chroma[1]) * std::exp(-r * r / 2) +
           0.15 * smoothstep(std::clamp(25 * (chroma[0] - 0.55), 0.0, 1.0));
}

cv::Mat1d distancesOf(const cv::Mat3d& rgb, const PlainKey& key) {
    cv::Mat1d distances(rgb.size());
    distances.forEach([&](double& distance, const int* place) {
        const auto at = [&](int x, int y) {
            return rgb(std::clamp(place[0] + y, 0, rgb.rows - 1), std::clamp(place[1] + x, 0, rgb.cols - 1));
        };
        distance = distanceOf(at(0, 0), key) / 9;
        // Each pair is averaged before its distance is taken. The four pairs cover the eight
        // neighbours once, and the weights 1/9 + 4 * 2/9 make 1.
        for (const cv::Vec3d& two :
             {at(-1, -1) + at(0, -1), at(0, 1) + at(1, 1), at(1, -1) + at(1, 0), at(-1, 0) + at(-1, 1)})
            distance += 2 * distanceOf(two / 2, key) / 9;
    });
    if (key.isGreen) cv::GaussianBlur(distances, distances, {5, 5}, 0.5, 0.5, cv::BORDER_REPLICATE);
    return distances;
}

}  // namespace

cv::Mat plainlyKeyed(const cv::Mat& frame, const PlainKey& key, const cv::Scalar& behind, SpillBy spillBy) {
    cv::Mat bytes;
    cv::Mat3d rgb;
    cv::cvtColor(frame, bytes, cv::COLOR_BGRA2RGB);
    bytes.convertTo(rgb, CV_64F, 1.0 / 255);
    const double similarity = key.settings.similarity / (key.isGreen ? 150 : 100);
    const cv::Mat1d beyond = distancesOf(rgb, key) - similarity;
    // `width` is in hundredths. At zero the division gives an infinity, which clamps to a hard 0
    // or 1.
    const auto ramp = [](double value, double width) { return std::clamp(value / (width / 100), 0.0, 1.0); };

    // Cloned because a Mat copy shares its data, and `beyond` is needed again for the spill.
    cv::Mat1d alpha = beyond.clone(), bend, luma, across, down;
    for (double& each : alpha)
        each = key.isGreen ? smoothstep(ramp(each, key.settings.smoothness))
                           : std::pow(ramp(each, key.settings.smoothness), 1.5);
    cv::Laplacian(alpha, bend, CV_64F);
    cv::Mat1b nearEdge;
    // Widens the outline by two pixels each way; elsewhere colours stay whole.
    cv::dilate(cv::abs(bend) > 0.01, nearEdge, cv::Mat::ones(5, 5, CV_8U));
    cv::transform(rgb, luma, cv::Matx13d(0.299, 0.587, 0.114));
    cv::Sobel(luma, across, CV_64F, 1, 0);
    cv::Sobel(luma, down, CV_64F, 0, 1);

    cv::Mat4b result(frame.size());
    result.forEach([&](cv::Vec4b& bgra, const int* place) {
        const cv::Point p(place[1], place[0]);
        const double own = distanceOf(rgb(p), key) - similarity;
        const double forSpill = spillBy == SpillBy::Blurred ? beyond(p) : std::min(beyond(p), own);
        const cv::Vec3d grey = cv::Vec3d::all(rgb(p).dot({0.2126, 0.7152, 0.0722}));
        // With spill 20, a distance of 0.05 beyond the key keeps 0.25 ^ 1.5 = 0.125 of the colour.
        const cv::Vec3d color =
            grey + (rgb(p) - grey) * (nearEdge(p) ? std::pow(ramp(forSpill, key.settings.spill), 1.5) : 1);
        const double detail = std::min(1.5 * std::hypot(across(p), down(p)), 1.0);
        // Full detail at edgeEnhancement 50 adds 0.15.
        const double share = std::min(alpha(p) + detail * key.settings.edgeEnhancement / 100 * 0.3, 1.0);
        const cv::Vec3d mixed =
            color * 255 * share + cv::Vec3d(behind[0], behind[1], behind[2]) * (1 - share);
        bgra = cv::Vec4d(mixed[2], mixed[1], mixed[0], 255 * share);
    });
    return result;
}
