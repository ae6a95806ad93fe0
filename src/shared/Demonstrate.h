#pragma once

#include <stdexcept>

// Ends the making of the demonstration company when a step of it failed.
inline void Require(bool done) {
    if (!done) throw std::runtime_error("The demonstration company cannot be created");
}
