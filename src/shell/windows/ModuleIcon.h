#pragma once

#include <QIcon>

// The drawing that stands for a menu of the main window ("mnuAP"), in the colour given.
QIcon ModuleIcon(const QString& menu, const QColor& color, int size);
