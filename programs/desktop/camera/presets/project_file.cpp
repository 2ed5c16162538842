#include "desktop/camera/presets/project_file.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/common/log.h"
#include "vcam/picture_effect_row.h"
#include "vcam/virtual_cam_param.h"

// Some keys are misspelt, and older ones end in a blank: files out there have them so.

namespace Webcam::project_file {

namespace {

using korva::vcam::VirtualCamParam;

/// Reads an object's members. One that is missing, or of another kind, is 0, false or empty.
class Reader {
public:
    explicit Reader(const QJsonObject& object) : object_(object) {}

    bool has(const char* key) const { return object_.contains(QLatin1String(key)); }

    void operator()(const QString& key, bool& value) { value = object_[key].toBool(); }
    void operator()(const QString& key, int& value) { value = object_[key].toInt(); }
    void operator()(const QString& key, std::uint8_t& value) {
        value = static_cast<std::uint8_t>(object_[key].toInt());
    }
    void operator()(const QString& key, VideoMode& mode) {
        mode = static_cast<VideoMode>(object_[key].toInt());
    }
    void operator()(const QString& key, std::int64_t& value) { value = object_[key].toInteger(); }
    void operator()(const QString& key, double& value) { value = object_[key].toDouble(); }
    void operator()(const QString& key, QString& value) { value = object_[key].toString(); }
    void operator()(const QString& key, std::string& value) { value = object_[key].toString().toStdString(); }
    void operator()(const QString& key, QList<QPointF>& points) {
        for (const QJsonValue point : object_[key].toArray()) {
            points.append(
                {static_cast<float>(point["x"].toDouble()), static_cast<float>(point["y"].toDouble())});
        }
    }
    void optional(const QString& key, int& value) { value = object_[key].toInt(value); }
    template <class Members>
    void group(const QString& key, Members members) {
        Reader inner(object_[key].toObject());
        members(inner);
    }

private:
    QJsonObject object_;
};

/// Has the calls of Reader, and writes the members instead.
class Writer {
public:
    template <class T>
    void operator()(const QString& key, const T& value) {
        object_[key] = value;
    }
    void operator()(const QString& key, VideoMode mode) { object_[key] = static_cast<int>(mode); }
    void operator()(const QString& key, std::int64_t value) { object_[key] = static_cast<qint64>(value); }
    void operator()(const QString& key, const std::string& value) {
        object_[key] = QString::fromStdString(value);
    }
    void operator()(const QString& key, const QList<QPointF>& points) {
        QJsonArray array;
        for (const QPointF& point : points)
            array.append(QJsonObject{{"x", point.x()}, {"y", point.y()}});
        object_[key] = array;
    }
    void optional(const QString& key, int value) { object_[key] = value; }
    template <class Members>
    void group(const QString& key, Members members) {
        Writer inner;
        inner.object_ = object_[key].toObject();  // What others have put there.
        members(inner);
        object_[key] = inner.object_;
    }

    const QJsonObject& object() const { return object_; }

private:
    QJsonObject object_;
};

template <class Form, class Position>
void whiteboard(Form& form, Position& position) {
    if (position.video_mode != VideoMode::WhiteBoard) return;
    for (std::size_t i = 0; i < position.whiteboard_extend.size(); ++i)
        form(QStringLiteral("whiteboard_extend%1: ").arg(i), position.whiteboard_extend[i]);
}

template <class Form, class Position>
void describePosition(Form& form, Position& position) {
    form("zoom", position.zoom);
    form("roll", position.roll);
    form("yaw", position.yaw);
    form("pitch", position.pitch);
    form("video_mode", position.video_mode);
    form("firmware_preset_id", position.firmware_preset_id);
    form("host_pitch", position.host_pitch);
    form("host_ptzx", position.host_ptzx);
    form("host_ptzy", position.host_ptzy);
    whiteboard(form, position);
}

/// Much as a camera's entry in the parameter file has it.
template <class Form>
void describeBackground(Form& form, VirtualCamParam& entry) {
    form.group("background_replace_info", [&](Form& background) {
        background("enable_background_replace", entry.enable_backgroup_replace);
        background("enable_video_replace", entry.enable_video_replace);
        background("enable_image_replace", entry.enable_image_replace);
        background("enable_chroma_key", entry.chromaKeyEnabled);
        background("chroma_key_color", entry.keyColor);
        background("image_replace_path", entry.image_replace_path);
        background("video_replace_path", entry.video_replace_path);
        background("chroma_key_path", entry.backgroundImage);
        background("similarity", entry.similarity);
        background("smoothness", entry.smoothness);
        background("spill", entry.spill);
        background("edge_enhancement", entry.edgeEnhancement);
        background("backgroud_id", entry.blackground_replace_id);
    });
    form.group("blur_info", [&](Form& blur) {
        blur("enable_blur", entry.enable_bokeh);
        blur("blur_mode", entry.blur_mode);
        blur("blur_radius", entry.*blurStrengthIn(korva::vcam::BlurMode{entry.blur_mode}));
    });
}

void background(Reader& form, VirtualCameraInfo& info) {
    VirtualCamParam entry;
    describeBackground(form, entry);
    if (entry.enable_bokeh) entry.enable_backgroup_replace = false;  // Of both, presets have shown the blur.
    info.background = backgroundOf(entry);
    info.background_id = entry.blackground_replace_id;
}

void background(Writer& form, const VirtualCameraInfo& info) {
    VirtualCamParam entry;
    storeBackground(info.background, entry);
    entry.blackground_replace_id = info.background_id;
    describeBackground(form, entry);
}

template <class Form, class Info>
void describeVirtualCamera(Form& form, Info& info) {
    form("virtual_camera_opened", info.virtual_camera_opened);
    background(form, info);
    forEachPictureEffect(info.effects, [&](const auto& row, auto& value) {
        form.group(row.presetGroup, [&](Form& group) { group(row.preset, value); });
    });
    form.group("smart_whiteboard_info", [&](Form& board) {
        board("enable_smart_whiteboard", info.enable_smart_whiteboard);
        board("points", info.points);
    });
}

template <class Form, class Scene>
void describe(Form& form, Scene& scene) {
    form("id", scene.id);
    form("name", scene.name);
    form("thumbnail", scene.thumbnail);
    form("thumbnail_id", scene.thumbnail_id);
    form("create_time", scene.create_time);
    form("selected", scene.selected);
    form("is_default", scene.is_default);
    form.group("ptz_info", [&](Form& position) { describePosition(position, scene.ptz_info); });
    form.group("ai_zoom_info", [&](Form& zoom) {
        zoom("enable_ai_zoom", scene.enable_ai_zoom);
        zoom("composition_style", scene.composition_style);
    });
    form.group("image_info", [&](Form& image) {
        image("image_template_id", scene.image_info.image_template_id);
        image("enable_hdr", scene.image_info.enable_hdr);
        image("enable_auto_focus", scene.image_info.enable_auto_focus);
        image("manual_focus_value", scene.image_info.manual_focus_value);
        image("exposure_curve", scene.image_info.exposure_curve);
    });
    form.group("filter_info", [&](Form& filter) { filter("image_filter_mode", scene.image_filter_mode); });
    form.optional("audio_direction_mode", scene.audio_direction_mode);
    form.optional("audio_capture_mode", scene.audio_capture_mode);
    form("overlay_aspect_key", scene.overlay_aspect_key);
    form.group("virtual_camera_info",
               [&](Form& info) { describeVirtualCamera(info, scene.virtual_camera_info); });
}

PresetSceneInfo readScene(Reader form) {
    PresetSceneInfo scene;
    describe(form, scene);
    scene.image_info.image_template_id = scene.id;
    VirtualCameraInfo& virtualCamera = scene.virtual_camera_info;
    if (!virtualCamera.enable_smart_whiteboard) virtualCamera.points.clear();
    return scene;
}

PresetSceneInfo readOldScene(Reader form) {
    PresetSceneInfo scene;
    form("id ", scene.id);
    form("name ", scene.name);
    form("thumil ", scene.thumbnail);
    form("thumilId", scene.thumbnail_id);
    form("createTime", scene.create_time);

    PTZInfo& position = scene.ptz_info;
    form("zoom ", position.zoom);
    form("roll ", position.roll);
    form("host_pitch", position.host_pitch);
    form("hostptzx ", position.host_ptzx);
    form("hostptzy ", position.host_ptzy);
    form.optional("firmware_preset_id", position.firmware_preset_id);
    if (form.has("pitch ")) {
        form("yaw ", position.yaw);
        form("pitch ", position.pitch);
    } else {
        form("pan ", position.yaw);
        form("tilt ", position.pitch);
        position.yaw /= 360;
        position.pitch /= 360;
    }
    if (form.has("is_white_board: ")) {
        bool whiteboard = false;
        form("is_white_board: ", whiteboard);
        position.video_mode = whiteboard ? VideoMode::AutoTracking : VideoMode::Normal;
    } else {
        form("video_mode ", position.video_mode);
    }
    whiteboard(form, position);
    return scene;
}

std::optional<std::vector<PresetSceneInfo>> readList(const QByteArray& text, const char* key,
                                                     PresetSceneInfo (*readScene)(Reader)) {
    QJsonParseError error;
    const QJsonValue list = QJsonDocument::fromJson(text, &error)[QLatin1String(key)];
    if (!list.isArray()) {
        LOG_E() << "parse json failed! " << error.errorString();
        return std::nullopt;
    }
    std::vector<PresetSceneInfo> scenes;
    for (const QJsonValue scene : list.toArray()) {
        if (!scene.isObject()) continue;
        scenes.push_back(readScene(Reader(scene.toObject())));
        scenes.back().visible = scenes.back().valid = true;
    }
    return scenes;
}

}  // namespace

std::optional<std::vector<PresetSceneInfo>> read(const QByteArray& text) {
    return readList(text, "preset_scence_info", readScene);
}

std::optional<std::vector<PresetSceneInfo>> readOldVersion(const QByteArray& text) {
    return readList(text, "ptz_info", readOldScene);
}

QByteArray write(const QString& serial, const std::vector<PresetSceneInfo>& scenes) {
    QJsonArray list;
    for (const PresetSceneInfo& scene : scenes) {
        if (!scene.valid) continue;
        Writer form;
        describe(form, scene);
        list.append(form.object());
    }
    return QJsonDocument(QJsonObject{{"id", serial}, {"preset_scence_info", list}}).toJson();
}

}  // namespace Webcam::project_file
