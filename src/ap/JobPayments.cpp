#include "ap/JobPayments.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/clsControlInfo.h"
#include <map>

namespace {

struct JobCost {
    Money Cost, Paid;
    bool IsPaid = false;
};

} // namespace

int WriteJobPayments(clsAPInvoice& invoice, int check, bool allCosts) {
    std::map<std::array<QString, 3>, JobCost> costs; // by job, category and class
    for (clsAPLine& line : invoice.Lines()) {
        if (line.Job().isEmpty()) continue;
        JobCost& cost = costs[{line.Job(), line.Category(), line.Class().toUpper()}];
        cost.Cost += line.Amount();
        for (const clsAPJCPayment& payment : line.Payments()) {
            if (payment.Check() != check) continue;
            cost.Paid += payment.Amount();
            cost.IsPaid = true;
        }
    }
    int written = 0;
    for (const auto& [key, cost] : costs) {
        if (!cost.IsPaid && !allCosts) continue;
        const auto& [job, category, costClass] = key;
        clsJCDetail detail;
        if (!detail.Read("=", job, category, costClass, invoice.Vendor(), invoice.Invoice())) {
            clsAPVendor vendor;
            vendor.Read("=", invoice.Vendor());
            detail.AddNew();
            detail.Job = job;
            detail.Category = category;
            detail.Class = costClass;
            detail.Vendor = invoice.Vendor();
            detail.Invoice = invoice.Invoice();
            detail.InvoiceDate = invoice.InvoiceDate();
            detail.ProcessingDate = ControlInfo().SysDate();
            detail.Name = vendor.Name();
            detail.ReadOnly = true;
            detail.Amount = cost.Cost;
            detail.Save();
        }
        if (!cost.IsPaid) continue;
        clsJCPayment payment;
        payment.AddNew();
        payment.SetDetail(detail);
        payment.Check = check;
        payment.Amount = cost.Paid;
        payment.ReadOnly = true;
        payment.ToPrint = true;
        if (payment.Save()) ++written;
    }
    return written;
}
