#include "platform/filter/filter_library.h"

namespace platform::filter {

std::optional<FilterLibrary> FilterLibrary::load(const std::filesystem::path& file) {
    std::error_code error;
    const std::filesystem::path fullPath = std::filesystem::canonical(file, error);
    if (error) return std::nullopt;
    auto library = SharedLibrary::open(fullPath);
    const auto attach = library ? library->function<decltype(DllMain)>("DllMain") : nullptr;
    const Module module{fullPath.c_str()};
    if (!attach || !attach(&module, kProcessAttach, nullptr)) return std::nullopt;
    return FilterLibrary(std::move(*library));
}

ComPtr<IBaseFilter> FilterLibrary::createFilter(const Guid& classId) const {
    const auto getClassObject = library_.function<decltype(DllGetClassObject)>("DllGetClassObject");
    ComPtr<IClassFactory> factory;
    ComPtr<IBaseFilter> filter;
    if (getClassObject && getClassObject(&classId, &IClassFactory::kId, factory.receive()) == hresult::kOk)
        factory->CreateInstance(IBaseFilter::kId, filter.receive());
    return filter;
}

HResult FilterLibrary::call(const char* function) const {
    const auto found = library_.function<HResult()>(function);
    return found ? found() : hresult::kNotImplemented;
}

}  // namespace platform::filter
