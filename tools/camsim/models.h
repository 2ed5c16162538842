#pragma once

#include <array>
#include <cstdint>
#include <string_view>

/// The cameras that exist. The numbers are those that a real one shows on the bus.
struct Model {
    std::uint16_t productId;
    std::string_view friendlyName;
    std::string_view serialStart;  ///< The fifth letter tells the colour: C and E are white.
    std::string_view firmware;     ///< What it runs unless told otherwise.
    int generation;                ///< The later ones know more commands.
    bool host;                     ///< Without a gimbal: it moves a window over the sensor's picture.
    bool known;                    ///< Whether the companion program supports it.
};

inline constexpr std::array kModels{
    Model{0x4c01, "Korvel Ostrel", "KVOAB", "v1.3.9.0_build1", 1, false, true},
    Model{0x4c02, "Korvel Ostrel Mini", "KVOMB", "v3.3.0.0_build1", 1, false, false},
    Model{0x4c03, "Korvel Ostrel 2C", "KV2HB", "v3.3.0.0_build1", 2, true, true},
    Model{0x4c04, "Korvel Ostrel 2", "KV2GB", "v3.3.0.0_build1", 2, false, true},
    Model{0x4c05, "Korvel Ostrel 2C Pro", "KV3HB", "v3.3.0.0_build1", 3, true, true},
    Model{0x4c06, "Korvel Ostrel 2 Pro", "KV3GB", "v3.3.0.0_build1", 3, false, true},
};

constexpr const Model* findModel(std::uint16_t productId) {
    for (const Model& model : kModels) {
        if (model.productId == productId) return &model;
    }
    return nullptr;
}
