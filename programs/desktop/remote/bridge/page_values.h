#pragma once

#include <functional>
#include <vector>

#include "WebTransport.pb.h"
#include "desktop/remote/bridge/remote_subjects.h"

class QObject;

namespace Webcam {

/// All that the messages need to know of one ParamType. Those of the camera's settings are in the rows of the
/// settings themselves.
struct PageValue {
    using Change = ValueChangeNotification;

    ParamType type;
    /// In the description of a camera, if that has the value as a change has it.
    const char* field = nullptr;
    /// Puts the value into a message. A command of the page has none.
    std::function<void(Change&)> read = {};
    /// Calls `tell` in the turn of the event loop after each change, as long as there is the listener.
    std::function<void(const QObject& listener, const std::function<void()>& tell)> follow = {};
    /// Does what the page asks. Only the program changes a value without it.
    std::function<void(const Change&)> apply = {};
    bool ofCamera = false;  ///< It ends with the active camera.
};

[[nodiscard]] std::vector<PageValue> pageValues(const RemoteSubjects& subjects);
/// Without any function for a type that isn't there.
[[nodiscard]] PageValue pageValue(const RemoteSubjects& subjects, ParamType type);

}  // namespace Webcam
