#include "crash_handler/handler_main.h"
#include "platform/system/private_files.h"

int main(int argc, char* argv[]) {
    platform::keepNewFilesPrivate();
    return crashpad::HandlerMain({argv + 1, argv + argc});
}
