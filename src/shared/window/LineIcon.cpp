#include "shared/window/LineIcon.h"

#include <QPainter>
#include <QPainterPath>

namespace {

QPainterPath Path(const QString& drawing) {
    QPainterPath path;
    const QStringList words = drawing.split(u' ');
    const auto point = [&words](int at) { return QPointF(words[at].toDouble(), words[at + 1].toDouble()); };
    for (int i = 0; i < words.size(); ++i) {
        if (words[i] == u"M") path.moveTo(point(i + 1));
        if (words[i] == u"L") path.lineTo(point(i + 1));
        if (words[i] == u"C") path.cubicTo(point(i + 1), point(i + 3), point(i + 5));
        if (words[i] == u"O") path.addEllipse(point(i + 1), words[i + 3].toDouble(), words[i + 3].toDouble());
        if (words[i] == u"Z") path.closeSubpath();
    }
    return path;
}

} // namespace

QIcon LineIcon(const char* drawing, const QColor& color, int size) {
    const qreal sharpness = qApp->devicePixelRatio();
    QPixmap picture(QSize(size, size) * sharpness);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(picture.width() / 24.0, picture.height() / 24.0);
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPath(Path(QString::fromLatin1(drawing)));
    painter.end();
    picture.setDevicePixelRatio(sharpness);
    return QIcon(picture);
}
