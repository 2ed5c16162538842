/*
 * Keeps the simulated PC's drivers, trusted publishers and setup log as files in its
 * "driver_store" folder. Nothing is held in memory, so each question reads "drivers.json" again
 * and sees what other processes have installed. add() rewrites that file as a whole, while
 * certificates and log lines are appended.
 */
#include "platform/simulated/devices/driver_store.h"

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "platform/simulated/system/facts.h"
#include "platform/system/simulated_pc.h"

namespace platform::simulated::driver_store {
namespace {

bool write(const std::string& name, const std::string& content, std::ios::openmode mode) {
    const std::filesystem::path folder = simulatedPc() / "driver_store";
    std::error_code failureShowsBelow;
    std::filesystem::create_directories(folder, failureShowsBelow);
    return static_cast<bool>(std::ofstream(folder / name, mode) << content << std::flush);
}

/// By the names of their inf files.
Json drivers() {
    // Content that is no JSON object counts as no drivers, and the next add() writes a new object
    // in its place.
    const auto stored = readJson(simulatedPc() / "driver_store/drivers.json");
    return stored && stored->is_object() ? *stored : Json::object();
}

}  // namespace

std::string hardwareIdOf(std::uint16_t vendorId, std::uint16_t productId) {
    char id[32];
    std::snprintf(id, sizeof id, "USB\\VID_%04X&PID_%04X", vendorId, productId);
    return id;
}

bool add(const std::string& infName, const std::string& inf, const Driver& driver) {
    const Json record{
        {"hardwareId", driver.hardwareId}, {"service", driver.service}, {"filter", driver.filter}};
    Json all = drivers();
    all[infName] = record;
    // The inf goes first, so a driver isn't recorded when its inf couldn't be written. Without the
    // replace handler, dump() would throw on a name that isn't valid UTF-8.
    return write(infName, inf, std::ios::trunc) &&
           write("drivers.json", all.dump(2, ' ', false, Json::error_handler_t::replace), std::ios::trunc);
}

bool trust(const std::string& certificate) {
    return write("trusted_publishers.txt", certificate + '\n', std::ios::app);
}

bool givesRawAccess(std::uint16_t vendorId, std::uint16_t productId) {
    const std::string id = hardwareIdOf(vendorId, productId);
    // Each record is taken as a copy because [] adds a null for a missing key. Such a null equals
    // neither the id nor false, so an incomplete record of that kind gives no access.
    return std::ranges::any_of(drivers(), [&](Json driver) {
        // A filter needs a driver below it, and a serial port is no raw access.
        return driver.is_object() && driver["hardwareId"] == id && driver["filter"] == false &&
               driver["service"] != "usbser";
    });
}

void log(const std::string& line) {
    write("setup.log", line + '\n', std::ios::app);
}

}  // namespace platform::simulated::driver_store
