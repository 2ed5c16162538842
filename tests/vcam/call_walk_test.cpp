#include <array>
#include <deque>
#include <functional>
#include <optional>
#include <unordered_map>

#include <gtest/gtest.h>

#include "vcam/call.h"
#include "vcam/virtual_camera_message.pb.h"

/// Two cameras, a user, his window and a call, in every state that any order of events can reach. Whatever
/// has happened, all promises have to hold.
namespace {

using namespace korva::vcam;

constexpr std::array kCameras{0, 1};
const std::array kIds{CameraId{"port A", "A"}, CameraId{"port B", "B"}};

enum Choice { kNothingYet, kBare, kBlur };

Background backgroundFor(Choice choice) {
    return {.kind = choice == kBlur ? USE_BACKGROUND_BLUR : USE_NORMAL};
}

int indexOf(const std::optional<CameraId>& camera) {
    return !camera || camera->sn.empty() ? 2 : *camera == kIds[1];
}

/// As many values as there are, in one number.
class Key {
public:
    Key& add(auto value, std::uint64_t count) {
        value_ = value_ * count + static_cast<std::uint64_t>(value);
        return *this;
    }
    operator std::uint64_t() const { return value_; }

private:
    std::uint64_t value_ = 0;
};

/// The parameter file.
struct Stored {
    std::array<Choice, 2> own{};      ///< What the user has chosen there.
    std::array<int, 2> chosen{1, 0};  ///< When he has chosen that camera.

    void use(int camera) {
        const int other = 1 - camera;
        chosen[other] = chosen[other] > 0;
        chosen[camera] = chosen[other] + 1;
    }
    [[nodiscard]] Key key() const {
        return Key().add(own[0], 3).add(own[1], 3).add(chosen[0], 3).add(chosen[1], 3);
    }
    [[nodiscard]] std::vector<VirtualCamParam> entries() const {
        std::vector<VirtualCamParam> all;
        for (const int one : kCameras) {
            all.push_back({.name = kIds[one].name,
                           .sn = kIds[one].sn,
                           .enable_bokeh = own[one] == kBlur,
                           .camera_chosen = chosen[one],
                           .background_chosen = own[one] != kNothingYet});
        }
        return all;
    }
    /// Behind the user by that camera.
    [[nodiscard]] const Background& background(int camera) const {
        static std::unordered_map<std::uint64_t, Background> known;
        const auto [found, isNew] = known.try_emplace(key().add(camera, 2));
        if (isNew) found->second = backgroundOf(entries()[camera], entries());
        return found->second;
    }
    /// Of those that are there.
    [[nodiscard]] int next(const std::array<bool, 2>& there, const CameraId& due, int shown) const {
        if (there[0] != there[1]) return there[1];
        static std::unordered_map<std::uint64_t, int> known;
        const auto [found, isNew] = known.try_emplace(key().add(indexOf(due), 3).add(shown + 1, 3));
        if (isNew) {
            const auto kept =
                due == CameraId() ? std::vector<CameraId>() : std::vector{due, kIds[std::max(shown, 0)]};
            found->second = turnOf(kIds[1], entries(), kept) < turnOf(kIds[0], entries(), kept);
        }
        return found->second;
    }
};

enum class Picture { None, Black, Hidden, Bare };

struct World {
    std::array<bool, 2> there{true, true};
    std::array<bool, 2> dark{};  ///< In privacy mode, or with the cap on.
    std::array<bool, 2> busy{};  ///< No picture comes.
    Stored stored;
    bool window = true;   ///< It shows the virtual camera.
    bool others = false;  ///< So does a video application.
    Call call;
    int used = -1;  ///< The camera that the service has opened last.

    [[nodiscard]] std::uint64_t key() const {
        Key key = stored.key();
        for (const int one : kCameras)
            key.add(there[one], 2).add(dark[one], 2).add(busy[one], 2);
        key.add(window, 2).add(others, 2).add(used + 1, 3).add(call.state, 4).add(call.blur > 0, 2);
        return key.add(indexOf(call.camera), 3).add(indexOf(call.awaited), 3).add(indexOf(call.seen), 3);
    }

    /// The camera that is shown, or -1.
    [[nodiscard]] int shown() const {
        const bool isBlack = call.awaited && !there[indexOf(call.awaited)];
        return used >= 0 && there[used] && !isBlack ? used : -1;
    }
    [[nodiscard]] bool hidesRoom() const { return hidden(stored.background(used), call.blur).hidesRoom(); }
    [[nodiscard]] Picture picture() const {
        if (shown() < 0 || busy[used]) return Picture::None;
        return dark[used] ? Picture::Black : hidesRoom() ? Picture::Hidden : Picture::Bare;
    }
    [[nodiscard]] bool isSeen() const { return picture() == Picture::Hidden || picture() == Picture::Bare; }

    /// After a call the window's user keeps, as his own choice, what still hides him there.
    [[nodiscard]] bool keepsBlur() const {
        return window && !others && call.state == Call::State::Running && shown() >= 0 && hidesRoom() &&
               !stored.background(used).hidesRoom();
    }
    void keepBlur() {
        stored.own[used] = kBlur;
        call.choose(backgroundFor(kBlur));
    }

    /// What the service does after each event, until nothing follows any more.
    void settle() {
        if (!window && !others) {  // It has ended. A file keeps a call that may go on.
            if (call.state == Call::State::Over) call = {};
            call.seen.reset();
            used = -1;
            return;
        }
        for (std::uint64_t before = 0; before != key();) {
            before = key();
            std::vector<CameraId> present;
            for (const int one : kCameras)
                if (there[one]) present.push_back(kIds[one]);
            if (call.follow(present) && !present.empty()) used = stored.next(there, call.due(), used);
            if (shown() < 0) return;
            if (others) call.begin(kIds[used], hidden(stored.background(used), call.blur), 0, true);
            if (picture() != Picture::None) call.see(kIds[used], isSeen(), others);
        }
    }
};

/// What he knows of the call from what has happened.
struct User {
    bool agrees = true;           ///< That others see his room.
    int own = -1;                 ///< The camera with which the call began, or that he has chosen since.
    std::array<bool, 2> faces{};  ///< The cameras by which he knows himself seen.
    bool hid = false;             ///< He has covered one of these, and chosen no other since.
    int covered = -1;             ///< Others saw him by this one when he covered it.

    [[nodiscard]] std::uint64_t key() const {
        return Key()
            .add(agrees, 2)
            .add(own + 1, 3)
            .add(faces[0], 2)
            .add(faces[1], 2)
            .add(hid, 2)
            .add(covered + 1, 3);
    }
};

enum class Event { Other, ChoosesCamera, ChoosesBackground, CallBegins, HalfAMinute };

User after(Event event, User user, const World& before, const World& now) {
    const int shown = now.shown();
    const auto showsHimselfBy = [&](int camera, bool agrees) {
        user = {.agrees = agrees, .own = camera};
        if (camera >= 0) user.faces[camera] = true;
    };
    const auto hidesBy = [&](int camera) { return now.stored.background(camera).hidesRoom(); };
    if (event == Event::CallBegins && before.call.state != Call::State::Running) {
        const bool isMarked = before.window && before.shown() >= 0;
        showsHimselfBy(shown, isMarked ? !before.hidesRoom() : shown < 0 || !hidesBy(shown));
    }
    if (event == Event::ChoosesBackground) user.agrees = now.stored.own[before.used] == kBare;
    if (event == Event::ChoosesCamera) {
        const int camera = now.stored.chosen[1] > now.stored.chosen[0];
        showsHimselfBy(camera, user.agrees && !hidesBy(camera));
    }
    if (now.others && shown >= 0 && user.own < 0)
        showsHimselfBy(shown, !hidesBy(shown));  // It comes only now.
    const bool isSeen = now.others && now.isSeen();
    if (isSeen) user.faces[shown] = true;
    user.hid = !isSeen && (user.hid || (user.faces[0] && now.dark[0]) || (user.faces[1] && now.dark[1]));
    if (now.others && now.picture() == Picture::Black && user.covered < 0 &&
        (shown == user.own || (before.isSeen() && before.used == shown)))
        user.covered = shown;
    const int covered = user.covered;
    const bool isUncovered = covered >= 0 && now.there[covered] && !now.dark[covered] && !now.busy[covered];
    if (isUncovered || event == Event::HalfAMinute) user.covered = -1;
    return user;
}

/// The promise that this step breaks, or null.
const char* broken(Event event, const World& before, const World& now, const User& user) {
    const bool isSeen = now.isSeen();
    if (now.others) {
        if (now.picture() == Picture::Bare && !user.agrees) return "nobody sees a room that the user hides";
        if (now.picture() == Picture::Hidden && user.agrees && !now.stored.background(now.used).hidesRoom())
            return "nothing is blurred without need";
        const int own = user.own;
        const bool couldBeSeen = own >= 0 && now.there[own] && !now.dark[own] && !now.busy[own];
        if (couldBeSeen && !user.hid && !isSeen) return "who hides nothing is seen";
        if (isSeen && user.covered >= 0 && now.used != user.covered)
            return "who covers his camera is not shown by another";
        const int last = before.shown();
        if (before.others && event != Event::ChoosesCamera && last >= 0 && now.there[last] &&
            now.shown() != last && now.shown() != own)
            return "a call keeps its camera";
    }
    if (event == Event::CallBegins && before.window &&
        (before.picture() != now.picture() || (before.isSeen() && before.used != now.used)))
        return "others see what the window shows";
    if (before.window && !now.window && before.call.state == Call::State::Over && before.hidesRoom() &&
        !now.stored.background(before.used).hidesRoom())
        return "what the window hides stays hidden when it is closed";
    if (event == Event::HalfAMinute && before.isSeen() &&
        (before.picture() != now.picture() || before.used != now.used))
        return "nothing changes in the window by itself";
    return nullptr;
}

/// Calls `each` with all that can happen next, and the world right after it.
void forEachEvent(const World& world, const std::function<void(Event, std::string, const World&)>& each) {
    const auto changed = [&](Event event, std::string name, const std::function<void(World&)>& change) {
        World now = world;
        change(now);
        each(event, std::move(name), now);
    };
    for (const int one : kCameras) {
        const std::string& name = kIds[one].sn;
        const auto turn = [&](std::array<bool, 2> World::*what, const char* off, const char* on) {
            changed(Event::Other, ((world.*what)[one] ? off : on) + name,
                    [&](World& now) { (now.*what)[one] = !(now.*what)[one]; });
        };
        turn(&World::there, "unplug ", "plug in ");
        turn(&World::dark, "uncover ", "cover ");
        turn(&World::busy, "free ", "occupy ");
        if (!world.window || !world.there[one]) continue;
        changed(Event::ChoosesCamera, "choose " + name, [&](World& now) {
            now.stored.use(one);
            now.call.choose(kIds[one], now.stored.background(one));
        });
    }
    if (world.window && world.shown() >= 0) {
        for (const Choice choice : {kBare, kBlur}) {
            changed(Event::ChoosesBackground, choice == kBare ? "show the room" : "blur it", [&](World& now) {
                now.stored.own[now.used] = choice;
                now.call.choose(backgroundFor(choice));
            });
        }
    }
    changed(Event::Other, world.window ? "close the program" : "open the program",
            [](World& now) { now.window = !now.window; });
    if (world.others) {
        changed(Event::Other, "the call ends", [](World& now) { now.others = false; });
        return;
    }
    if (world.keepsBlur()) changed(Event::Other, "the window keeps the blur", &World::keepBlur);
    changed(Event::CallBegins, "a call begins", [](World& now) { now.others = true; });
    if (world.call.state == Call::State::Running) {
        changed(Event::HalfAMinute, "half a minute passes", [](World& now) {
            if (now.keepsBlur()) now.keepBlur();
            if (now.window)
                now.call.end(now.used < 0 ? CameraId() : kIds[now.used]);
            else
                now.call = {};
        });
    }
}

TEST(Call, KeepsAllPromisesInWhateverOrderThingsHappen) {
    struct Step {
        std::uint64_t before;
        std::string event;
    };
    const auto keyOf = [](const World& world, const User& user) { return world.key() * 288 + user.key(); };
    std::unordered_map<std::uint64_t, Step> ways;
    const auto storyOf = [&](std::uint64_t state) {
        std::string story;
        for (auto way = ways.at(state); !way.event.empty(); way = ways.at(way.before))
            story = way.event + "; " + story;
        return story;
    };
    std::deque<std::pair<World, User>> waiting(1);
    waiting.front().first.settle();
    ways[keyOf(waiting.front().first, {})] = {};
    std::map<std::string, std::string> stories;  // The shortest for each promise.
    for (; !waiting.empty(); waiting.pop_front()) {
        const World& world = waiting.front().first;
        const User& user = waiting.front().second;
        const std::uint64_t state = keyOf(world, user);
        forEachEvent(world, [&](Event event, std::string name, World now) {
            now.settle();
            const User knows = after(event, user, world, now);
            if (const char* const promise = broken(event, world, now, knows);
                promise && !stories.contains(promise))
                stories[promise] = storyOf(state) + name;
            if (ways.try_emplace(keyOf(now, knows), Step{state, std::move(name)}).second)
                waiting.emplace_back(now, knows);
        });
    }
    for (const auto& [promise, story] : stories)
        ADD_FAILURE() << promise << ":\n" << story;
    EXPECT_GT(ways.size(), 100'000U);
}

}  // namespace
