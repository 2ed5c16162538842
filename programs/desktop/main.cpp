#include "desktop/app/start.h"

int main(int argc, char* argv[]) {
    return Webcam::runDesktopProgram(argc, argv);
}
