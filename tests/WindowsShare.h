#pragma once

#include <functional>

// For as long as this lives files are renamed as on a Windows share (SMB) where colleagues have them all open: a renaming
// over a file fails, and takes that file away.
struct WindowsShare {
    explicit WindowsShare(int renamings = -1) {
        Now = true;
        Left = renamings;
    }
    ~WindowsShare() {
        Now = false;
        Meanwhile = {};
        Kept = nullptr;
    }
    static inline bool Now = false;
    static inline int Left = -1;                   // the program dies when it has renamed so many files
    static inline std::function<void()> Meanwhile; // what a colleague does just before the next renaming
    static inline const char* Kept = nullptr;      // the end of a name: a program keeps that file for itself
};
