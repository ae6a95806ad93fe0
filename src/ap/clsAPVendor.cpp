#include "ap/clsAPVendor.h"

#include "shared/clsControlInfo.h"

void clsAPVendor::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor"});
    layout.Index("ByName", {"Name"});
}

QDate clsAPVendor::DefaultDate(const QDate& invoiceDate, Term term) const {
    const QDate from = invoiceDate.isValid() ? invoiceDate : ControlInfo().SysDate();
    const int days = term == DiscountTerm ? DaysForDiscount() : DaysForPayment();
    const int day = term == DiscountTerm ? DiscountExpires() : PaymentDue();
    if (!from.isValid() || (days == 0 && day == 0)) return from;
    if (days > 0) return from.addDays(days);
    return NextDayOfMonth(from, day);
}

Money clsAPVendor::GLI(Money netAmount, const QDate& invoiceDate) const {
    const QDate expires = GeneralLiabInsuranceExpires();
    if (expires.isValid() && expires >= invoiceDate) return {};
    return netAmount.Times(GLIWithholdingRate() / 100, 4);
}

Money clsAPVendor::WorkersComp(Money netAmount, const QDate& invoiceDate) const {
    const QDate expires = WorkersCompCertificateExpires();
    if (expires.isValid() && expires >= invoiceDate) return {};
    return netAmount.Times(WCLaborPercentage() / 100 * WCWithholdingRate() / 100, 4);
}
