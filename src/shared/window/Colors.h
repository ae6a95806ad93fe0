#pragma once

#include <QPalette>

// Colors between those of the desktop's theme, light or dark.
inline QColor Mixed(const QColor& one, const QColor& other, double ofOther) {
    const auto mix = [ofOther](int a, int b) { return int(a + (b - a) * ofOther); };
    return {mix(one.red(), other.red()), mix(one.green(), other.green()), mix(one.blue(), other.blue())};
}

// Red text on a window
inline QColor AlarmColor(const QPalette& colors) {
    return colors.color(QPalette::Window).lightness() < 128 ? QColor(255, 130, 130) : QColor(192, 0, 0);
}
