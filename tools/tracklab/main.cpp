/*
 * Turns the command line into one call of a tracklab command. `run` first takes the options out of
 * the words, then checks how many are left, so options may stand anywhere after the command. Two
 * kinds of failure stay apart: words that form no command make `run` return false, which prints
 * the usage and exits with 2, while an exception prints its reason and exits with 1.
 */
#include <algorithm>
#include <array>
#include <cstdio>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "foundation/log.h"
#include "foundation/number.h"
#include "tracklab/commands.h"
#include "vision/common/constants.h"
#include "vision/models/model_dencrypt.h"

namespace {

using Words = std::vector<std::string>;

constexpr const char* kUsage = R"(tracklab detect PICTURE [--png OUT]
    Prints "label score x y w h" for each person or thing in the picture. OUT gets the picture with their boxes.
tracklab follow ALGORITHM VIDEO X,Y,W,H [--networks FILE,...] [--out FILE]
    Follows what is in the box in the first frame, and prints "frame,result,x,y,w,h" for each frame. FILE gets the
    video with the boxes. The algorithm is staple, amba or amba-lite, or one with ONNX networks: siamrpn (template, neck,
    search, head), fear (template, search) or light (template, search, head).
tracklab follow ID VIDEO X,Y,W,H [--class NAME] [--out FILE]
    The same with the controller of that id, with real people and their colours, but no other networks. The target is a
    person unless its class is named.
tracklab list
    Prints "id controller algorithm" for each tracker of the library.
tracklab crowd VIDEO [--out FILE]
    Gives each person in the video an id, and prints "frame,id,x,y,w,h" for everyone in each frame. FILE gets the video
    with the boxes.
)";

/// Takes the option and its value out of the words.
std::optional<std::string> take(Words& words, const char* option) {
    const auto found = std::ranges::find(words, option);
    // The distance is 0 if the option is absent and 1 if it is the last word, without a value. In
    // the second case it stays among the words, and the count check in `run` then turns the
    // command down.
    if (words.end() - found < 2) return std::nullopt;
    // Copied before the erase, which moves later words into this place.
    std::string value = found[1];
    words.erase(found, found + 2);
    return value;
}

Words splitAtCommas(const std::string& words) {
    std::istringstream text(words);
    Words parts;
    // An empty text gives no parts at all, "a,,b" gives three with an empty one in the middle, and
    // a comma at the very end adds nothing.
    for (std::string part; std::getline(text, part, ',');)
        parts.push_back(part);
    return parts;
}

/// Four numbers with commas between them.
cv::Rect2d boxFrom(const std::string& words) {
    const Words parts = splitAtCommas(words);
    std::array<double, 4> sides{};
    for (std::size_t i = 0; i < sides.size(); ++i) {
        // The count is tested before `parts[i]` is touched, so "10,20,30" fails in the first round
        // instead of reading past its three parts.
        const auto number = parts.size() == sides.size() ? text::number<double>(parts[i]) : std::nullopt;
        if (!number) throw std::runtime_error(words + " is not a box like 10,20,30,40");
        sides[i] = *number;
    }
    return {sides[0], sides[1], sides[2], sides[3]};
}

/// False if the words are no command.
bool run(const std::string& command, Words words) {
    if (command == "detect") {
        const auto png = take(words, "--png");
        if (words.size() != 1) return false;
        tracklab::detect(words[0], png);
        return true;
    }
    if (command == "follow") {
        const auto output = take(words, "--out");
        const auto networks = take(words, "--networks");
        const auto targetClass = take(words, "--class");
        if (words.size() != 3) return false;
        // A first word that reads as an integer is a controller's id; any other is taken as an
        // algorithm's name and goes to `follow`.
        if (const auto id = text::number<int>(words[0])) {
            tracklab::followAsController(*id, targetClass.value_or(vexa::label::kPerson), words[1],
                                         boxFrom(words[2]), output);
            return true;
        }
        tracklab::follow(words[0], splitAtCommas(networks.value_or("")), words[1], boxFrom(words[2]), output);
        return true;
    }
    if (command == "crowd") {
        const auto output = take(words, "--out");
        if (words.size() != 1) return false;
        tracklab::crowd(words[0], output);
        return true;
    }
    if (command == "list" && words.empty()) {
        tracklab::list();
        return true;
    }
    return false;
}

}  // namespace

int main(int argc, char** argv) try {
    qelog::SetLowestLevel(qelog::Level::Error);  // More of the log would mix with the results.
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(0);
    // The test of `argc` must come first: it makes sure that `argv[1]` exists and that `argv + 2`
    // isn't beyond the end.
    if (argc < 2 || !run(argv[1], {argv + 2, argv + argc})) {
        std::cerr << kUsage;
        return 2;
    }
    // Printed rows may still be in the buffer, so an error such as a full disk might show only
    // here. Without this the program would exit with 0 though results were lost.
    if (std::fflush(stdout) != 0) throw std::runtime_error("the results can't be written");
    return 0;
} catch (const std::exception& error) {
    std::cerr << "tracklab: " << error.what() << '\n';
    return 1;
}
