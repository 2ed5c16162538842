#pragma once

#include <nlohmann/json.hpp>

#include "cloudsim/route.h"

/// The form in which the maker's services answer with success.
inline Reply envelope(const nlohmann::json& data) {
    const nlohmann::json answer{{"code", 0}, {"data", data}};
    return {.body = answer.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace)};
}
