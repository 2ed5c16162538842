/*
 * Changes the green screen of the active camera: its switch, background, key colour and four
 * parameters. The table kRows ties each parameter to its command, its names and three record
 * fields, one for the value in use and one each for what green and blue remember. A changed
 * parameter is written to the value in use and, with a green or blue key, to the remembered one. A
 * new key colour doesn't load its remembered parameters by itself: applyCurrentColorParams() has
 * to follow setKeyColorImp().
 */
#include "desktop/virtual_camera/effects/chroma_key.h"

#include <QFileInfo>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Parameter = ChromaKey::Parameter;
using P = VirtualCamParam;
using Field = std::int32_t P::*;

// The fields are pointers to members of the record, so one loop or setter serves all the
// parameters.
struct Row {
    Parameter parameter;
    const char* nameInLog;
    const char* nameInEvents;
    ControlParamType command;
    Field inUse;
    Field ofGreen;
    Field ofBlue;
    int factoryOfOtherColors;  ///< Those of green and blue are the values of a new record.
};
// The rows must stand in the order of the Parameter enum, because rowOf() uses its value as the
// index: Spill is 2 and finds the third row.
constexpr std::array<Row, 4> kRows{{
    {Parameter::Similarity, "setSimilarity: ", "color_range", CHROMA_KEY_SIMILARITY, &P::similarity,
     &P::green_similarity, &P::blue_similarity, 40},
    {Parameter::Smoothness, "setSmoothness: ", "edge_smooth", CHROMA_KEY_SMOOTHNESS, &P::smoothness,
     &P::green_smoothness, &P::blue_smoothness, 8},
    {Parameter::Spill, "setSpill: ", "reflection_reduction", CHROMA_KEY_SPILL, &P::spill, &P::green_spill,
     &P::blue_spill, 10},
    {Parameter::EdgeEnhancement, "setEdgeEnhancement: ", "detail_enhance", CHROMA_KEY_EDGE_ENHANCEMENT,
     &P::edgeEnhancement, &P::green_edge_enhancement, &P::blue_edge_enhancement, 20},
}};

const Row& rowOf(Parameter parameter) {
    return kRows.at(static_cast<std::size_t>(parameter));
}

/// Where a key colour remembers the parameter; null for colours that remember nothing.
Field rememberedFor(const QColor& color, const Row& row) {
    // Only the exact colours match. A key of #00fe00 already counts as another colour and
    // remembers nothing.
    if (color == Qt::green) return row.ofGreen;
    return color == Qt::blue ? row.ofBlue : nullptr;
}

/// The background that was chosen last, also while none is in use.
QString lastBackground(const VirtualCamParam& record) {
    // With both flags set, the picture wins over the video. With neither, the path is empty, and
    // the green screen can't be switched.
    if (!record.enable_image_replace && !record.enable_video_replace) return {};
    return MapLegacyDefaultVideo(QString::fromStdString(
        record.enable_image_replace ? record.image_replace_path : record.video_replace_path));
}

}  // namespace

void ChromaKey::setChromaKeyEnabledImp(bool enable, Marking marking) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    LOG_I() << "setChromaKeyEnabled: " << enable;
    if (record->chromaKeyEnabled == enable) return;
    const QString file = lastBackground(*record);
    // The signal is sent although nothing changed, so that a view whose switch has already moved
    // reads the old value back.
    if (!QFileInfo::exists(file)) return emit enabledChanged();  // The effect in use goes on hiding the room.
    enable ? updateBackgroundImage(file) : sendPlainBackground(file);
    record->chromaKeyEnabled = enable;
    // updateBackgroundImage() has saved too, but before the flag was set, so this save is needed
    // to keep the flag.
    camera_.save();
    emit enabledChanged();
    camera_.finishChange(marking);
}

void ChromaKey::sendPlainBackground(const QString& file) {
    const VirtualCamParam& record = camera_.values();
    if (record.enable_bokeh) return;
    // With no replacement in use, leaving the green screen brings back the bare picture. Otherwise
    // the same file is sent again as a plain picture or video.
    if (!record.enable_backgroup_replace) return camera_.send(USE_NORMAL);
    camera_.send(record.enable_image_replace ? USE_BACKGROUND_REPLACE_IMAGE : USE_BACKGROUND_REPLACE_VIDEO,
                 IMAGE_VIDEO_PATH, file.toStdString());
}

void ChromaKey::updateBackgroundImage(const QString& path) {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    const QString file = MapLegacyDefaultVideo(path);
    // An empty path isn't treated as a missing file: it is stored and sent like any other. A
    // missing file stops the update before anything reaches the service.
    if (!file.isEmpty() && !QFileInfo::exists(file)) {
        record->backgroundImage.clear();
        return;
    }
    record->backgroundImage = file.toStdString();
    camera_.send(USE_CHROMA_KEY, CHROMA_KEY_BACKGROUD_IMAGE, record->backgroundImage);
    // Sends the values in use, not those that green or blue remember.
    for (const Row& row : kRows)
        camera_.send(USE_CHROMA_KEY, row.command, std::to_string(record->*row.inUse));
    camera_.send(USE_CHROMA_KEY, CHROMA_KEY_COLOR, record->keyColor);
    camera_.save();
    emit backgroundImageChanged();
}

void ChromaKey::setBackgroundImageImp(const QString& path, Marking marking) {
    if (camera_.values().backgroundImage == path.toStdString()) return;
    updateBackgroundImage(path);
    camera_.finishChange(marking);
}

QString ChromaKey::colorNameInEvents(const QColor& color) {
    // The comparison includes opacity, and qRgb() gives an opaque colour, so a half-transparent
    // green is "custom".
    if (color.rgba() == qRgb(0, 255, 0)) return "green";
    return color.rgba() == qRgb(0, 0, 255) ? "blue" : "custom";
}

QVariantMap ChromaKey::usageProperties(const VirtualCamParam& record) {
    const QColor color(QString::fromStdString(record.keyColor));
    return {{"greenscreen_status", record.chromaKeyEnabled ? "true" : "false"},
            {"greenscreen_background_color", colorNameInEvents(color)},
            {"greenscreen_color_rgb", QVariantList{color.red(), color.green(), color.blue()}},
            {"greenscreen_params_config", QVariantMap{{"color_range", record.similarity},
                                                      {"edge_smooth", record.smoothness},
                                                      {"reflection_reduction", record.spill},
                                                      {"edge_enhancement", record.edgeEnhancement}}}};
}

QColor ChromaKey::keyColor() const {
    return QColor(QString::fromStdString(camera_.values().keyColor));
}

void ChromaKey::setKeyColorImp(const QColor& color, Marking marking) {
    if (!camera_.record()) return;
    // The name has the form #rrggbb, such as #00ff00 for green, and drops any transparency.
    const std::string name = color.name().toStdString();
    LOG_I() << "setKeyColor: " << name;
    camera_.send(USE_CHROMA_KEY, CHROMA_KEY_COLOR, name);
    camera_.store(&P::keyColor, name);
    emit keyColorChanged();
    camera_.finishChange(marking);
}

void ChromaKey::setParameterImp(Parameter parameter, int value, Marking marking) {
    const Row& row = rowOf(parameter);
    VirtualCamParam* const record = camera_.record();
    // A value already in use causes no command, save or signal.
    if (!record || record->*row.inUse == value) return;
    LOG_I() << row.nameInLog << value;
    camera_.send(USE_CHROMA_KEY, row.command, std::to_string(value));
    // With a green key, a similarity of 55 goes to green_similarity as well as similarity. With a
    // custom colour only similarity gets it, and it is lost to the next change.
    if (const Field remembered = rememberedFor(keyColor(), row)) record->*remembered = value;
    record->*row.inUse = value;
    camera_.saveSoon();
    emit parameterChanged(parameter);
    camera_.finishChange(marking);
}

void ChromaKey::adjust(Parameter parameter, int value, Adjustment adjustment) {
    const auto camera = camera_.camera();
    if (!camera) return;
    // Reported before setParameterImp() compares the values, so the event is sent even if the
    // value is already in use.
    camera_.report("greenscreen_params_adjust", {{"param_type", rowOf(parameter).nameInEvents},
                                                 {"param_value", value},
                                                 {"is_reset", adjustment == Adjustment::Reset},
                                                 {"firmware_version", camera->version()}});
    setParameterImp(parameter, value, kByUser);
}

int ChromaKey::factoryValue(Parameter parameter) const {
    const Row& row = rowOf(parameter);
    const Field remembered = rememberedFor(keyColor(), row);
    // A newly made record holds the factory values of green and blue. Other colours take theirs
    // from the table, for example 40 for similarity.
    return remembered ? VirtualCamParam().*remembered : row.factoryOfOtherColors;
}

void ChromaKey::applyCurrentColorParams() {
    for (const Row& row : kRows)
        if (const Field remembered = rememberedFor(keyColor(), row))
            setParameter(row.parameter, camera_.values().*remembered);
}

void ChromaKey::resetParamsToCurrentColorDefault() {
    // For a custom colour this sets similarity 40, smoothness 8, spill 10 and edge enhancement 20.
    for (const Row& row : kRows)
        adjust(row.parameter, factoryValue(row.parameter), Adjustment::Reset);
}

void ChromaKey::resetAllChromaKeyParamsToDefault() {
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    LOG_I() << "Resetting all chroma key parameters to default values";
    const VirtualCamParam fresh;
    // Resets only what the two colours remember. The values in use follow below, when
    // applyCurrentColorParams() copies those of green.
    for (const Row& row : kRows) {
        record->*row.ofGreen = fresh.*row.ofGreen;
        record->*row.ofBlue = fresh.*row.ofBlue;
    }
    // The colour must be stored first, because applyCurrentColorParams() reads the key from the
    // record to decide whose values to take.
    setKeyColorImp(Qt::green, kByUser);
    applyCurrentColorParams();
    // The loop above writes to the record directly, and setParameterImp() saves nothing for values
    // already in use, so the remembered values need this save.
    camera_.save();
    LOG_I() << "All chroma key parameters reset to default values successfully";
}

}  // namespace Webcam

#include "moc_chroma_key.cpp"
