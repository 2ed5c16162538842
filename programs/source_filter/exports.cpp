// What the system calls in this library. exports.map hides all else, since the application that loads it may
// have classes of the same names.
#include "platform/filter/filter_library.h"
#include "source_filter/installation.h"
#include "source_filter/virtual_cam_source.h"

namespace platform::filter {

using namespace korva::vcam;

int DllMain(const Module* module, std::uint32_t reason, void* /*reserved*/) {
    if (module && reason == kProcessAttach) setOwnLibraryFile(module->file);
    return 1;
}

HResult DllGetClassObject(const Guid* classId, const Guid* id, void** result) {
    static CClassFactory factory(CKCam::CreateInstance);
    if (!classId || !id) return hresult::kPointer;
    return *classId == kFilterClass ? factory.QueryInterface(*id, result) : hresult::kClassNotAvailable;
}

HResult DllCanUnloadNow() {
    return CSource::instances() == 0 ? hresult::kOk : hresult::kFalse;
}

HResult DllRegisterServer() {
    return RegisterFilterServer(Registration::Write);
}

HResult DllUnregisterServer() {
    return RegisterFilterServer(Registration::Remove);
}

}  // namespace platform::filter
