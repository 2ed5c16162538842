#pragma once

/// The file that tells where the person in front is: a square of bytes, 0 beside her and 255 on her. Its
/// sides are the ends of what a lens that looks ahead sees in its longer direction.
namespace silhouette {

inline constexpr int kSide = 1920;

}  // namespace silhouette
