/*
 * Reads and writes the properties of a camera's units as strings of hexadecimal digits. The
 * constructor opens the first listed input and the other calls to the device go through it, so
 * they need an open camera. Reading and writing both ask for the property's length first and size
 * their buffer by it.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "platform/devices/video_input.h"

/// Talks to the only camera in hexadecimal digits, so that a test shows the bytes as they travel.
class UnitAccess {
public:
    UnitAccess() {
        std::vector<platform::VideoInputEntry> inputs;
        platform::listVideoInputs(inputs);
        if (!inputs.empty()) platform::VideoInput::open(inputs[0], camera);
        // Not an ASSERT, because that returns from its function in a way a constructor does not
        // allow. With no input listed, `camera` stays null.
        EXPECT_TRUE(camera);
    }

    /// `control` is the unit's letter and the selector: "A22".
    static platform::PropertyAddress address(const std::string& control) {
        constexpr platform::Guid kUnits[] = {platform::guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"),
                                             platform::guid("{E307E649-4618-A3FF-82FC-2D8B5F216773}"),
                                             platform::guid("{A8BD5DF2-1A98-474E-8DD0-D92672D194FA}")};
        // The letter must be A, B or C, as it picks from kUnits. "A22" gives the first GUID,
        // selector 22 and node 1.
        const auto unit = static_cast<std::uint32_t>(control[0] - 'A');
        return {.set = kUnits[unit],
                .id = static_cast<std::uint32_t>(std::stoi(control.substr(1))),
                .node = unit + 1};
    }

    std::size_t length(const std::string& control) const {
        std::size_t length = 0;
        // An empty buffer makes the call answer kMoreData and leave the size in `length`.
        EXPECT_EQ(camera->getProperty(address(control), {}, length), platform::device_result::kMoreData)
            << control;
        return length;
    }

    std::string get(const std::string& control) const {
        std::vector<std::byte> data(length(control));
        std::size_t returned = 0;
        if (camera->getProperty(address(control), data, returned) < 0) return "refused";
        std::string text;
        for (const std::byte byte : data) {
            constexpr char kDigits[] = "0123456789abcdef";
            text += kDigits[std::to_integer<int>(byte) >> 4];
            text += kDigits[std::to_integer<int>(byte) & 15];
        }
        return text;
    }

    /// Zeros follow the bytes that are given.
    bool set(const std::string& control, const std::string& digits) const {
        std::vector<std::byte> data(length(control));
        // A last odd digit is dropped, and so are bytes beyond the length: "01020" for four bytes
        // gives 01 02 00 00.
        for (std::size_t i = 0; i < digits.size() / 2 && i < data.size(); ++i) {
            data[i] = static_cast<std::byte>(std::stoi(digits.substr(i * 2, 2), nullptr, 16));
        }
        return camera->setProperty(address(control), data) >= 0;
    }

    std::shared_ptr<platform::VideoInput> camera;
};
