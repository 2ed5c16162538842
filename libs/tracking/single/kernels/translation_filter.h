#pragma once

#include <span>
#include <vector>

#include <opencv2/core/hal/hal.hpp>
#include <opencv2/core/mat.hpp>

namespace vexa {

/// A patch shows the target in its middle with its surroundings, half as wide as the target on each side.
struct PatchAreas {
    cv::Size target;
    cv::Size displacements;  ///< An odd square: by how much the target may have moved and still be found.
};
[[nodiscard]] PatchAreas ComputeNormalizedAreas(cv::Size patch);

/// Finds where a target has moved within a patch. It learns what the patch's features look like in the
/// Fourier domain. Only `Init` and the first training allocate.
class TranslationFilter {
public:
    struct Settings {
        double lambda = 0.001;  ///< The higher, the less weak frequencies count.
        double learningRate = 0.01;
        double sigmaFactor = 0.0625;  ///< The width of the peak that a target gives, by the target's size.
        bool hasEnergyPerChannel = false;
        int cellSize = 4;  ///< The pixels of the patch for one element of a plane.
    };

    explicit TranslationFilter(const Settings& settings) : settings_(settings) {}

    /// Keeps what was learned, which is of use as long as the patch has the same size.
    void Init(cv::Size patch);
    /// The planes are matrices of floats with an element for each whole cell, always as many.
    void Train(std::span<const cv::Mat> planes, bool first);
    /// How likely the target has moved by each of the displacements, of which the middle one is none. The
    /// result lives until the next call.
    [[nodiscard]] const cv::Mat& Detect(std::span<const cv::Mat> planes);

private:
    /// The two cells between which a displacement lies.
    struct Neighbours {
        int first, second;
        float fraction;
    };

    [[nodiscard]] std::vector<Neighbours> neighboursOf(int displacements, int cells) const;
    void transform(std::span<const cv::Mat> planes);
    void weigh(const cv::Mat& energies, cv::Mat& weights) const;
    void enlargeResponse();

    Settings settings_;
    cv::Mat window_;
    cv::Mat labels_;  ///< The spectrum of the peak that a target shall give.
    cv::Ptr<cv::hal::DFT2D> toSpectrum_, fromSpectrum_;
    cv::Mat windowed_;
    std::vector<cv::Mat> spectra_;   ///< Of the present planes.
    std::vector<cv::Mat> energies_;  ///< Their squares, for each channel or summed.
    std::vector<cv::Mat> meanSpectra_, meanEnergies_;
    std::vector<cv::Mat> weights_;  ///< Of the frequencies, for each of the energies.
    cv::Mat responseSpectrum_;
    cv::Mat cellResponse_;
    std::vector<Neighbours> columns_, rows_;
    cv::Mat wideRows_;
    cv::Mat response_;
};

}  // namespace vexa
