#pragma once

#include <iostream>

#include "platform/linux/system/kept_file.h"

/// What facts.json says of the simulated PC, or else what an ordinary one is like. Null when no PC is named:
/// the real machine is asked then.
namespace platform {

Json simulatedFact(const char* name);
/// T() when the fact is missing or of another kind.
template <class T>
T simulatedFact(const char* name) {
    const Json fact = simulatedFact(name);
    try {
        return fact.is_null() ? T() : fact.get<T>();
    } catch (const Json::exception& error) {
        std::cerr << "simulated PC: facts.json, " << name << ": " << error.what() << '\n';
        return T();
    }
}

/// The simulated fact, or else what `real` answers.
template <class Real>
auto factOr(const char* name, Real real) -> decltype(real()) {
    return simulatedFact(name).is_null() ? real() : simulatedFact<decltype(real())>(name);
}

}  // namespace platform
