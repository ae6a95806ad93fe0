#pragma once

#include "shared/report/Pages.h"

// Shows reports in preview windows and sends them to printers. The program makes one at its start.
class ReportDesk : public ReportDevice {
public:
    ReportDesk() { SetReportDevice(this); }
    ~ReportDesk() override { SetReportDevice(nullptr); }
    bool HasPrinter() const override;
    void Preview(const std::shared_ptr<const ReportPages>& report) override;
    bool Print(const std::shared_ptr<const ReportPages>& report, bool askForPrinter) override;
};

// False when the file could not be written; the reason tells why.
bool SaveReportAsPdf(const ReportPages& report, const QString& path, QString* reason = nullptr);
