#include "vision/models/model_tables.h"

#include <nlohmann/json.hpp>

namespace vexa {
namespace {

using Json = nlohmann::json;

struct Engine {
    const char* member;
    const char* extension;
};
constexpr Engine kMnn{"mnn_model", ".kor"};
constexpr Engine kSnpe{"snpe_model", ".kordsp"};
constexpr Engine kCoreML{"coreml_model", ".mlmodelc"};

struct Ids {
    Ids(int only) : Ids(only, only) {}
    Ids(int first, int last) : first(first), last(last) {}
    int first;
    int last;
};

class Table {
public:
    explicit Table(std::string platform) : platform_(std::move(platform)) {}

    Table& bundle(int id, const Json& info) {
        entries_.push_back({{"id", id}, {"json_info", info}});
        return *this;
    }

    Table& named(int id, const char* file) {
        entries_.push_back({{"id", id}, {kMnn.member, {{"model", file}}}});
        return *this;
    }

    Table& numbered(std::initializer_list<Engine> engines, std::initializer_list<Ids> ranges) {
        for (const Ids& ids : ranges) {
            for (int id = ids.first; id <= ids.last; ++id) {
                Json& entry = entries_.emplace_back(Json{{"id", id}});
                for (const auto& [member, extension] : engines)
                    entry[member]["model"] = platform_ + "_" + std::to_string(id) + extension;
            }
        }
        return *this;
    }

    /// Says of the entries added since its last call whether their files lie enciphered.
    Table& enciphered(bool isEncrypt) {
        for (Json& entry : entries_)
            entry.emplace("is_encrypt", isEncrypt);
        return *this;
    }

    /// Says on which desktop systems each file runs: a Mac takes the CoreML file where there is one.
    Table& withSystems() {
        for (Json& entry : entries_) {
            const bool hasCoreML = entry.contains(kCoreML.member);
            entry[kMnn.member]["platform"] = hasCoreML ? Json::array({"win"}) : Json::array({"win", "mac"});
            if (hasCoreML) entry[kCoreML.member]["platform"] = Json::array({"mac"});
        }
        return *this;
    }

    std::string text() const { return Json{{"model_config", entries_}}.dump(); }

private:
    std::string platform_;
    Json entries_ = Json::array();
};

}  // namespace

std::string androidModelTable() {
    return Table("android")
        .bundle(500, {{"model_dir_mnn", "orq_track_bundle_mnn"}, {"json_file_mnn", "cfg_android.json"}})
        .numbered({kMnn, kSnpe}, {{1, 15}, {17, 21}})
        .numbered({kMnn}, {{22, 126}, {197, 202}, 204, 205, {208, 210}, {216, 219}, {600, 611}})
        .enciphered(false)
        .text();
}

std::string iosModelTable() {
    return Table("ios")
        .bundle(500, {{"model_dir_mnn", "orq_track_bundle_mnn"},
                      {"model_dir_coreml", "orq_track_bundle_coreml"},
                      {"json_file_mnn", "cfg_android.json"},
                      {"json_file_coreml", "cfg.json"}})
        .bundle(501, {{"model_dir_mnn", "model_config_bundle"}, {"json_file_mnn", "model_config.json"}})
        .numbered({kMnn}, {{1, 14}, {112, 115}})
        .numbered({kMnn, kCoreML}, {{15, 111}, 116})
        .numbered({kCoreML}, {117, {120, 124}, {197, 202}, {208, 210}, 216, 217, {600, 611}})
        .enciphered(false)
        .text();
}

std::string dektoModelTable() {
    return Table("dekto")
        .named(53, "det_pcd_363dc61fFP16.kor")
        .named(57, "yolov3_mnasnet05_pcd_32bit.kor")
        .named(64, "det_head_1f76db8aFP16.kor")
        .named(65, "det_ball_7ba67e75FP16.kor")
        .named(101, "reid_b35491f9.kor")
        .named(102, "reid_a9aebc2a.kor")
        .named(106, "siamrpn_detect_6d41a5d9.kor")
        .named(107, "siamrpn_head_6d41a5d9.kor")
        .named(108, "siamrpn_template_neck_6d41a5d9.kor")
        .named(109, "siamrpn_template_6d41a5d9.kor")
        .enciphered(false)
        .numbered({kMnn}, {13, 48, 54, 58, 97, 116, {120, 122}, {203, 207}})
        .numbered({kMnn, kCoreML}, {83, 84, 199, {208, 210}})
        .enciphered(true)
        .withSystems()
        .text();
}

}  // namespace vexa
