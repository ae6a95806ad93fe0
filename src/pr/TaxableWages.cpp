#include "pr/TaxableWages.h"

#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTax.h"
#include "pr/clsPRTimeCardHeader.h"

TaxableWages::TaxableWages(clsPRTimeCardHeader& card, clsPRTax& tax, Sums sums)
    : pay(card.TotalPay() - card.UndistributedPay[ThisCard]() - card.NontaxableOtherPay[ThisCard]()),
      deferred(card.x401k[ThisCard]()), taxedDeferrals(Taxes::FICA | Taxes::Medicare | Taxes::FUTA) {
    Money deferredThisYear = card.x401k[YearToDate]();
    if (sums == OfEarlierCards) deferredThisYear += deferred;
    aboveLimit = std::clamp(deferredThisYear - tax.Federal401kCutoff(), Money(), std::max(deferred, Money()));

    clsPRStateTax state(card.DataFile());
    if (state.Read("=", card.State())) {
        if (state.Tax401k()) taxedDeferrals |= Taxes::State;
        if (state.SUT401k()) taxedDeferrals |= Taxes::SUTA;
        if (state.SDI401k()) taxedDeferrals |= Taxes::SDI;
    }

    clsPRDeductionDetail details(card.DataFile());
    clsPRDeduction item(card.DataFile());
    for (clsPRDeductionDetail& detail : Each(details, "PrimaryKey", card.Employee(), card.Process()))
        if (item.Read("=", detail.Deduction(), detail.State()))
            items.append({item.Func(), item.TaxBits(), item.AddTaxBits(), detail.TotalAmount()});
}

Money TaxableWages::Of(Taxes::Bits tax) const {
    Money wages = pay;
    if (tax == Taxes::Federal)
        wages += aboveLimit - deferred;
    else if (!(taxedDeferrals & tax))
        wages -= deferred;
    for (const Item& item : items) {
        if (item.Taxable & tax) continue;
        // Pay that no tax counts is left out above, deferrals are told by the card, and what the employer
        // contributes is no pay.
        const bool lowers =
            item.Func == u"MP" ? item.Taxable != 0 : item.Func == u"MD" && !(item.AddTax & Taxes::x401k);
        if (lowers) wages -= item.Amount;
    }
    return wages;
}

Money TaxableWages::AddedTo(Taxes::Bits tax) const {
    Money added;
    for (const Item& item : items)
        if (item.Func != u"MP" && item.AddTax == tax) added += item.Amount;
    return added;
}
