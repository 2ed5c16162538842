#include "tracking/faces/simple_database.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa::face_recognition {
namespace {

constexpr std::size_t kImagesPerIdentity = 5;
constexpr int kIndent = 4;

/// JSON has no word for other values, so one of them would make the database unsaveable.
bool checkFinite(const std::string& name, const Feature& feature) {
    if (std::ranges::all_of(feature, [](float value) { return std::isfinite(value); })) return true;
    VEXA_LOG_E("a feature of %s isn't finite", name.c_str());
    return false;
}

}  // namespace

int SimpleDatabase::Save(const std::string& path) const try {
    nlohmann::json document;
    for (const auto& [id, entry] : entries_)
        document.push_back({{"feat", entry.feature}, {"name", entry.name}});
    return files::replace(text::pathFromUtf8(path), document.dump(kIndent)) ? status::kOk
                                                                            : status::kFileNotOpened;
} catch (const nlohmann::json::exception& error) {
    VEXA_LOG_E("failed to save the face database %s: %s", path.c_str(), error.what());
    return status::kInvalidInput;
}

int SimpleDatabase::Load(const std::string& path) try {
    const auto content = files::read(text::pathFromUtf8(path));
    if (!content) {
        VEXA_LOG_E("failed to open the face database %s", path.c_str());
        return status::kFileNotOpened;
    }
    // Not const: a constant document aborts at a missing key, where this one throws.
    nlohmann::json document = nlohmann::json::parse(*content);
    for (std::size_t i = 0; i < document.size(); ++i) {
        const auto name = document[i]["name"].get<std::string>();
        const auto feature = document[i]["feat"].get<Feature>();
        if (!checkFinite(name, feature)) return status::kFileNotRead;
        idsByName_[name].push_back(store(name, feature));
    }
    return status::kOk;
} catch (const nlohmann::json::exception& error) {
    VEXA_LOG_E("damaged face database %s: %s", path.c_str(), error.what());
    return status::kFileNotRead;
}

int SimpleDatabase::Insert(const std::string& name, const Feature& feature) {
    if (!checkFinite(name, feature)) return status::kInvalidInput;
    std::vector<Id>& ids = idsByName_[name];
    if (ids.size() < kImagesPerIdentity) {
        ids.push_back(store(name, feature));
        return status::kOk;
    }
    VEXA_LOG_TRACE("Exceeds the number of images per identity base,run replace process");
    Id& mostAlike = *std::ranges::max_element(
        ids, {}, [&](Id id) { return Similarity(feature, entries_.at(id).feature); });
    entries_.erase(mostAlike);
    mostAlike = store(name, feature);
    return status::kOk;
}

int SimpleDatabase::Delete(const std::string& name) {
    if (idsByName_.erase(name) == 0) VEXA_LOG_W("%s doesn't exists.", name.c_str());
    std::erase_if(entries_, [&](const auto& stored) { return stored.second.name == name; });
    return status::kOk;
}

int SimpleDatabase::Search(const Feature& query, SearchResult& result) const {
    std::optional<SearchResult> best;
    for (const auto& [id, entry] : entries_) {
        const float score = Similarity(query, entry.feature);
        if (!best || score > best->score) best = {score, entry.name};
    }
    result = best.value_or(SearchResult());
    return status::kOk;
}

float SimpleDatabase::Similarity(const Feature& a, const Feature& b) const {
    if (std::ssize(a) < dimension_ || std::ssize(b) < dimension_) return 0;
    double aa = 0, bb = 0, ab = 0;
    for (int i = 0; i < dimension_; ++i) {
        aa += a[i] * a[i];
        bb += b[i] * b[i];
        ab += a[i] * b[i];
    }
    const double cosine = ab / (std::sqrt(aa * bb) + 1e-5);
    return std::isfinite(cosine) ? static_cast<float>(cosine) : 0;
}

SimpleDatabase::Id SimpleDatabase::store(const std::string& name, const Feature& feature) {
    entries_[++lastId_] = {name, feature};
    return lastId_;
}

}  // namespace vexa::face_recognition
