#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A fuzzer is a file that defines these two functions.

/// Valid inputs to begin with, made by our own writers.
std::vector<std::string> samples();

/// Gives an input to its reader. The fuzzer looks for inputs that crash, hang or take much memory; what else
/// must hold is said with LOG_CHECK.
void tryInput(std::string_view input);
