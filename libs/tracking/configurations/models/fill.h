#pragma once

#include <span>

#include "tracking/configurations/model_info.h"
#include "tracking/configurations/models/model_row.h"

/// From rows to records. Each field that a row names is replaced whole; the others stay as they were.
namespace vexa::mmdet::models {

void fillInfo(const Row& row, MMDetectionModelInfo& info);
/// For a model with several heads, from one row for each. The first row describes the input.
void fillInfo(std::span<const Row* const> heads, MMDetectionModelInfo& info);

void fillHead(const Head& head, HeadParam& param);

}  // namespace vexa::mmdet::models
