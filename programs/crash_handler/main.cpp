#include "crash_handler/handler_main.h"

int main(int argc, char* argv[]) {
    return crashpad::HandlerMain({argv + 1, argv + argc});
}
