/*
 * Runs the whole program with its remote control and a client page, and measures round trips,
 * pushed changes and the stall that a large preset list causes. main creates the application, then
 * the desk, whose page takes control before the benchmarks start; they share it through a global
 * pointer. The sockets on the main thread are served by its event loop, so waiting there means
 * running a loop. A bare echo server and fixed times serve as yardsticks.
 */
#include <QRandomGenerator>
#include <QThread>
#include <QWebSocketServer>
#include <future>

#include "application.h"
#include "desktop/camera/presets/camera_presets.h"
#include "foundation/log.h"
#include "measuring.h"
#include "support/remote_page.h"

/// The remote control of the whole program, with a page on loop-back.
namespace {

using Clock = std::chrono::steady_clock;

void giveTenLargeThumbnails(RunningProgram& app) {
    std::vector<Webcam::PresetSceneInfo> presets;
    for (int id = 0; id < 10; ++id) {
        const std::string name = std::to_string(id) + ".png";
        QImage picture(580, 580, QImage::Format_RGB32);  // Noise of this size takes nearly a mebibyte.
        // Seeded with the id, so each run gets the same ten pictures. A pixel is one 32-bit word,
        // hence the division by 4.
        QRandomGenerator(id).fillRange(reinterpret_cast<quint32*>(picture.bits()), picture.sizeInBytes() / 4);
        const QString file = (app.pc().folder() / name).c_str();
        picture.save(file);
        presets.push_back(
            {.id = id, .name = QString::number(id), .thumbnail = file, .visible = true, .valid = true});
    }
    app.camera().presets().save(presets);
    app->controls.setCamera(app->cameras.activeCamera());
}

struct Desk {
    Desk() {
        app->previewer.closePreviewByUser();  // Painting its frames isn't what is measured.
        giveTenLargeThumbnails(app);
        page.takeControl();
        page.settle();
    }

    // The page is built from the program's address, so the program has to be declared first.
    RunningProgram app{withRemoteControl()};
    RemotePage page{pageAddress(app)};
};

Desk* desk = nullptr;

/// Runs the event loop until the socket's next message.
void awaitMessage(const QWebSocket& socket) {
    // The socket is read while an event loop runs, so an answer can't slip in between a caller's
    // send and exec(). There is no timeout: the other side has to send something.
    QEventLoop loop;
    QObject::connect(&socket, &QWebSocket::binaryMessageReceived, &loop, &QEventLoop::quit);
    loop.exec();
}

void roundTrips(benchmark::State& state, const QUrl& server) {
    QWebSocket socket;
    socket.open(server);
    // Waits for the server's greeting, which shows that the connection stands. It also keeps the
    // greeting from being taken for the first answer.
    awaitMessage(socket);
    for (auto _ : state) {
        socket.sendBinaryMessage(RemotePage::heartbeat());
        awaitMessage(socket);
    }
}

void heartbeat(benchmark::State& state) {
    roundTrips(state, desk->page.socket.requestUrl());
}

/// Like ours it has a thread of its own, and greets each client.
void bareEcho(benchmark::State& state) {
    std::promise<quint16> port;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        QWebSocketServer server("echo", QWebSocketServer::NonSecureMode);
        QObject::connect(&server, &QWebSocketServer::newConnection, [&] {
            QWebSocket* const client = server.nextPendingConnection();
            QObject::connect(client, &QWebSocket::binaryMessageReceived, client,
                             &QWebSocket::sendBinaryMessage);
            client->sendBinaryMessage("hello");
        });
        // No port is given, so the system picks a free one. It is known only after listen(), and
        // the promise hands it to the waiting main thread.
        server.listen(QHostAddress::LocalHost);
        port.set_value(server.serverPort());
        QEventLoop().exec();
    }));
    thread->start();
    roundTrips(state, QUrl(QString("ws://127.0.0.1:%1").arg(port.get_future().get())));
    // quit() ends the thread's event loop and wait() lets it finish, as a QThread must not be
    // deleted while it runs.
    thread->quit();
    thread->wait();
    state.SetLabel("2");
}

/// From the setter's call, which writes to the camera, until the page has the value.
void pushedChange(benchmark::State& state) {
    // The camera's own reports bring other pushes in between.
    const auto isBrightness = [](const Response& response) {
        return response.valuechangenotify().paramtype() == PARAM_BRIGHTNESS;
    };
    for (int level = 0; auto _ : state) {
        // Forgets earlier pushes, or an old brightness notice would end the wait at once.
        desk->page.received.clear();
        // Goes 0.01, 0.02 up to 0.99, then 0 at level 100, so each value differs from the one
        // before and is a real change.
        desk->app->controls.picture().setBrightness(++level % 100 / 100.0);
        while (std::ranges::none_of(desk->page.received, isBrightness))
            awaitMessage(desk->page.socket);
    }
}

/// The longest that the GUI thread is kept from a timer while a page, in a thread of its own, takes control
/// and gets the list.
void listWithThumbnails(benchmark::State& state) {
    // Address and token are read here, before the phone's thread starts, so that it needn't touch
    // the page, which belongs to this thread.
    const QUrl server = desk->page.socket.requestUrl();
    const std::string request = RemotePage::controlRequest(desk->page.token()).SerializeAsString();
    for (auto _ : state) {
        const std::unique_ptr<QThread> phone(QThread::create([&] {
            QWebSocket socket;
            QEventLoop loop;
            QObject::connect(&socket, &QWebSocket::connected,
                             [&] { socket.sendBinaryMessage(QByteArray::fromStdString(request)); });
            QObject::connect(&socket, &QWebSocket::binaryMessageReceived, [&](const QByteArray& message) {
                // Smaller messages are passed over. Ten pictures of 580 * 580 * 3 bytes of noise
                // come to about 10.1 million, so the list is above this mark.
                if (message.size() > 9'000'000) loop.quit();
            });
            socket.open(server);
            loop.exec();
        }));
        Clock::duration longest{};
        QTimer beat;
        // A beat is due each millisecond, and the longest gap between two is the stall: if the
        // thread is busy for 20 ms, one gap grows to about that.
        beat.callOnTimeout([&, last = Clock::now()]() mutable {
            longest = std::max(longest, Clock::now() - last);
            last = Clock::now();
        });
        beat.setTimerType(Qt::PreciseTimer);
        beat.start(1);
        QEventLoop loop;
        // Connected before the start, so that a quick finish isn't missed.
        QObject::connect(phone.get(), &QThread::finished, &loop, &QEventLoop::quit);
        phone->start();
        loop.exec();
        phone->wait();
        state.SetIterationTime(std::chrono::duration<double>(longest).count());
    }
}

// Runs before the benchmark, outside its time. Other clients have connected since the desk was set
// up, and the page needs control for its pushes.
void takeControlAgain(const benchmark::State&) {
    desk->page.takeControl();
    desk->page.settle();
}

BENCHMARK(heartbeat)->Name("remote round trip: ours")->UseRealTime()->Iterations(2000);
BENCHMARK(bareEcho)->Name("remote round trip: bare WebSocket echo")->UseRealTime()->Iterations(2000);
BENCHMARK(pushedChange)
    ->Name("change pushed to the page: ours")
    ->Setup(takeControlAgain)
    ->UseRealTime()
    ->Iterations(200);
BENCHMARK_CAPTURE(limit, , 0.016)->Name("change pushed to the page: 16 ms")->UseManualTime()->Iterations(10);
BENCHMARK(listWithThumbnails)->Name("stall by ten large thumbnails: ours")->UseManualTime()->Iterations(3);
BENCHMARK_CAPTURE(limit, , 1.0 / 60)
    ->Name("stall by ten large thumbnails: a frame")
    ->UseManualTime()
    ->Iterations(10);

}  // namespace

int main(int argc, char* argv[]) {
    benchmark::Initialize(&argc, argv);
    needApplication();
    Desk running;
    desk = &running;
    benchmark::RunSpecifiedBenchmarks();
}
