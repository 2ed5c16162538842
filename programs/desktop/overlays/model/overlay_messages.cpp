/*
 * Converts overlays and whole scenes between the editor's structs and the protobuf messages, in
 * both directions. The scene functions carry the scene's own fields and run the item functions for
 * the items in their order; the item functions leave fonts to writeFont and readFont. Optional
 * fields tie the two directions together: what writing leaves unset, reading replaces with a
 * default.
 */
#include "desktop/overlays/model/overlay_messages.h"

#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

// The kinds go to and fro as bare numbers, so a renumbered enum on either side must stop the
// build, or a stored picture could come back as a video.
static_assert(int(OverlayKind::Image) == IMAGE && int(OverlayKind::Video) == VIDEO &&
              int(OverlayKind::Text) == TEXT && int(OverlayKind::Other) == OTHER);

void writeFont(const OverlayItemData& item, OverlayFontInfo& font) {
    font.set_font_path(fontFileOfPath(item.fontPath).toStdString());
    font.set_font_size(item.fontSize);
    font.set_font_color(item.fontColor.toStdString());
    font.set_font_style(static_cast<OverlayFontStyle>(normalizeFontStyle(item.fontStyle)));
}

void readFont(const OverlayFontInfo& font, OverlayItemData& item) {
    // Only the file's name was stored, so the path is looked up anew.
    item.fontPath = OverlayHelper::fontPathForFile(QString::fromStdString(font.font_path()));
    item.fontSize = font.font_size();
    item.fontColor = QString::fromStdString(font.font_color());
    item.fontStyle = normalizeFontStyle(font.font_style());
}

}  // namespace

// Expects a fresh message: an empty name and a kind without a font write nothing, so older values
// would stay.
void toProto(const OverlayItemData& item, OverlayItem& message) {
    message.set_id(item.id);
    message.set_type(static_cast<OverlayType>(OverlayHelper::toOverlayType(item.type)));
    message.set_x(item.x);
    message.set_y(item.y);
    message.set_width(item.width);
    message.set_height(item.height);
    message.set_z_index(item.zIndex);
    message.set_rotation(item.rotation);
    message.set_scale(item.scale);
    message.set_opacity(item.opacity);
    message.set_locked(item.locked);
    message.set_visible(item.visible);
    message.set_content(item.content.toStdString());
    message.set_anchor_x(item.anchorX);
    message.set_anchor_y(item.anchorY);
    message.set_mirror_h(item.mirrorH);
    message.set_mirror_v(item.mirrorV);
    message.set_paused(item.paused);
    message.set_no_loop(item.noLoop);
    if (!item.name.isEmpty()) message.set_name(item.name.toStdString());
    // Asking for the mutable message creates it, so has_font_info() later tells texts from the
    // rest.
    if (item.isText()) writeFont(item, *message.mutable_font_info());
}

void toProto(const OverlaySceneData& scene, OverlayScene& message) {
    message.set_enabled(scene.enabled);
    // A negative id stays unset, which fromProto reads as kNoOverlay.
    if (scene.selectedId >= 0) message.set_selected_id(scene.selectedId);
    for (const OverlayItemData& item : scene.items)
        toProto(item, *message.add_items());
}

OverlayItemData fromProto(const OverlayItem& message) {
    OverlayItemData item{.id = message.id(),
                         .type = OverlayHelper::toOverlayType(message.type()),
                         .x = message.x(),
                         .y = message.y(),
                         .width = message.width(),
                         .height = message.height(),
                         .zIndex = message.z_index(),
                         .rotation = message.rotation(),
                         .scale = message.scale(),
                         .opacity = message.opacity(),
                         .locked = message.locked(),
                         .visible = message.visible(),
                         .mirrorH = message.mirror_h(),
                         .mirrorV = message.mirror_v(),
                         .paused = message.paused(),
                         .noLoop = message.no_loop(),
                         .name = QString::fromStdString(message.name()),
                         .content = QString::fromStdString(message.content())};
    // An unset anchor would read as the message's default, so the struct keeps its own instead.
    if (message.has_anchor_x()) item.anchorX = message.anchor_x();
    if (message.has_anchor_y()) item.anchorY = message.anchor_y();
    if (message.has_font_info()) readFont(message.font_info(), item);
    return item;
}

OverlaySceneData fromProto(const OverlayScene& message) {
    // A scene without the enabled field counts as on if it holds overlays: three items give true,
    // none gives false.
    OverlaySceneData scene{.selectedId = message.has_selected_id() ? message.selected_id() : kNoOverlay,
                           .enabled = message.has_enabled() ? message.enabled() : message.items_size() > 0};
    for (const OverlayItem& item : message.items())
        scene.items.push_back(fromProto(item));
    return scene;
}

}  // namespace Webcam
