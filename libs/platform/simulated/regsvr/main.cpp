// The simulated PC's registration tool: regsvr32.exe [/s] [/u] LIBRARY lets a filter's library write its
// entries into the registry, or with /u remove them. With /s it says nothing.
#include <algorithm>
#include <cstdio>
#include <string_view>
#include <vector>

#include "platform/filter/filter_library.h"

int main(int argc, char** argv) {
    enum Exit { kDone = 0, kWrongWords = 1, kNotLoaded = 3, kRefused = 5 };
    std::vector<std::string_view> words(argv + 1, argv + argc);
    const bool silent = std::erase(words, "/s") > 0;
    const bool unregister = std::erase(words, "/u") > 0;
    const auto end = [silent](Exit code, const char* message) {
        if (!silent) std::fprintf(stderr, "regsvr32: %s\n", message);
        return code;
    };

    if (words.size() != 1) return end(kWrongWords, "say regsvr32.exe [/s] [/u] LIBRARY");
    const auto library = platform::filter::FilterLibrary::load(words.front());
    if (!library) return end(kNotLoaded, "the library can't be loaded");
    const auto result = unregister ? library->unregisterServer() : library->registerServer();
    return result < 0 ? end(kRefused, "the library failed") : end(kDone, "done");
}
