#include "shared/data/Value.h"

qint64 Value::ToInt() const {
    switch (content.index()) {
    case 1:
        return std::get<qint64>(content);
    case 2:
        return qint64(std::get<double>(content));
    case 3:
        return std::get<QString>(content).trimmed().toLongLong();
    default:
        return 0;
    }
}

double Value::ToDouble() const {
    switch (content.index()) {
    case 1:
        return double(std::get<qint64>(content));
    case 2:
        return std::get<double>(content);
    case 3:
        return std::get<QString>(content).trimmed().toDouble();
    default:
        return 0;
    }
}

QString Value::ToText() const {
    switch (content.index()) {
    case 1:
        return QString::number(std::get<qint64>(content));
    case 2:
        return QString::number(std::get<double>(content), 'g', 15);
    case 3:
        return std::get<QString>(content);
    default:
        return {};
    }
}
