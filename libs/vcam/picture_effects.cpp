#include "vcam/picture_effects.h"

#include "foundation/number.h"
#include "vcam/picture_effect_row.h"

namespace korva::vcam {

namespace {

using Row = PictureEffectRow;

bool hasValueOf(const CameraControl& command, const Row& row) {
    return row.command == command.type() &&
           (row.commandsParameter == None || row.commandsParameter == command.param_type());
}

/// The command that sets this row's value, with all that it has.
CameraControl commandOf(const Row& row, const PictureEffects& effects) {
    CameraControl command;
    command.set_type(row.command);
    command.set_param_type(row.commandsParameter);
    command.set_param("");
    command.set_reserved("0");
    forEachPictureEffect(effects, [&]<class T>(const Row& other, const T& value) {
        if (!hasValueOf(command, other)) return;
        if constexpr (std::is_same_v<T, std::string>) {
            command.set_param(value);
        } else {
            command.set_reserved(std::to_string(value));
        }
    });
    return command;
}

}  // namespace

bool PictureEffects::any() const {
    bool isOn = false;
    forEachPictureEffect(*this, [&]<class T>(const Row& row, const T& value) {
        isOn |= row.kind == Row::Switch && value != T();
    });
    return isOn;
}

PictureEffects appliedEffects(PictureEffects chosen) {
    float scale = chosen.beaty_name.empty() ? 0 : 1;
    if (chosen.beaty_name == "style_makeup/ailingzhuang") scale = 0.8F;
    if (chosen.beaty_name == "style_makeup/oumei") scale = 0.7F;
    // In single precision: 0.7 of 50 is then 35, and in double precision it would be 34.
    chosen.beaty_strength = static_cast<int>(scale * static_cast<float>(chosen.beaty_strength));
    chosen.beaty_smooth /= 2;
    return chosen;
}

void applyCommand(const CameraControl& command, PictureEffects& applied) {
    forEachPictureEffect(applied, [&]<class T>(const Row& row, T& value) {
        if (!hasValueOf(command, row)) return;
        if constexpr (std::is_same_v<T, std::string>) {
            value = command.param();
        } else {
            value = text::leadingNumber<T>(command.reserved());
        }
    });
}

std::vector<CameraControl> commandsBetween(const PictureEffects& before, const PictureEffects& now) {
    std::vector<CameraControl> commands;
    PictureEffects applied = before;
    // A new effect comes with all its strengths, and by their commands: so it never shows with another's.
    for (const Row::Kind kind : {Row::Strength, Row::Switch}) {
        forEachPictureEffect(now, [&](const Row& row, const auto&) {
            const CameraControl command = commandOf(row, now);
            if (row.kind != kind || (kind == Row::Strength && command.param().empty())) return;
            const PictureEffects known = kind == Row::Strength ? before : applied;
            PictureEffects after = known;
            applyCommand(command, after);
            if (after == known) return;
            applyCommand(command, applied);
            commands.push_back(command);
        });
    }
    return commands;
}

}  // namespace korva::vcam
