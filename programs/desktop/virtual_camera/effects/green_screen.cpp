/*
 * Moves the four values of a chroma key between the key, the camera's record and usage events. The
 * table kKeyParameters pairs each value's member in the key with the two members of the record
 * where green and blue keep theirs, so the functions loop over it and don't name the values.
 * memoryOf() picks one of the two by the key's colour.
 */
#include "desktop/virtual_camera/effects/green_screen.h"

#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Key = ChromaKeyConfig;
using P = VirtualCamParam;

/// Where the key's colour remembers the value; null for colours that remember nothing.
std::int32_t P::*memoryOf(const Key& key, const KeyParameter& parameter) {
    // Only the exact colours match: #00ff00 and #0000ff do, while #00fe00 or a text that QColor
    // can't read remembers nothing.
    const QColor color(QString::fromStdString(key.keyColor));
    if (color == Qt::green) return parameter.ofGreen;
    return color == Qt::blue ? parameter.ofBlue : nullptr;
}

}  // namespace

const std::array<KeyParameter, 4> kKeyParameters{{
    {"setSimilarity: ", "color_range", "similarity", CHROMA_KEY_SIMILARITY, &Key::similarity,
     &P::green_similarity, &P::blue_similarity, 40},
    {"setSmoothness: ", "edge_smooth", "smoothness", CHROMA_KEY_SMOOTHNESS, &Key::smoothness,
     &P::green_smoothness, &P::blue_smoothness, 8},
    {"setSpill: ", "reflection_reduction", "spill", CHROMA_KEY_SPILL, &Key::spill, &P::green_spill,
     &P::blue_spill, 10},
    {"setEdgeEnhancement: ", "detail_enhance", "edgeEnhancement", CHROMA_KEY_EDGE_ENHANCEMENT,
     &Key::edgeEnhancement, &P::green_edge_enhancement, &P::blue_edge_enhancement, 20},
}};

ChromaKeyConfig rememberedKey(const VirtualCamParam& record, ChromaKeyConfig key) {
    for (const KeyParameter& parameter : kKeyParameters)
        if (const auto memory = memoryOf(key, parameter)) key.*parameter.value = record.*memory;
    return key;
}

ChromaKeyConfig factoryKey(ChromaKeyConfig key) {
    // Every colour gets the table's numbers first, so a red key ends with 40, 8, 10 and 20; for
    // green and blue the next step replaces all four.
    for (const KeyParameter& parameter : kKeyParameters)
        key.*parameter.value = parameter.factoryOfOtherColors;
    return rememberedKey(VirtualCamParam(), key);
}

void rememberKey(const ChromaKeyConfig& key, VirtualCamParam& record) {
    // The comparison needs the key that the record still holds, so this has to run before the new
    // key is stored there; afterwards nothing would differ.
    const Key before = backgroundOf(record).key;
    for (const KeyParameter& parameter : kKeyParameters) {
        const auto memory = memoryOf(key, parameter);
        if (memory && key.*parameter.value != before.*parameter.value) record.*memory = key.*parameter.value;
    }
}

QString colorNameInEvents(const QColor& color) {
    // rgba() includes the alpha value, so a half-transparent green counts as "custom".
    if (color.rgba() == qRgb(0, 255, 0)) return "green";
    return color.rgba() == qRgb(0, 0, 255) ? "blue" : "custom";
}

QVariantMap greenScreenProperties(const VirtualCamParam& record) {
    const QColor color(QString::fromStdString(record.keyColor));
    return {{"greenscreen_status", record.chromaKeyEnabled ? "true" : "false"},
            {"greenscreen_background_color", colorNameInEvents(color)},
            {"greenscreen_color_rgb", QVariantList{color.red(), color.green(), color.blue()}},
            {"greenscreen_params_config", QVariantMap{{"color_range", record.similarity},
                                                      {"edge_smooth", record.smoothness},
                                                      {"reflection_reduction", record.spill},
                                                      {"edge_enhancement", record.edgeEnhancement}}}};
}

}  // namespace Webcam
