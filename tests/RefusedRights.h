#pragma once

// A share on which all files seem to be somebody else's: they can be read, written and renamed, but for as long as this
// lives nobody can change their rights.
struct RefusedRights {
    RefusedRights() { Now = true; }
    ~RefusedRights() { Now = false; }
    static inline bool Now = false;
};
