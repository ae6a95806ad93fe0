#pragma once

#include "shared/report/Pages.h"

class QPainter;
class QRectF;

// Draws one page onto the rectangle of the whole sheet, whatever its resolution.
void PaintReportPage(QPainter& painter, const ReportPages& report, qsizetype page, const QRectF& sheet);
