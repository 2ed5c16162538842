#pragma once

#include <QObject>
#include <QString>
#include <vector>

namespace Webcam {

namespace OverlayKind {
Q_NAMESPACE

/// The numbers are those of the scene files and of the service's messages.
enum Type { Image = 1, Video, Text, Other };
Q_ENUM_NS(Type)

}  // namespace OverlayKind

/// Real ids start at 1.
inline constexpr int kNoOverlay = -1;

/// A text, picture or video over the virtual camera's picture. Places and sizes are fractions of the
/// picture's width and height.
struct OverlayItemData {
    /// The font size of a new text.
    static constexpr int kUsualFontSize = 48;

    [[nodiscard]] bool isText() const { return type == OverlayKind::Text; }
    [[nodiscard]] bool isVideo() const { return type == OverlayKind::Video; }
    [[nodiscard]] bool isMedia() const { return type == OverlayKind::Image || isVideo(); }
    [[nodiscard]] bool hasSize() const { return width > 0 && height > 0; }
    /// The size at which the text is drawn; the usual one for an item that has none.
    [[nodiscard]] int wholeFontSize() const;

    int id = 0;
    OverlayKind::Type type = OverlayKind::Image;
    float x = 0;  ///< Of the centre.
    float y = 0;
    float width = 0;
    float height = 0;
    int zIndex = 0;      ///< Higher ones are drawn over lower ones.
    float rotation = 0;  ///< Degrees, clockwise.
    float scale = 1;
    float opacity = 1;
    bool locked = false;
    bool visible = true;
    bool mirrorH = false;
    bool mirrorV = false;
    bool paused = false;
    bool noLoop = true;
    QString name;
    QString content;  ///< The text, or the path of the file.
    float anchorX = 0.5;
    float anchorY = 0.5;
    QString fontPath;
    float fontSize = 24;
    QString fontColor = QStringLiteral("#FFFFFF");
    int fontStyle = 0;  ///< A value of OverlayFontStyle.

    bool operator==(const OverlayItemData&) const = default;
};

/// All overlays of one camera for one shape of its picture.
struct OverlaySceneData {
    int selectedId = kNoOverlay;
    std::vector<OverlayItemData> items;
    bool enabled = false;

    bool operator==(const OverlaySceneData&) const = default;
};

/// The topmost first; of two on one layer, the older.
[[nodiscard]] bool liesAbove(const OverlayItemData& one, const OverlayItemData& other);

/// Removes the pictures and videos whose files are gone, and returns whether there were any.
bool dropMissingMediaItems(std::vector<OverlayItemData>& items);

/// The same items, each in the middle and without a size yet: the start for another shape of the picture.
[[nodiscard]] OverlaySceneData resetSceneGeometry(OverlaySceneData scene);

}  // namespace Webcam
