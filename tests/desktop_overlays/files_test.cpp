/*
 * Checks the files that overlays rest on: pictures and videos against their limits, the offered
 * fonts, the stored scenes and the cursor images. The fixture has ffmpeg make real media in a
 * scratch folder, and resizes some of them to reach a size limit or to damage them. The scene
 * tests write a file first and then let a model load it through setCamera, so what they compare
 * has gone through the disk.
 */
#include <QGuiApplication>
#include <QRawFont>
#include <QSignalSpy>

#include "desktop/common/path_helper.h"
#include "desktop/overlays/content/media_limits.h"
#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "overlay_desk.h"
#include "support/ffmpeg_tool.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace Webcam;

namespace {

class OverlayFiles : public testing::Test {
protected:
    // Joins the name to the scratch folder without creating anything, so it also serves for files
    // that must be missing.
    [[nodiscard]] QString path(const QString& name) const {
        return QString::fromStdString(pc.folder()) + '/' + name;
    }
    QString made(const char* name, const std::string& arguments) const {
        return QString::fromStdString(madeByFfmpeg(pc.folder() / name, arguments));
    }
    // Three frames of one colour; source continues the filter's arguments, so "s=64x64:r=30" sets
    // both size and frame rate.
    QString film(const char* name, const std::string& source) const {
        return made(name, "-f lavfi -i color=" + source + " -frames:v 3 -c:v mpeg4");
    }
    QString still(const char* name, const std::string& size) const {
        return made(name, "-f lavfi -i color=s=" + size + " -frames:v 1");
    }
    // Growing a file pads it behind its media data, which reaches a size limit without encoding
    // that much; shrinking cuts the data off. Returns the path it was given, so that calls can be
    // nested.
    static QString withSize(const QString& file, qint64 bytes) {
        EXPECT_TRUE(QFile::resize(file, bytes));
        return file;
    }

    // Declared before the settings, so it is constructed before them and destroyed after them.
    ScratchPc pc;
    AppSettings settings;
};

TEST_F(OverlayFiles, AreRefusedForTheFirstLimitThatTheyBreak) {
    using enum MediaRefusal;
    // The first is passed as a URL, where the # of the name is escaped and must be decoded again.
    // 2000x1000 passes and 1100x2000 doesn't, so the longer side alone doesn't decide. The size
    // limit is inclusive: 10 << 20 is 10485760 bytes, and one byte more is refused.
    const std::pair<QString, MediaRefusal> pictures[] = {
        {QUrl::fromLocalFile(still("a #1.png", "2000x1000")).toString(), None},
        {still("large.png", "2000x1200"), Resolution},
        {still("tall.png", "1100x2000"), Resolution},
        {withSize(still("full.png", "64x64"), 10 << 20), None},
        {withSize(still("heavy.png", "64x64"), (10 << 20) + 1), FileSize},
        {withSize(still("cut.png", "640x640"), 100), Undecodable},
        {path("missing.png"), Undecodable}};
    for (const auto& [file, refusal] : pictures)
        EXPECT_EQ(checkMedia(OverlayKind::Image, file).refusal, refusal) << file.toStdString();

    // Some files break two limits, and the answer shows the order of the checks: large.mp4 is also
    // too fast but is refused for its resolution, and fast.mp4 is also too heavy but is refused
    // for its frame rate. The last path has a prefix that FFmpeg reads as a protocol; it must not
    // open, although the file behind it is good.
    const std::pair<QString, MediaRefusal> videos[] = {
        {film("good.mp4", "s=64x64:r=32"), None},
        {film("large.mp4", "s=2000x1200:r=60"), Resolution},
        {withSize(film("fast.mp4", "s=64x64:r=60"), 600 << 20), FrameRate},
        {withSize(film("heavy.mp4", "s=64x64:r=30"), 600 << 20), FileSize},
        {made("sound.mp4", "-f lavfi -i sine=d=0.1"), Undecodable},
        {withSize(film("cut.mp4", "s=64x64"), 60), Undecodable},
        {"concat:" + path("good.mp4"), Undecodable}};
    for (const auto& [file, refusal] : videos)
        EXPECT_EQ(checkMedia(OverlayKind::Video, file).refusal, refusal) << file.toStdString();
}

TEST_F(OverlayFiles, AVideoThatLiesOnItsSideHasItsUprightSize) {
    const std::string source = film("flat.mp4", "s=128x64").toStdString();
    for (const auto& [angle, size] :
         {std::pair("90", QSize(64, 128)), {"180", {128, 64}}, {"270", {64, 128}}}) {
        // The streams are copied, so the coded frames stay 128 by 64 and just the rotation tag
        // changes. A quarter turn either way must swap the sides, a half turn must not.
        const QString turned =
            made("turned.mp4", "-i '" + source + "' -c copy -metadata:s:v rotate=" + angle);
        EXPECT_EQ(checkMedia(OverlayKind::Video, turned).size, size) << angle;
    }
}

TEST_F(OverlayFiles, EveryOfferedFontIsThereAndIsFoundByItsFamily) {
    TextMeasurer measurer;
    const QVariantList catalog = overlayFontCatalog();
    // An assertion, because the loop below would pass on an empty catalog without checking a font.
    ASSERT_EQ(catalog.size(), 67);
    for (const QVariant& entry : catalog) {
        const QVariantMap font = entry.toMap();
        // The upper-case name shows that the lookup ignores case.
        const QString file = OverlayHelper::fontPathForName(font["family"].toString().toUpper());
        EXPECT_EQ(file, font["path"]);
        EXPECT_TRUE(measurer.Measure("A", file, 24, 0)) << file.toStdString();
    }
    EXPECT_EQ(fontFamilyOfPath(OverlayHelper::fontPathForName("unknown")), "Poppins-Regular");
    // Without a path the default font applies, and that depends on the language.
    settings.setCurLanguage("ko");
    EXPECT_EQ(fontFamilyOfPath({}), "LINESeedSansKR-Rg");
}

TEST_F(OverlayFiles, AFontIsTheOneThatItsNamePromises) {
    // The README names these, and those of Chinese names: a similar font takes their place.
    const QStringList similar{"Julius Sans One", "LINE Seed KR", "MiSans", "Pattaya", "Pretendard JP",
                              "Road Rage",       "Single Day",   "Tanugo", "Ultra"};
    for (const QVariant& entry : overlayFontCatalog()) {
        const QString label = entry.toMap()["label"].toString();
        if (similar.contains(label) || label[0].script() == QChar::Script_Han) continue;
        const QString family = QRawFont(entry.toMap()["path"].toString(), 24).familyName();
        // The label may go on after the family, with a weight for example. The family must not be
        // empty, as it is when the font can't be loaded, because every string starts with an empty
        // one.
        EXPECT_TRUE(!family.isEmpty() && label.startsWith(family))
            << label.toStdString() << ": " << family.toStdString();
    }
}

TEST_F(OverlayFiles, ASceneComesBackWholeButForMediaThatAreGone) {
    // Neighbouring fields have different values, so that one lost or swapped in the file shows up
    // in the comparison. The name isn't ASCII and the content has a line break, which must survive
    // too.
    const OverlayItemData text{.id = 7,
                               .type = OverlayKind::Text,
                               .x = 0.1F,
                               .y = 0.2F,
                               .width = 0.3F,
                               .height = 0.4F,
                               .zIndex = 5,
                               .rotation = 6,
                               .scale = 2,
                               .opacity = 0.7F,
                               .locked = true,
                               .visible = false,
                               .mirrorH = true,
                               .paused = true,
                               .name = "名字",
                               .content = "a\nb",
                               .anchorX = 0,
                               .anchorY = 1,
                               .fontPath = PathHelper::GetFontDir() + "/My.ttf",
                               .fontSize = 31,
                               .fontColor = "#123456",
                               .fontStyle = 5};
    const OverlayItemData logo{.id = 3,
                               .mirrorV = true,
                               .noLoop = false,
                               .content = QUrl::fromLocalFile(still("a.png", "8x8")).toString()};
    OverlayItemData elsewhere = text;
    // A scene may hold a font path of another folder. The comparison with text below expects the
    // same file name in this PC's font folder.
    elsewhere.fontPath = R"(D:\fonts\My.ttf)";
    const QString file = OverlayItemModel::buildStoragePath("ABC", "16_9");
    // The selected overlay is the one whose picture doesn't exist, so loading must drop both the
    // item and the selection.
    ASSERT_TRUE(OverlayItemModel::serializeToFile(
        file, {.selectedId = 9,
               .items = {elsewhere, {.id = 9, .content = path("gone.png")}, logo},
               .enabled = true}));

    OverlayItemModel model;
    const QSignalSpy loaded(&model, &OverlayItemModel::sceneLoaded);
    model.setCamera("ABC");
    EXPECT_EQ(model.items(), (std::vector{text, logo}));
    // One more than the highest id that is left, 7. The dropped 9 doesn't count.
    EXPECT_EQ(model.nextId(), 8);
    EXPECT_EQ(loaded.last(), QVariantList{kNoOverlay});
    EXPECT_EQ(OverlayItemModel::deserializeFromFile(file),
              (OverlaySceneData{.items = {text, logo}, .enabled = true}));

    model.writeEnabledToAllScenes(false);
    EXPECT_FALSE(OverlayItemModel::deserializeFromFile(file)->enabled);
    // One file is left in the folder: the write to all scenes creates none for other shapes and
    // leaves no temporary one behind. The 16_9 scene has no shape in its name.
    EXPECT_EQ(QFileInfo(file).dir().entryList(QDir::Files), QStringList{"ABC_overlay_scene.pb"});
}

TEST_F(OverlayFiles, AnOlderSceneLacksFieldsAndADamagedOneIsKept) {
    const QString file = OverlayItemModel::buildStoragePath("ABC", "16_9");
    ASSERT_TRUE(OverlayItemModel::serializeToFile(
        file, {.items = {{.id = 1, .type = OverlayKind::Text, .anchorX = 0}}}));
    OverlayScene older;
    // The scene is read as a raw message, because fields can be removed from that, while the model
    // writes them.
    ASSERT_EQ(korva::vcam::ReadOverlayScene(file.toStdString(), older), korva::vcam::OverlaySceneRead::Ok);
    older.clear_enabled();
    older.mutable_items(0)->clear_no_loop();
    // The file held 0 here, so the 0.5 expected below can come only from the field's absence.
    older.mutable_items(0)->clear_anchor_x();
    ASSERT_TRUE(korva::vcam::WriteOverlayScene(file.toStdString(), older));
    OverlayItemModel model;
    model.setCamera("ABC");
    EXPECT_TRUE(model.sceneEnabled());
    EXPECT_FALSE(model.itemAt(0).noLoop);
    EXPECT_EQ(model.itemAt(0).anchorX, 0.5);
    // The text was written without a font path, and loading fills in the default one.
    EXPECT_EQ(model.itemAt(0).fontPath, defaultFontPath());

    // Cut to 20 bytes, the file can't be parsed. Loading must fail and leave the model empty
    // instead of keeping the items from before.
    withSize(file, 20);
    EXPECT_FALSE(model.loadFromStorage());
    EXPECT_EQ(model.rowCount(), 0);
    ASSERT_TRUE(model.saveToStorage({}));
    // The new scene has taken the file's place, and the 20 damaged bytes are kept beside it.
    EXPECT_EQ(QFileInfo(file + ".damaged").size(), 20);
}

TEST_F(OverlayFiles, TheFirstCursorHoldsAndOnlyOurOwnIsTakenBack) {
    CursorShapeHelper helper;
    helper.setCustomCursor(path("missing.png"));
    EXPECT_FALSE(QGuiApplication::overrideCursor());
    helper.setCustomCursor(still("cursor.png", "64x32"), 16, 16);
    // Has no effect while the custom cursor holds: the next check still finds the picture, scaled
    // from 64x32 to 32x16 in its own shape.
    helper.setSystemCursor(Qt::CrossCursor);
    EXPECT_EQ(QGuiApplication::overrideCursor()->pixmap().size(), QSize(32, 16));
    helper.setNormalCursor();

    // This one is set past the helper. Qt keeps override cursors on a stack, so the helper's
    // cursor goes on top of it.
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    // The stream is a temporary, closed at the end of the statement, so the file is complete when
    // the helper reads it.
    std::ofstream(pc.folder() / "cursor.svg")
        << R"(<svg viewBox="0 0 2 2"><rect width="2" height="2"/></svg>)";
    helper.setCustomCursorBySvg(path("cursor.svg"));
    EXPECT_EQ(QGuiApplication::overrideCursor()->pixmap().size(), QSize(24, 24));
    helper.setNormalCursor();
    // The helper has nothing left to take back. If it restored once more, it would pop the wait
    // cursor from Qt's stack.
    helper.setNormalCursor();
    EXPECT_EQ(QGuiApplication::overrideCursor()->shape(), Qt::WaitCursor);
    // The stack belongs to the whole application, so the test removes its own cursor before the
    // next one runs.
    QGuiApplication::restoreOverrideCursor();
}

}  // namespace
