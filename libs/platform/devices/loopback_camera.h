#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <stop_token>
#include <string>

namespace platform {

/// Where video applications load no source filters, they see a virtual camera only as a device of the system,
/// into which a program writes pictures. They list it while this object lives.
class LoopbackCamera {
public:
    /// On a simulated PC the fact "loopbackCamera" tells of a driver that is "missing", "refused" or "taken".
    enum class State {
        NotNeeded,  ///< This PC's applications load source filters.
        Missing,    ///< The driver isn't loaded, which only an administrator can do.
        Refused,  ///< The driver is there, but with Secure Boot this PC loads it only once its key is known.
        Taken,    ///< The driver is loaded, but for another program's virtual camera.
        Present,
    };
    [[nodiscard]] static State state(const std::string& name);

    /// The other users, by the names that the system shows, of whom one has the driver's devices open. All
    /// readers get the same pictures, so one user's call has to end before another's begins. Empty when there
    /// is none. It looks at all files that the user's programs have open. On a simulated PC it is the fact
    /// "loopbackUser".
    [[nodiscard]] static std::string otherUser();

    /// The only one that applications are offered.
    struct Mode {
        int width = 0;
        int height = 0;
        int rate = 0;
    };
    /// Null when the device is missing, forbidden or another's; errno then tells why. It is EBUSY while there
    /// is an otherUser().
    [[nodiscard]] static std::unique_ptr<LoopbackCamera> open(const std::string& name, const Mode& mode);
    virtual ~LoopbackCamera() = default;

    /// A whole picture in YUY2, from any thread. The last one is the first that a new reader gets.
    [[nodiscard]] virtual bool write(std::span<const std::byte> picture) = 0;
    /// Whether another program has written a picture since this one did.
    [[nodiscard]] virtual bool hasOtherWriter() = 0;

    /// Until no picture of theirs has come for two seconds. True when there was one: it is still the last.
    [[nodiscard]] virtual bool waitWhileOthersWrite(const std::stop_token& stop) = 0;

    /// One thread makes these three calls. The first is false when it was stopped. Who writes counts as a
    /// reader too.
    [[nodiscard]] virtual bool waitForReader(const std::stop_token& stop) = 0;
    /// Or until there is an otherUser().
    virtual void waitUntilUnread(const std::stop_token& stop) = 0;
    /// Whether one of the user's own programs has it open.
    [[nodiscard]] virtual bool isReadByUser() = 0;
};

}  // namespace platform
