// What the controlling page may ask of the whole program.
#include "support/remote_page.h"

#include "fuzz/support/fuzzer.h"
#include "fuzz/support/qt_application.h"

namespace {

// The order of the members counts: the application has to exist before the program, and the page
// needs the running program's address.
struct Desk {
    QtApplication<Webcam::WebcamApplication> application;
    RunningProgram program{withRemoteControl()};
    RemotePage page{pageAddress(program)};
};

}  // namespace

std::vector<std::string> samples() {
    std::vector<std::string> requests;
    // The numbers of an enum may have gaps, which the check for validity skips.
    for (int type = ParamType_MIN; type <= ParamType_MAX; ++type)
        if (ParamType_IsValid(type))
            requests.push_back(
                RemotePage::changeRequest(static_cast<ParamType>(type), "1").SerializePartialAsString());
    Request preset;
    preset.set_haspresetupdaterequest(true);
    preset.mutable_presetupdaterequest()->set_type(PresetUpdateRequest::ADD);
    preset.mutable_presetupdaterequest()->set_name("Desk");
    requests.push_back(preset.SerializePartialAsString());
    return requests;
}

void tryInput(std::string_view input) {
    static Desk* const desk = [] {
        // Qt chooses its platform when the application object is made, so this has to come first.
        qputenv("QT_QPA_PLATFORM", "offscreen");
        auto* const made = new Desk;  // Its threads end with the process.
        made->page.takeControl();
        return made;
    }();
    Request request;
    // Parsing only sorts out inputs. What is sent are the bytes as they came, not the request
    // written anew.
    if (!request.ParsePartialFromArray(input.data(), static_cast<int>(input.size()))) return;
    if (request.hascontrolrequest()) return;  // It could lose control.
    desk->page.socket.sendBinaryMessage(QByteArray(input.data(), static_cast<qsizetype>(input.size())));
    desk->page.settle();
    // The page lives on, so the answers would pile up from input to input.
    desk->page.received.clear();
}
