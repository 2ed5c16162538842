#pragma once

#include <vector>

namespace qorm::isp {

/// Two coefficients for each of some nodes, which lie at even steps from 0. Nothing reads the built-in ones
/// yet.
struct CoefficientProfile {
    double scale = 0;
    std::vector<double> nodes;
    std::vector<double> coef_a;
    std::vector<double> coef_b;
};

extern const CoefficientProfile kProfile0, kProfile1, kProfile2, kProfile3, kProfile4, kProfile5;

}  // namespace qorm::isp
