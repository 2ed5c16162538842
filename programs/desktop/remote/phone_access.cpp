/*
 * Asks the platform about the firewall on a separate thread and takes the answer on the object's
 * own thread, through its event loop. The members change only there, so they need no lock.
 */
#include "desktop/remote/phone_access.h"

#include "desktop/common/log.h"
#include "platform/system/thread_name.h"

namespace Webcam {

void PhoneAccess::check(const Ports& ports) {
    if (asksUser_) return;
    ports_ = ports;
    ask(platform::networkAccess);
}

void PhoneAccess::letIn() {
    take({});  // The code may be shown while the user types his password.
    asksUser_ = true;
    ask(platform::letIn);
}

void PhoneAccess::ask(Question* question) {
    // The ports are copied for the thread. Assigning the new jthread tells the old one to stop and
    // waits for it, so a question should heed its stop token.
    asking_ = std::jthread([this, question, ports = ports_](const std::stop_token& stop) {
        platform::nameThisThread("firewall");
        const platform::NetworkAccess answer = question(ports, stop);
        QMetaObject::invokeMethod(this, [this, stop, answer] {
            if (stop.stop_requested()) return;  // Another question has taken its place.
            asksUser_ = false;
            take(answer);
        });
    });
}

void PhoneAccess::take(const platform::NetworkAccess& answer) {
    if (answer == access_) return;
    access_ = answer;
    LOG_I() << "firewall: " << (answer.command.empty() ? "open" : answer.command);
    emit changed();
}

}  // namespace Webcam

#include "moc_phone_access.cpp"
