#pragma once

#include <map>
#include <string>

namespace vexa {

/// What the detectors of this library can tell apart. Labels are compared as they stand.
inline const std::map<int, std::string> DetectClassMap = {
    {-1, "unknown"}, {0, "person"}, {1, "car"}, {2, "dog"}, {3, "ball"},   {4, "head"},       {5, "point"},
    {6, "face"},     {7, "horse"},  {8, "pet"}, {9, "cat"}, {10, "adult"}, {11, "baby_kids"},
};

}  // namespace vexa
