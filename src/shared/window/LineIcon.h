#pragma once

#include <QIcon>

// A drawing in lines on a field of 24 by 24, the style of all icons: M move to, L line to, C curve through
// two points, O circle with its radius, Z close.
QIcon LineIcon(const char* drawing, const QColor& color, int size);
