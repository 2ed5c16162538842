#include <cstring>

#include <gmock/gmock.h>

#include "media/hwaccel_probe.h"

/// libx265 loses a little memory with each encoder.
extern "C" const char* __lsan_default_suppressions();
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libx265";
}

/// The hardware probe starts the running program again as its worker; here that is this one.
int main(int count, char** arguments) {
    if (count > 1 && std::strcmp(arguments[1], hwcodec::kProbeWorkerArgument) == 0) {
        return hwcodec::RunProbeWorkerMain(count, arguments);
    }
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
