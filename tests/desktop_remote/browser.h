#pragma once

#include <QJsonValue>
#include <QProcess>
#include <QWebSocket>
#include <filesystem>

/// Chromium without a window, the size of a phone, used with a finger. An error of the page's scripts fails
/// the test.
class Browser {
public:
    /// How the phone is held, and its colours.
    struct Look {
        int width = 390;
        int height = 844;
        bool dark = false;
    };

    /// Its profile goes into the folder.
    Browser(const std::filesystem::path& folder, const QString& address, const Look& look);
    Browser(const std::filesystem::path& folder, const QString& address) : Browser(folder, address, Look()) {}
    ~Browser();

    QJsonValue evaluate(const QString& script);
    /// Whether the script gives true within the limit.
    [[nodiscard]] bool eventuallyTrue(const QString& script);

    /// Puts the finger on an element; `across` is the place from its left edge, 0, to its right one, 1.
    void press(const QString& selector, double across = 0.5);
    void release();
    void tap(const QString& selector, double across = 0.5);

    /// Writes NAME.png into the folder that the variable SCREENSHOTS names; without it, nothing.
    void screenshot(const QString& name);

private:
    QJsonObject call(const QString& method, const QJsonObject& parameters);

    QProcess process_;
    QWebSocket socket_;
    QString session_;
    int calls_ = 0;
    std::map<int, QJsonObject> answers_;
};
