#include <cstring>

#include "desktop/app/start.h"
#include "media/hwaccel_probe.h"

int main(int argc, char* argv[]) {
    if (argc > 1 && std::strcmp(argv[1], hwcodec::kProbeWorkerArgument) == 0)
        return hwcodec::RunProbeWorkerMain(argc, argv);
    return Webcam::runDesktopProgram(argc, argv);
}
