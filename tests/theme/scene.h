#pragma once

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickStyle>
#include <QQuickView>
#include <QTest>

#include "gallery/stage.h"
#include "support/scratch_pc.h"

/// A window with a piece of QML in it, and what the engine complained about.
class Scene {
public:
    Scene() {
        messages_.clear();
        previous_ =
            qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& text) {
                if (type != QtDebugMsg && type != QtInfoMsg) messages_.push_back(text.toStdString());
            });
    }
    ~Scene() { qInstallMessageHandler(previous_); }

    /// The text sees the controls of "custom" and "def" under these names.
    QObject* load(const QByteArray& text) {
        QQmlComponent component(&engine());
        component.setData(
            "import \"qrc:/qml/qml/custom\" as Custom\nimport \"qrc:/qml/qml/def\" as Def\n" + text,
            QUrl("qrc:/scene.qml"));
        QObject* const root = component.create();
        if (!root) {
            messages_.push_back(component.errorString().toStdString());
            return nullptr;
        }
        view_.setContent({}, nullptr, root);
        view_.resize(800, 600);
        view_.show();
        if (!QTest::qWaitForWindowExposed(&view_)) messages_.push_back("the window does not show");
        return root;
    }

    QQuickView& view() { return view_; }
    QQmlEngine& engine() { return common().engine; }
    Stage& stage() { return common().stage; }
    const std::vector<std::string>& warnings() const { return messages_; }

private:
    // Objects that QML knows by name serve one engine only, so all scenes share it.
    struct Common {
        ScratchPc pc;
        Stage stage;
        QQmlEngine engine;
    };
    static Common& common() {
        static Common common;
        return common;
    }

    inline static std::vector<std::string> messages_;
    QtMessageHandler previous_;
    QQuickView view_{&common().engine, nullptr};
};
