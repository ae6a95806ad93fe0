#pragma once

#include "shared/report/Pages.h"

// Takes what processes print while it lives, for work that nobody looks at.
class WasteBasket : public ReportDevice {
public:
    WasteBasket() { SetReportDevice(this); }
    ~WasteBasket() override { SetReportDevice(nullptr); }
    void Preview(const std::shared_ptr<const ReportPages>&) override {}
    bool Print(const std::shared_ptr<const ReportPages>&, bool) override { return true; }
};
