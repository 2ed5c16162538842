#pragma once

#include <mutex>
#include <string>
#include <unordered_map>

namespace vexa::util {

/// Knows which pipelines hold a model, and logs their coming and going. Any thread may call.
class ModelWatchDog {
public:
    struct Record {
        std::string path;
        int id = 0;
        int kind = 0;
    };

    /// Lists its owner for as long as it lives, so that also a constructor that throws leaves nothing behind.
    class Registration {
    public:
        Registration(const void* owner, const std::string& modelPath);
        ~Registration();
        Registration(const Registration&) = delete;
        Registration& operator=(const Registration&) = delete;

    private:
        const void* owner_;
    };

    [[nodiscard]] static ModelWatchDog* GetInstance();

    void RegisterModel(const void* key, const std::string& modelPath, int kind);
    void UnregisterModel(const void* key);

private:
    std::mutex mutex_;
    std::unordered_map<const void*, Record> records_;
};

}  // namespace vexa::util
