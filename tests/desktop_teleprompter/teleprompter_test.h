/*
 * Runs the teleprompter feature without any window, so that tests can drive its view model and its
 * store directly. The constructor loads the English texts, switches reporting on and only then
 * creates the feature, while reported events are flattened into lines of text that tests compare.
 * A restart destroys the feature and creates it anew, so that it meets the files written in
 * between.
 */
#pragma once

#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/path_helper.h"
#include "desktop/teleprompter/teleprompter.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

/// The teleprompter without its windows, in a home of its own.
class TeleprompterTest : public testing::Test {
protected:
    TeleprompterTest() {
        EXPECT_TRUE(translator.loadLanguage("English"));
        settings.setEnableReportData(true);
        QObject::connect(&tracker, &Webcam::EventTracker::reported,
                         [this](const QString& event, QVariantMap properties) {
                             // Both are dropped before the line is built, so no expected line has
                             // to name a camera.
                             properties.remove("camera_serial_number");
                             properties.remove("camera_model");
                             QString line = event;
                             // The map is sorted by key, so properties come in alphabetical order,
                             // whatever the order of reporting.
                             for (const auto& [name, value] : properties.asKeyValueRange())
                                 line += " " + name + "=" + value.toString();
                             events.push_back(line.toStdString());
                         });
        feature.emplace();
    }

    static QString path(const QString& name) {
        return Webcam::PathHelper::GetAppLocalDataDir() + "/teleprompter/" + name;
    }

    static QString write(const QString& name, const QByteArray& content) {
        QDir().mkpath(path(""));
        QFile file(path(name));
        // This mode truncates, so a file that exists already is replaced.
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }

    static QByteArray read(const QString& name) {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Ends the feature and starts it again, on these files where any are given.
    void restart(const QMap<QString, QByteArray>& files = {}) {
        // The old feature goes first, so nothing it does on its way out can land on top of the new
        // files.
        feature.reset();
        for (const auto& [name, content] : files.asKeyValueRange())
            write(name, content);
        feature.emplace();
    }

    Webcam::TeleprompterManager& store() { return feature->store; }

    ScratchPc pc;
    Webcam::AppSettings settings;
    Webcam::KorTranslator translator;
    Webcam::EventTracker tracker;
    std::vector<std::string> events;  ///< Each as "name property=value".
    std::optional<Webcam::Teleprompter> feature;
};
