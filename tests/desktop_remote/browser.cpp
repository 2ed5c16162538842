/*
 * Drives a headless Chromium through its DevTools protocol. The constructor starts the process,
 * picks the WebSocket address out of its error output, opens a tab, makes it pass for a phone and
 * loads the page. From then on each action is a numbered command: call() sends it and waits until
 * the socket's handler has put the reply with that number into answers_.
 */
#include "browser.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "support/running_program.h"

Browser::Browser(const std::filesystem::path& folder, const QString& address, const Look& look) {
    // The resolver's rule keeps the browser's own traffic off the network.
    process_.start(
        "chromium",
        {"--headless", "--no-sandbox", "--disable-gpu", "--disable-dev-shm-usage", "--no-proxy-server",
         "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1", "--remote-debugging-port=0",
         QString("--user-data-dir=") + folder.c_str(), "about:blank"});
    QString said;
    // Port 0 lets Chromium choose a free port, so the address has to be read from its output. The
    // final \s keeps an address that has arrived only in part from matching.
    const QRegularExpression listening("listening on (ws://\\S+)\\s");
    // The 20 ms wait doubles as the pause between reads. The loop also ends if the process fails
    // to start or exits, and the check for a connection below then throws.
    while (!said.contains(listening) && process_.waitForStarted() && !process_.waitForFinished(20)) {
        said += process_.readAllStandardError();
        QCoreApplication::processEvents();
    }
    QObject::connect(&socket_, &QWebSocket::textMessageReceived, [this](const QString& text) {
        const QJsonObject message = QJsonDocument::fromJson(text.toUtf8()).object();
        EXPECT_TRUE(message["method"] != "Runtime.exceptionThrown" && !message.contains("error"))
            << text.toStdString();
        // Events have no id. An error reply has no result, so it stores an empty object and call()
        // still returns.
        if (message.contains("id")) answers_[message["id"].toInt()] = message["result"].toObject();
    });
    socket_.open(QUrl(listening.match(said).captured(1)));
    if (!eventually([this] { return socket_.state() == QAbstractSocket::ConnectedState; }))
        throw std::runtime_error("chromium didn't start: " + said.toStdString());

    // While session_ is empty, commands go to the browser itself; once it is set, call() adds it
    // and they go to the tab.
    const QJsonValue tab = call("Target.createTarget", {{"url", "about:blank"}}).value("targetId");
    session_ =
        call("Target.attachToTarget", {{"targetId", tab}, {"flatten", true}}).value("sessionId").toString();
    call("Runtime.enable", {});
    call("Emulation.setDeviceMetricsOverride",
         {{"width", look.width}, {"height", look.height}, {"deviceScaleFactor", 2}, {"mobile", true}});
    call("Emulation.setEmulatedMedia",
         {{"features", QJsonArray{QJsonObject{{"name", "prefers-color-scheme"},
                                              {"value", look.dark ? "dark" : "light"}}}}});
    call("Emulation.setTouchEmulationEnabled", {{"enabled", true}});
    call("Page.navigate", {{"url", address}});
}

Browser::~Browser() {
    // Drops the signal handlers, not the connection: answers_ is destroyed before socket_, so a
    // late message must not reach the handler.
    socket_.disconnect();
    process_.terminate();
    process_.waitForFinished();
}

QJsonObject Browser::call(const QString& method, const QJsonObject& parameters) {
    const int id = ++calls_;
    QJsonObject message{{"id", id}, {"method", method}, {"params", parameters}};
    if (!session_.isEmpty()) message["sessionId"] = session_;
    socket_.sendTextMessage(QJsonDocument(message).toJson());
    EXPECT_TRUE(eventually([&] { return answers_.contains(id); })) << method.toStdString();
    return answers_[id];
}

QJsonValue Browser::evaluate(const QString& script) {
    return call("Runtime.evaluate", {{"expression", script}, {"returnByValue", true}})
        .value("result")["value"];
}

bool Browser::eventuallyTrue(const QString& script) {
    return eventually([&] { return evaluate(script).toBool(); });
}

void Browser::press(const QString& selector, double across) {
    // The braces keep the constants local, so the script can run again in the same page. Touches
    // count from the viewport's corner, hence the scrolling. A box at x 20, 200 wide, pressed at
    // 0.25 gives x 70. The selector stands between single quotes and can't contain any itself.
    const QJsonValue point = evaluate(QString(R"({
        const element = document.querySelector('%1');
        element.scrollIntoView({block: "nearest"});
        const box = element.getBoundingClientRect();
        ({x: box.x + box.width * %2, y: box.y + box.height / 2})
    })")
                                          .arg(selector)
                                          .arg(across));
    call("Input.dispatchTouchEvent", {{"type", "touchStart"}, {"touchPoints", QJsonArray{point}}});
}

void Browser::release() {
    call("Input.dispatchTouchEvent", {{"type", "touchEnd"}, {"touchPoints", QJsonArray()}});
}

void Browser::tap(const QString& selector, double across) {
    press(selector, across);
    release();
}

void Browser::screenshot(const QString& name) {
    const QString folder = qEnvironmentVariable("SCREENSHOTS");
    if (folder.isEmpty()) return;
    const QByteArray png =
        QByteArray::fromBase64(call("Page.captureScreenshot", {}).value("data").toString().toLatin1());
    EXPECT_TRUE(QImage::fromData(png).save(folder + '/' + name + ".png"));
}
