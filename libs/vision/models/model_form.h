#pragma once

#include <string>
#include <unordered_map>

namespace vexa {

enum class ModelPlatform { Unset = -1, Android = 0, IOS = 1, Dekto = 2 };

/// A model's file for one engine.
struct ModelFile {
    std::string model;
    std::string compatible_model;  ///< A second name that is accepted.
    int memory = 0;
};

struct ModelInfo {
    ModelFile mnn_model;
    ModelFile coreml_model;
    ModelFile snpe_model;
    /// For a bundle of models: its folder, and its configuration file there.
    std::string model_dir_mnn;
    std::string model_dir_coreml;
    std::string json_file_mnn;
    std::string json_file_coreml;
};

/// Which files belong to a model id, on each platform.
class ModelForm {
public:
    /// Reads the built-in tables.
    ModelForm();

    /// Each adds the entries of a table to those that are there. A fault is logged and ends the reading.
    void SetAndroidMap(const std::string& table);
    void SetIOSMap(const std::string& table);
    void SetDektoMap(const std::string& table);

    /// An unknown id is logged and gives an empty entry.
    [[nodiscard]] ModelInfo GetAndroidModelInfo(int id) const;
    [[nodiscard]] ModelInfo GetIOSModelInfo(int id) const;
    [[nodiscard]] ModelInfo GetDektoModelInfo(int id) const;

    /// The id of a file of the built-in tables, or 0. Android also knows the files of iOS, and both know
    /// those of the desktop.
    [[nodiscard]] int GetModelIDFromName(const std::string& name, ModelPlatform platform) const;

private:
    std::unordered_map<int, ModelInfo> map_android;
    std::unordered_map<int, ModelInfo> map_ios;
    std::unordered_map<int, ModelInfo> map_dekto;
    std::unordered_map<std::string, int> androidIds_;
    std::unordered_map<std::string, int> iosIds_;
    std::unordered_map<std::string, int> dektoIds_;
};

}  // namespace vexa
