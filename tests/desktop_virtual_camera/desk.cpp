/*
 * Stands in for the virtual camera's service, so that tests can see which commands the effects
 * send. Commands reach note() on the pipe's thread, which writes them down as lines and works out
 * the picture effects that they leave. The test's thread fetches both through sent() and
 * applied(), which first wait for what is under way; a mutex guards what the two threads share.
 */
#include "desk.h"

#include <google/protobuf/text_format.h>

#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

// The pipe exists before the thread that runs it. At the end stop() has to make run() return,
// since the thread is joined before the pipe is destroyed.
ServedPipe::ServedPipe(const char* name, std::function<std::string(const std::string&)> answer)
    : pipe_(platform::PipeAnswerer::create(name, 2)), thread_([this, answer] {
          pipe_->run([&](std::span<const std::byte> request) {
              const std::string reply =
                  answer({reinterpret_cast<const char*>(request.data()), request.size()});
              const auto bytes = std::as_bytes(std::span(reply));
              return std::vector(bytes.begin(), bytes.end());
          });
      }) {}

std::string statusReply(const std::string& fields) {
    CameraMessageResponse reply;
    // The parser refuses a text that lacks a required field or gives a single one twice, so the
    // added fields mustn't repeat those set here.
    EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(
        "type: QUERY_REPLY status { device_name: 'cam' opened: false type: USE_NORMAL blur_radius: 0 "
        "blur_mode: 0 enable_spot: false path: '' resolution: 0 error_code: 0 " +
            fields + " }",
        &reply));
    return reply.SerializeAsString();
}

Desk::Desk()
    : service_(korva::vcam::kControlPipe, [this](const std::string& request) { return note(request); }) {
    cameras.onRefreshingCameras();
    EXPECT_TRUE(eventually([this] { return cameras.cameraSize() == 3; }));
    // The camera list has records of its own. They must be in the file before restart() reads it.
    recordsOfList.awaitFile();
    restart();
    store(&Webcam::VirtualCamParam::use_virtual, true);
    effects->setPreview({.isVirtual = true});
    sent();
}

void Desk::restart() {
    // The effects go first, because they work on the records that the next line replaces.
    effects.reset();
    effects.emplace(records.emplace(), Webcam::SetupProgram("none"));
    bind(0);
}

void Desk::bind(int camera) {
    effects->setCamera(cameras.GetCameraByIndex(camera));
    // record() is that of the camera bound in the line before, so the order matters.
    effects->setPreview({.isVirtual = record().use_virtual});
}

std::string Desk::note(const std::string& request) {
    CameraMessageRequest message;
    EXPECT_TRUE(message.ParseFromString(request)) << "a required field is missing";
    const CameraControl& control = message.control_type();
    std::string line = ControlType_Name(control.type());
    if (control.param_type() != None) line += " " + ControlParamType_Name(control.param_type());
    // Taking the file name also shortens an effect's name: "style_makeup/qise" with 61 is noted as
    // "qise 61".
    for (const std::string& value : {control.param(), control.reserved()})
        if (!value.empty()) line += " " + std::filesystem::path(value).filename().string();
    if (control.has_overlay_item()) {
        line += " " + std::to_string(control.overlay_item().id()) +
                (control.overlay_item().visible() ? "" : " hidden");
    } else if (control.type() == USE_OVERLAY) {
        line += control.open_vb() ? " on" : " off";
    }
    const std::lock_guard lock(mutex_);
    commands_.push_back(line);
    applyCommand(control, applied_);
    CameraMessageResponse reply;
    reply.set_type(CONTROL_REPLY);
    reply.set_error_code(CODE_SUCCESS);
    return reply.SerializeAsString();
}

std::vector<std::string> Desk::sent() {
    // Commands arrive in their order, so all are there when one more has come.
    const auto last = std::make_shared<CameraControl>();
    last->set_type(START_SERVICE);
    effects->client().PushCameraControl(last);
    EXPECT_TRUE(eventually([this] {
        const std::lock_guard lock(mutex_);
        // The marker is taken out again, so tests don't see it.
        return std::erase(commands_, "START_SERVICE") > 0;
    }));
    const std::lock_guard lock(mutex_);
    return std::exchange(commands_, {});
}

korva::vcam::PictureEffects Desk::applied() {
    // Waits for the commands under way, and also discards those noted so far.
    sent();
    const std::lock_guard lock(mutex_);
    return applied_;
}

Webcam::VirtualCamParam Desk::stored(int camera) {
    effects->flush();
    const auto entries = korva::vcam::ReadVirtualCamParams(korva::vcam::VirtualCamParamsFile()).value();
    const std::string serial = cameras.GetCameraByIndex(camera)->serialNum().toStdString();
    // Throws if the file has no entry for the camera, as the search then ends one past the last.
    return entries.at(std::ranges::find(entries, serial, &Webcam::VirtualCamParam::sn) - entries.begin());
}
