#pragma once

#include <QCoreApplication>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "foundation/log.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"

/// One simulated camera, initialised as in the desktop program, with all that it needs around it.
struct CameraDesk {
    /// `product` as camsim knows it.
    explicit CameraDesk(const std::string& product) : camsim({"--camera", product}) {
        qelog::SetLowestLevel(qelog::Level::Error);
        std::vector<uvc::UVCCameraInfo> found;
        bool hasVirtual = false;
        uvc::GetCameraList(found, hasVirtual);
        camera = std::make_unique<Webcam::CameraKorva>(found.at(0));
        camera->Init();
    }

    ScratchPc pc;
    int argc = 1;
    char name[6] = "bench";
    char* argv[2] = {name, nullptr};
    QCoreApplication application{argc, argv};
    Webcam::AppSettings settings;
    Webcam::EventTracker events;
    Camsim camsim;
    std::unique_ptr<Webcam::CameraKorva> camera;
};
