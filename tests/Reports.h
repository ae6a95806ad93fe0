#pragma once

#include "shared/report/clsReport.h"
#include <gtest/gtest.h>

// Takes the reports of a test as plain text instead of showing or printing them.
class ReportTray : public ReportDevice {
public:
    ReportTray() { SetReportDevice(this); }
    ~ReportTray() override { SetReportDevice(nullptr); }
    void Preview(const std::shared_ptr<const ReportPages>& report) override { Shown << report->PlainText(); }
    bool Print(const std::shared_ptr<const ReportPages>& report, bool askForPrinter) override {
        Printed << report->PlainText();
        AskedForPrinter = askForPrinter;
        return true;
    }

    QStringList Shown, Printed;
    bool AskedForPrinter = false;
};
