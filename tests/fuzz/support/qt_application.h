#pragma once

#include <array>

/// Qt's application object, in a program whose main function is the fuzzer's.
template <class Application>
class QtApplication {
    int count_ = 1;
    std::array<char, 2> name_{'a'};
    std::array<char*, 2> arguments_{name_.data()};
    Application application_{count_, arguments_.data()};
};
