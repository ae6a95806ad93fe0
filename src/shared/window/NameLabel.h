#pragma once

#include <QLabel>

// A text that is cut short ends in "…" and stands whole in its tip.
class NameLabel : public QLabel {
public:
    using QLabel::QLabel;

protected:
    void paintEvent(QPaintEvent* event) override;
};
