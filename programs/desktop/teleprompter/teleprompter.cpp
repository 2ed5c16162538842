/*
 * Keeps the usage reporter informed of the script count and settings, and flushes view model and
 * store in turn.
 */
#include "desktop/teleprompter/teleprompter.h"

#include "desktop/teleprompter/teleprompter_usage_reporter.h"

namespace Webcam {

Teleprompter::Teleprompter() {
    const auto provideState = [this] {
        TeleprompterUsageReporter::provideState(viewModel.rowCount(), store.settings());
    };
    provideState();
    QObject::connect(&viewModel, &TeleprompterViewModel::countChanged, &store, provideState);
    QObject::connect(&store, &TeleprompterManager::settingsChanged, &store, provideState);
}

bool Teleprompter::flush() {
    // Comes first, so that what its listeners still put into the store is written too.
    emit viewModel.aboutToFlush();
    return store.flush();
}

}  // namespace Webcam
