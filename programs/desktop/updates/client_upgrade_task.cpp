/*
 * Asks the update service for the offered version, compares it with the running one and leads the
 * views through the states by signals. A check starts on request or from a timer that is planned
 * anew for each nine o'clock. A newer version is first stored with its details, then announced as
 * forced or important, and only after a short delay does the state become FoundNew. From then on a
 * request opens the download in the browser instead of checking again.
 */
#include "desktop/updates/client_upgrade_task.h"

#include <QUrl>
#include <algorithm>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/common/net_work_manager.h"
#include "desktop/updates/postponement.h"
#include "platform/system/clock.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// From the answer until the red dots show.
constexpr auto kFoundDelay = 3s;

// Rounds up to whole milliseconds, because a timer that fires just before nine would be planned
// for the same nine again.
std::chrono::milliseconds onMachine(std::chrono::milliseconds time) {
    return std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(time));
}

// "V1.2.3_build45" becomes 1, 2, 3, 45. A part that isn't a number counts as 0.
std::vector<int> numbersOf(QString version) {
    std::vector<int> numbers;
    for (const QString& part : version.remove("v", Qt::CaseInsensitive).replace("_build", ".").split('.'))
        numbers.push_back(part.toInt());
    return numbers;
}

QString shownVersion(QString version) {
    version.remove(' ');
    return version.startsWith('v', Qt::CaseInsensitive) ? version : "v" + version;
}

/// The address comes from a server, and the desktop would also open files and start programs.
bool openInBrowser(const QUrl& address) {
    // The check has to stand first: && keeps a refused address from reaching the desktop.
    return NetWorkManager::mayDownload(address) && platform::desktop::open(address.toEncoded().toStdString());
}

}  // namespace

bool IsNewerVersion(const QString& offered, const QString& current) {
    // Vectors compare number by number, so 1.10 lies above 1.9, which a comparison of texts would
    // get wrong. If one list begins with the whole of the other, the longer is higher: 1.2.0 lies
    // above 1.2.
    return numbersOf(offered) > numbersOf(current);
}

// At 8:30 this gives 30 minutes. At nine sharp it already means tomorrow, so the check that runs
// at nine doesn't plan itself again at once.
std::chrono::milliseconds untilDailyCheck(const QDateTime& now) {
    const QDateTime today(now.date(), QTime(9, 0));
    return std::chrono::milliseconds(now.msecsTo(now < today ? today : today.addDays(1)));
}

ClientUpgradeTask::ClientUpgradeTask(UpdateService& service) : service_(service) {
    daily_.setSingleShot(true);
    daily_.setTimerType(Qt::PreciseTimer);  // Another kind may fire early, and then again at nine.
    daily_.callOnTimeout(this, [this] {
        check();
        planDailyCheck();
    });
}

QString ClientUpgradeTask::curVersion() {
    return AppSettings::getVersion();
}

// While a check runs, or after one that found nothing newer, this only plans the daily check
// again. A failed check leaves None, so the next call tries once more.
void ClientUpgradeTask::checkNewVersion() {
    planDailyCheck();
    if (state_ == None) {
        check();
    } else if (state_ == FoundNew) {
        downloadClient();
    }
    LOG_I() << "STATE: " << state_;
}

void ClientUpgradeTask::downloadClient() const {
    LOG_I() << "ready to open: " << QUrl(downloadUrl_).toString(QUrl::RemoveQuery);
    LOG_I() << "open url " << (openInBrowser(QUrl(downloadUrl_)) ? "successful" : "failed!");
}

void ClientUpgradeTask::planDailyCheck() {
    // Starting a running timer restarts it, so there is at most one planned check however often
    // this is called.
    daily_.start(onMachine(untilDailyCheck(QDateTime::currentDateTime())));
}

void ClientUpgradeTask::check() {
    setState(Checking);
    service_.GetClientVerInfo(*this, [this](const VersionInfo& result) { CheckNewCallBack(result); });
}

// The state stays Checking until the delay is over. The offer is taken in before any announcement,
// so that slots find its version, address and notes in place.
void ClientUpgradeTask::CheckNewCallBack(const VersionInfo& result) {
    if (!result.success) return setState(None);
    if (!IsNewerVersion(result.version, curVersion())) return setState(NoNew);
    takeOffer(result);
    // Silent only if the update was not forced before and isn't now; the end of a forced update is
    // announced too.
    if (std::exchange(forced_, result.forced) || forced_) emit forceUpdateChanged();
    if (!forced_ && important_) announceImportant();
    QTimer::singleShot(onMachine(kFoundDelay), this, [this] { setState(FoundNew); });
}

// All fields are set before the first signal, so no slot sees a mix of two offers.
void ClientUpgradeTask::takeOffer(const VersionInfo& offer) {
    updateVersion_ = shownVersion(offer.version);
    downloadUrl_ = offer.download_url;
    updateNotes_ = offer.note.split('\n', Qt::SkipEmptyParts);
    important_ = offer.important;
    emit updateVersionChanged();
    emit downloadUrlChanged();
    emit updateNotesChanged();
}

// A postponed update emits only the second signal. postponed_ is set before either, as slots may
// read it.
void ClientUpgradeTask::announceImportant() {
    postponed_ = isPostponed(AppSettings::instance()->getAppIgnoreUpdateTime());
    if (!postponed_) {
        LOG_I() << "It is an important app update!";
        emit importantUpdateChanged();
    }
    emit ignoreImportantUpdateChanged();
}

void ClientUpgradeTask::setState(State state) {
    if (std::exchange(state_, state) == state) return;
    LOG_I() << "change state: " << state;
    emit stateChanged();
}

}  // namespace Webcam

#include "moc_client_upgrade_task.cpp"
