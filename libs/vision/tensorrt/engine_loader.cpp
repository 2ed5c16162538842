#include "vision/tensorrt/engine_loader.h"

#include <iostream>

#include <opencv2/core/utils/logger.hpp>

#include "foundation/files.h"
#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/models/file_loader.h"
#include "vision/models/model_dencrypt.h"

namespace vexa::trt {
namespace {

constexpr const char* kRuntimeCacheSuffix = "_runtime_cache";
constexpr std::uint32_t kNetworkFlags = 1;
constexpr std::size_t kWorkspaceBytes = 1 << 30;
constexpr int kDlaFlags[] = {10, 11, 12};

/// The sides of the square images between which a dynamic shape may change.
constexpr std::pair<OptimizationProfile::Bound, int> kImageSides[] = {
    {OptimizationProfile::Bound::Minimum, 1},
    {OptimizationProfile::Bound::Optimum, 416},
    {OptimizationProfile::Bound::Maximum, 1920}};

int readCacheFile(const std::string& enginePath, const char* suffix, Bytes& bytes) {
    FileLoader file(enginePath + suffix);
    if (!file.isOpen()) {
        CV_LOG_WARNING(nullptr, "Failed to open engine file " << enginePath);
        return status::kFileNotOpened;
    }
    auto content = file.read();
    if (!content) {
        CV_LOG_WARNING(nullptr, "Failed to load engine file");
        return status::kNoContext;
    }
    bytes = std::move(*content);
    return status::kOk;
}

bool writeCacheFile(const std::string& enginePath, const char* suffix, const Bytes& bytes) {
    if (bytes.empty()) {
        CV_LOG_ERROR(nullptr, "engine serialization failed");
        return false;
    }
    const std::string_view content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (files::replace(text::pathFromUtf8(enginePath + suffix), content)) return true;
    CV_LOG_ERROR(nullptr, "Failed to open engine file" << enginePath);
    return false;
}

}  // namespace

EngineLoader::EngineLoader(const TensorRTWrapper& wrapper, Logger& logger, const TensorRTConfig& config,
                           const util::ModelDescription* description, LoadedEngine& result)
    : wrapper_(wrapper), logger_(logger), config_(config), description_(description), result_(result) {}

int EngineLoader::load(const std::string& modelPath, const Construct& construct) {
    const std::string enginePath = enginePathOf(modelPath);
    VEXA_LOG_I("try loading %s ...", enginePath.c_str());
    const bool cached = LoadEngine(enginePath);
    if (!cached && config_.engine_path_given) {
        VEXA_LOG_V("Failed to load engine from provided trt cache path");
        return status::kInvalidEngineFile;
    }
    if (const int result =
            cached ? LoadRuntimeCache(enginePath) : BuildEngineFromOnnx(modelPath, construct)) {
        VEXA_LOG_V("Create engine failed");
        return result;
    }
    if (cached) {
        result_.profileIndex = result_.context->profileIndex();
    } else if (SaveRuntime(enginePath)) {  // An engine file without it would fail every later start.
        SaveEngine(enginePath);
    }
    return status::kOk;
}

std::string EngineLoader::enginePathOf(const std::string& modelPath) const {
    if (config_.engine_path_given) return modelPath;
    const std::size_t nameStart = modelPath.find_last_of("/\\") + 1;
    const std::string name = modelPath.substr(nameStart);
    const std::string modelFolder = nameStart == 0 ? "." : modelPath.substr(0, nameStart - 1);
    return (config_.cache_dir.empty() ? modelFolder : config_.cache_dir) + "/" +
           name.substr(0, name.rfind('.')) + (config_.use_fp16 ? "_fp16.trt" : "_fp32.trt");
}

bool EngineLoader::deserialize(const Bytes& engine, int dlaCore) {
    result_.runtime = wrapper_.CreateInferRuntime(logger_);
    if (!result_.runtime) return false;
    if (dlaCore >= 0) result_.runtime->setDlaCore(dlaCore);
    result_.engine = result_.runtime->deserialize(engine);
    return result_.engine != nullptr;
}

int EngineLoader::createContext(const Bytes* savedCache) {
    auto cache = result_.engine->createRuntimeCache();
    if (!cache) return status::kNoContext;
    if (savedCache) cache->deserialize(*savedCache);  // If it doesn't fit, the kernels are compiled anew.
    result_.context = result_.engine->createContext(std::move(cache));
    return result_.context ? status::kOk : status::kNoContext;
}

bool EngineLoader::LoadEngine(const std::string& enginePath) {
    Bytes engine;
    return readCacheFile(enginePath, "", engine) == status::kOk && deserialize(engine, config_.dla_core);
}

int EngineLoader::LoadRuntimeCache(const std::string& enginePath) {
    Bytes cache;
    if (const int result = readCacheFile(enginePath, kRuntimeCacheSuffix, cache)) return result;
    return createContext(&cache);
}

bool EngineLoader::SaveEngine(const std::string& enginePath) const {
    return writeCacheFile(enginePath, "", result_.engine->serialize());
}

bool EngineLoader::SaveRuntime(const std::string& enginePath) const {
    return writeCacheFile(enginePath, kRuntimeCacheSuffix, result_.context->runtimeCache().serialize());
}

int EngineLoader::BuildEngineFromOnnx(const std::string& modelPath, const Construct& construct) {
    VEXA_LOG_I("Try to build engine from onnx/encrypted model...");
    if (modelPath.empty()) return status::kNoNetwork;
    const auto builder = wrapper_.CreateInferBuilder(logger_);
    if (!builder) return status::kBuildNotPossible;
    const auto network = builder->createNetwork(kNetworkFlags);
    if (!network) return status::kNoNetwork;
    if (const int result = construct(*network)) return result;
    const auto settings = builder->createConfig();
    if (!settings) return status::kNoBuilderConfig;
    if (const int result = configure(*builder, *settings)) return result;

    const Bytes engine = builder->buildSerialized(*network, *settings);
    if (engine.empty() || !deserialize(engine, -1)) return status::kNoEngine;
    return createContext(nullptr);
}

int EngineLoader::ConstructNetworkFromParser(NetworkDefinition& network, const std::string& modelPath) {
    result_.parser = wrapper_.CreateParser(network, logger_);
    if (!result_.parser) return status::kNoParser;
    bool parsed = false;
    if (const ModelDencrypt* cipher = ModelDencrypt::GetInstance(); cipher->IsEncryptEnabled() == 1) {
        Bytes model;
        if (const int result = cipher->DecryptModel(modelPath, model)) {
            VEXA_LOG_V("error: decrypt model failed");
            return result;
        }
        parsed = result_.parser->parse(model);
    } else {
        parsed = result_.parser->parseFile(modelPath, static_cast<int>(logger_.threshold));
    }
    if (parsed && network.layerCount() > 0) return status::kOk;
    VEXA_LOG_V("Failed to parse file");
    return status::kParseFailed;
}

int EngineLoader::configure(Builder& builder, BuilderConfig& settings) {
    if (const int result = config_.dynamic_shape ? addProfile(builder, settings) : status::kOk) return result;
    settings.setWorkspaceLimit(kWorkspaceBytes);
    settings.setFlag(BuilderConfig::GpuFallback);
    settings.buildForCurrentGpuOnly();
    if (const int result = EnableDLA(builder, settings)) return result;
    if (!config_.dynamic_shape) return status::kOk;

    result_.profileStream = wrapper_.cuda()->createNonBlockingStream();
    if (!result_.profileStream) return status::kNoEngine;
    settings.setProfileStream(*result_.profileStream);
    return status::kOk;
}

int EngineLoader::addProfile(Builder& builder, BuilderConfig& settings) {
    if (!description_) return status::kBuildNotPossible;
    const util::ModelDescriptionRecord& record = description_->GetDescription();
    if (record.input_names.empty() || record.input_shapes.empty() || record.input_shapes[0].size() < 2) {
        return status::kShapeRefused;
    }
    const auto profile = builder.createProfile();
    if (!profile) return status::kInvalidProfile;
    const std::vector<int>& shape = record.input_shapes[0];
    for (const auto& [bound, side] : kImageSides) {
        if (!profile->setDimensions(record.input_names[0], bound, {shape[0], shape[1], side, side}))
            return status::kShapeRefused;
    }
    result_.profileIndex = settings.addProfile(*profile);
    return result_.profileIndex != -1 && profile->isValid() ? status::kOk : status::kInvalidProfile;
}

int EngineLoader::EnableDLA(const Builder& builder, BuilderConfig& settings) const {
    if (config_.dla_core < 0) return status::kOk;
    if (builder.dlaCoreCount() == 0) {
        std::cout << "[trt log]: trying to use DLA core " << config_.dla_core
                  << " on a platform that doesn't have any DLA cores" << std::endl;
        return status::kNoDlaCores;
    }
    if (!settings.hasFlag(BuilderConfig::Int8)) settings.setFlag(BuilderConfig::Fp16);
    settings.useDlaCore(config_.dla_core);
    for (const int flag : kDlaFlags)
        settings.setFlag(flag);
    return status::kOk;
}

}  // namespace vexa::trt
