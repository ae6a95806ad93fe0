#pragma once

#include "shared/Messages.h"

// Purchasing speaks to the user under this title.
inline const QString POTitle = QStringLiteral("Purchase Order");

inline void Say(const QString& text, int icon = InformationIcon) {
    AppMsgBox(text, icon, POTitle);
}
