#include "vision/models/model_form.h"

#include <iostream>
#include <span>

#include <nlohmann/json.hpp>

#include "vision/common/log.h"
#include "vision/models/model_tables.h"

namespace vexa {
namespace {

using Json = nlohmann::json;
using Entries = std::unordered_map<int, ModelInfo>;

template <class Type>
struct Member {
    const char* name;
    Type ModelInfo::*field;
};

/// What a platform reads of a table's entries.
struct Members {
    std::span<const Member<ModelFile>> engines;
    std::span<const Member<std::string>> bundle;
};

constexpr Member<ModelFile> kWithSnpe[] = {{"mnn_model", &ModelInfo::mnn_model},
                                           {"snpe_model", &ModelInfo::snpe_model}};
constexpr Member<ModelFile> kWithCoreML[] = {{"mnn_model", &ModelInfo::mnn_model},
                                             {"coreml_model", &ModelInfo::coreml_model}};
constexpr Member<std::string> kBundle[] = {{"model_dir_mnn", &ModelInfo::model_dir_mnn},
                                           {"json_file_mnn", &ModelInfo::json_file_mnn},
                                           {"model_dir_coreml", &ModelInfo::model_dir_coreml},
                                           {"json_file_coreml", &ModelInfo::json_file_coreml}};
constexpr Members kAndroidMembers{kWithSnpe, std::span(kBundle).first(2)};
constexpr Members kOtherMembers{kWithCoreML, kBundle};

/// An entry comes into being with the first field that is set.
void readEntry(const Json& element, const Members& members, Entries& entries) {
    const int id = element.at("id").get<int>();
    const Json bundle = element.value("json_info", Json());
    for (const auto& [name, field] : members.bundle) {
        if (bundle.contains(name)) bundle[name].get_to(entries[id].*field);
    }
    for (const auto& [name, field] : members.engines) {
        const Json block = element.value(name, Json());
        const auto file = [&, field = field]() -> ModelFile& { return entries[id].*field; };
        if (block.contains("model")) {
            if (field == &ModelInfo::snpe_model) file() = {};
            block["model"].get_to(file().model);
        }
        if (block.contains("compatible_model")) block["compatible_model"].get_to(file().compatible_model);
        if (block.contains("memory")) block["memory"].get_to(file().memory);
    }
}

void readTable(const std::string& text, const Members& members, Entries& entries) try {
    const Json table = Json::parse(text);
    if (table.is_null()) {
        VEXA_LOG_E("read json error");
        return;
    }
    if (!table.contains("model_config")) {
        VEXA_LOG_E("can not find model_config in json file");
        return;
    }
    for (const Json& element : table["model_config"]) {
        if (!element.contains("id")) {
            VEXA_LOG_E("can not find model id");
            return;
        }
        readEntry(element, members, entries);
    }
} catch (const Json::exception& error) {
    std::cerr << error.what() << std::endl;
    VEXA_LOG_E("read json error");
}

std::unordered_map<std::string, int> idsByName(const Entries& entries, const Members& members) {
    std::unordered_map<std::string, int> ids;
    for (const auto& [id, entry] : entries) {
        for (const auto& engine : members.engines) {
            if (const std::string& name = (entry.*engine.field).model; !name.empty()) ids[name] = id;
        }
    }
    ids["null"] = 0;
    return ids;
}

ModelInfo entryOf(const Entries& entries, int id, const char* mapName) {
    if (const auto entry = entries.find(id); entry != entries.end()) return entry->second;
    VEXA_LOG_E("fail to find model id in %s", mapName);
    return {};
}

}  // namespace

ModelForm::ModelForm() {
    SetIOSMap(iosModelTable());
    SetAndroidMap(androidModelTable());
    SetDektoMap(dektoModelTable());
    androidIds_ = idsByName(map_android, kAndroidMembers);
    iosIds_ = idsByName(map_ios, kOtherMembers);
    dektoIds_ = idsByName(map_dekto, kOtherMembers);
}

void ModelForm::SetAndroidMap(const std::string& table) {
    readTable(table, kAndroidMembers, map_android);
}
void ModelForm::SetIOSMap(const std::string& table) {
    readTable(table, kOtherMembers, map_ios);
}
void ModelForm::SetDektoMap(const std::string& table) {
    readTable(table, kOtherMembers, map_dekto);
}

ModelInfo ModelForm::GetAndroidModelInfo(int id) const {
    return entryOf(map_android, id, "map_android");
}
ModelInfo ModelForm::GetIOSModelInfo(int id) const {
    return entryOf(map_ios, id, "map_ios");
}
ModelInfo ModelForm::GetDektoModelInfo(int id) const {
    return entryOf(map_dekto, id, "map_dekto");
}

int ModelForm::GetModelIDFromName(const std::string& name, ModelPlatform platform) const {
    if (name.empty()) {
        VEXA_LOG_E("empty model name");
        return 0;
    }
    if (platform == ModelPlatform::Unset) {
        VEXA_LOG_V("wrong platfrom name");  // As for every model here: no program sets one.
        return 0;
    }
    const std::array byPlatform = {&androidIds_, &iosIds_, &dektoIds_};
    for (auto i = static_cast<std::size_t>(platform); i < byPlatform.size(); ++i) {
        if (const auto found = byPlatform[i]->find(name); found != byPlatform[i]->end()) return found->second;
    }
    return 0;
}

}  // namespace vexa
