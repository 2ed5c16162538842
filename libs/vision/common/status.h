#pragma once

namespace vexa {

/// What the calls of this library return. A few numbers mean different things to different engines.
namespace status {

inline constexpr int kOk = 0;
inline constexpr int kEmptyImage = 2;
inline constexpr int kInvalidFormat = 3;
inline constexpr int kInvalidImageType = 5;
inline constexpr int kInvalidFilter = 6;
inline constexpr int kUnknownInput = 7;
inline constexpr int kUnknownOutput = 8;
inline constexpr int kInvalidShape = 14;  ///< A model has other shapes than its task needs.
inline constexpr int kNoOutput = 28;
inline constexpr int kInvalidInput = 43;
inline constexpr int kSizeMismatch = 109;
inline constexpr int kNoImplementation = 140;  ///< No engine of that type, or none that could be made.
inline constexpr int kImplausibleShape = 149;
inline constexpr int kUnsupportedModelVersion = 0x000B000D;

// Model files.
inline constexpr int kFileNotOpened = 1;
inline constexpr int kFileNotRead = 200;
inline constexpr int kUnsupportedEngine = 201;
inline constexpr int kInvalidModelFile = 500;

// MNN.
inline constexpr int kNoInterpreter = 20;
inline constexpr int kNoSession = 21;
inline constexpr int kNoImageProcess = 22;
inline constexpr int kNoInputTensor = 23;
inline constexpr int kSessionFailed = 25;
inline constexpr int kImageProcessFailed = 26;

// ONNX Runtime.
inline constexpr int kNoTensorData = 2001;
inline constexpr int kInferenceFailed = 2003;
inline constexpr int kTensorTypeMismatch = 2005;

// TensorRT.
inline constexpr int kBuildNotPossible = 100;  ///< No builder, or no usable description.
inline constexpr int kNoBuilderConfig = 101;
inline constexpr int kNoNetwork = 102;
inline constexpr int kNoParser = 103;
inline constexpr int kNoEngine = 104;
inline constexpr int kParseFailed = 105;
inline constexpr int kNoContext = 106;
inline constexpr int kNoTensorRT = 107;
inline constexpr int kExecutionFailed = 107;
inline constexpr int kNoDlaCores = 110;
inline constexpr int kAllocationFailed = 111;
inline constexpr int kCopyFailed = 113;
inline constexpr int kInvalidEngineFile = 114;
inline constexpr int kShapeRefused = 115;
inline constexpr int kProfileRefused = 116;
inline constexpr int kInvalidProfile = 117;

}  // namespace status

/// The name of a code whose high 16 bits say a module with names. Empty for the plain numbers.
[[nodiscard]] const char* ErrorCodeName(int code);

}  // namespace vexa
