#include "ap/JobPayments.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/clsControlInfo.h"

std::map<APJobCostKey, APJobCost> JobCostsOf(clsAPInvoice& invoice) {
    std::map<APJobCostKey, APJobCost> costs;
    for (clsAPLine& line : invoice.Lines()) {
        if (line.Job().isEmpty()) continue;
        APJobCost& cost = costs[{line.Job(), line.Category(), line.Class().toUpper()}];
        cost.Amount += line.Amount();
        for (const clsAPJCPayment& payment : line.Payments()) cost.Paid[payment.Check()] += payment.Amount();
    }
    return costs;
}

bool ReadJobCost(clsJCDetail& detail, const APJobCostKey& key, const clsAPInvoice& invoice) {
    if (detail.Read("=", key.Job, key.Category, key.Class, invoice.Vendor(), invoice.Invoice())) return true;
    detail.AddNew();
    detail.Job = key.Job;
    detail.Category = key.Category;
    detail.Class = key.Class;
    detail.Vendor = invoice.Vendor();
    detail.Invoice = invoice.Invoice();
    detail.InvoiceDate = invoice.InvoiceDate();
    detail.ProcessingDate = ControlInfo().SysDate();
    detail.ReadOnly = true;
    return false;
}

int WriteJobPayments(clsAPInvoice& invoice, int check, bool allCosts) {
    int written = 0;
    for (const auto& [key, cost] : JobCostsOf(invoice)) {
        const auto paid = cost.Paid.find(check);
        if (paid == cost.Paid.end() && !allCosts) continue;
        clsJCDetail detail;
        if (!ReadJobCost(detail, key, invoice)) {
            clsAPVendor vendor;
            vendor.Read("=", invoice.Vendor());
            detail.Name = vendor.Name();
            detail.Amount = cost.Amount;
            detail.Save();
        }
        if (paid == cost.Paid.end()) continue;
        clsJCPayment payment;
        payment.AddNew();
        payment.SetDetail(detail);
        payment.Check = check;
        payment.Amount = paid->second;
        payment.ReadOnly = true;
        payment.ToPrint = true;
        if (payment.Save()) ++written;
    }
    return written;
}
