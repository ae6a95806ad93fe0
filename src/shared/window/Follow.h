#pragma once

#include <QString>

// What a corrected code or date had brought into a field or a cell gives way to what the new one brings; anything
// else was typed, and stays.
template <class Typed> void Follow(Typed& field, const QString& former, const QString& present) {
    if (field.Text().trimmed() == former.trimmed()) field.SetText(present);
}
