/*
 * Reads back the events that the simulated service accepted, in a form that tests can compare.
 */
#pragma once

#include <fstream>

#include "support/cloudsim.h"

/// The events that the service took, oldest first; each with its "params" read.
inline std::vector<nlohmann::json> arrivedEvents() {
    std::vector<nlohmann::json> events;
    for (const nlohmann::json& request : Cloudsim::requests("events")) {
        // An attempt that failed is skipped, or an event that is sent again would count twice.
        if (request["status"] != 200) continue;
        nlohmann::json document = nlohmann::json::parse(std::ifstream(request["file"].get<std::string>()));
        for (nlohmann::json& event : document["events"]) {
            // The properties travel as JSON text inside a string, so they need a parse of their
            // own.
            event["params"] = nlohmann::json::parse(event["params"].get<std::string>());
            event["header"] = document["header"];
            event["user"] = document["user"];
            events.push_back(std::move(event));
        }
    }
    return events;
}

inline std::vector<std::string> arrivedNames() {
    std::vector<std::string> names;
    for (const nlohmann::json& event : arrivedEvents())
        names.push_back(event["event"]);
    return names;
}
