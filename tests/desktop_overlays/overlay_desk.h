/*
 * Sets up the camera preview, the camera controls and the overlay feature on top of Desk and
 * connects them by signals, so that tests can act like a user or like the virtual camera's
 * service. A cameraChanged signal from the constructor hands the current camera to them. The
 * helpers add pictures and texts, wait until those are ready, and read the result from the view
 * model or from the scene file. The order of the data members matters, because the later ones
 * refer to the earlier ones.
 */
#pragma once

#include <QImage>
#include <QSignalSpy>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/kor_translator.h"
#include "desktop/overlays/overlay_feature.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop_virtual_camera/desk.h"

/// The overlays of the first of two cameras, with a preview that the user has closed, so that no stream
/// opens. The picture on the screen is 960 by 540 pixels.
class OverlayDesk : public Desk {
protected:
    OverlayDesk() {
        EXPECT_TRUE(translator.loadLanguage("English"));
        // Slots run in the order of their connection. Those of makeFeature were connected while
        // the members were initialised, so the effects get a new camera before the controls and
        // the previewer do.
        connectAsTheProgramDoes();
        emit cameras.cameraChanged();
        // The callback reads the service member anew at each call, so hear() just has to replace
        // it.
        previewer.setVirtualCamera({.service = [this] { return service; }, .installed = [] { return true; }});
        previewer.setCurFormat("1920x1080P30");
        previewer.setVirtual(true);
        editor.setPicture({960, 540});
        // Discards the commands of the setup, so that a test sees its own.
        sent();
    }

    /// The virtual camera's service tells this.
    void hear(const Webcam::ServiceStatus& status) {
        service = status;
        previewer.followService();
    }

    /// A picture file of this size; returns its path.
    QString picture(QSize size, const QString& name = "logo.png") {
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::red);
        const QString file = QString::fromStdString(pc.folder()) + '/' + name;
        EXPECT_TRUE(image.save(file));
        return file;
    }
    int addPicture(QSize size = {400, 200}) { return addFile(picture(size)); }
    int addFile(const QString& file) {
        overlays.addImageOverlayToCanvas(file, 0.5, 0.5, 0, 0);
        return nextOverlay();
    }
    /// Returns when a file that is being read has become an overlay.
    int nextOverlay() {
        // This is the id that the next overlay will get, so call this right after adding, before
        // anything lets the event loop run.
        const int id = view.itemModel()->nextId();
        EXPECT_TRUE(eventually([&] { return view.itemById(id).has_value(); }));
        return id;
    }
    /// Returns when it is measured.
    int addText() {
        const int id = overlays.addDefaultTextOverlay();
        EXPECT_TRUE(eventually([&] { return item(id).hasSize(); }));
        return id;
    }
    // Throws when there is no such overlay, which fails the test at once.
    [[nodiscard]] Webcam::OverlayItemData item(int id) const { return view.itemById(id).value(); }
    [[nodiscard]] Webcam::OverlaySceneData storedScene() const {
        return Webcam::OverlayItemModel::deserializeFromFile(view.storagePath()).value();
    }

    Webcam::KorTranslator translator;
    Webcam::AudioZeruzezera microphones{
        {.hasActive = [] { return false; }, .isMicrophoneValid = [](const QString&) { return false; }}};
    Webcam::ServiceStatus service;
    Webcam::CameraPreviewer previewer{*records, microphones};
    Webcam::CameraControls controls{cameras, previewer, *effects};
    // Empty until the initialiser of overlays calls makeFeature, so it must be declared before
    // that and after all that makeFeature uses.
    std::optional<Webcam::OverlayFeature> feature;
    Webcam::OverlayZeruzezera& overlays = makeFeature().controller;
    Webcam::OverlayEditor& editor = feature->editor;
    Webcam::OverlayViewModel& view = *overlays.viewModel();

private:
    Webcam::OverlayFeature& makeFeature() {
        // Connected before the feature is built, so the effects already have the new camera when
        // slots that the feature connects to this signal run.
        QObject::connect(&cameras, &Webcam::CameraZeruzezera::cameraChanged, &previewer, [this] {
            effects->setCamera(cameras.activeCamera());
            store(&Webcam::VirtualCamParam::previewSwitch, true);
        });
        return feature.emplace(cameras, previewer, *effects, controls.presets());
    }
    void connectAsTheProgramDoes() {
        QObject::connect(&cameras, &Webcam::CameraZeruzezera::cameraChanged, &previewer, [this] {
            controls.setCamera(cameras.activeCamera());
            previewer.setCamera(cameras.activeCamera());
        });
    }
};
