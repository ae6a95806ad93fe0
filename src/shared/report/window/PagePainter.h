#pragma once

#include "shared/report/Pages.h"

class QPainter;
class QRectF;

// Margins of a printed page in inches.
constexpr double ReportMargin = 0.5;

// Draws one page into the printable rectangle, whatever its resolution.
void PaintReportPage(QPainter& painter, const ReportPages& report, qsizetype page, const QRectF& printable);
