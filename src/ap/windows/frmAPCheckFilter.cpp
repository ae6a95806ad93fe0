#include "ap/windows/frmAPCheckFilter.h"

#include "shared/clsControlInfo.h"
#include "shared/window/FormParts.h"

frmAPCheckFilter::frmAPCheckFilter(APCheckFilter& filter)
    : Window(QStringLiteral("Filter Invoices for Payment")),
      filter(filter), JobOptions{&JobFrame.Option("optJobs0", {}), &JobFrame.Option("optJobs1", {}),
                                 &JobFrame.Option("optJobs2", {})} {
    Vendors.SetList(filter.Vendors);
    Jobs.SetList(filter.Jobs);
    Jobs.Changed = [this] { ShowJobOptions(); };
    if (!filter.Jobs.isEmpty()) JobOptions[filter.JobOption]->SetChecked(true);
    ShowJobOptions();

    for (const auto& [date, option, kind] :
         {std::tuple{&DueDate, &DueBy, APCheckFilter::DueBy},
          std::tuple{&DiscountDate, &DiscountBy, APCheckFilter::DiscountExpiresBy}}) {
        const bool chosen = filter.DateOption == kind;
        option->SetChecked(chosen);
        date->SetDate(chosen ? filter.Date : ControlInfo().SysDate());
        BelongTo(*option, *date);
    }
    AnyDate.SetChecked(filter.DateOption == APCheckFilter::AnyDate);
    OKAndCancel([this] {
        Accept();
        return true;
    });
}

void frmAPCheckFilter::ShowJobOptions() {
    const QString& jobs = Jobs.List();
    const bool several = jobs.contains(u',') || jobs.contains(u'-');
    const QString these = several ? QStringLiteral("these jobs") : QStringLiteral("this job");
    const QString theseOnly = several ? QStringLiteral("THESE jobs") : QStringLiteral("THIS job");
    JobOptions[0]->SetLabel(QStringLiteral("Show invoices for %1 exclusively.").arg(theseOnly));
    JobOptions[1]->SetLabel(
        QStringLiteral("Show invoices for %1 and other jobs to pay only %2.").arg(these, theseOnly));
    JobOptions[2]->SetLabel(
        QStringLiteral("Show invoices for %1 and other jobs to pay %1 AND other jobs.").arg(these));
    for (Entry* option : JobOptions) option->Enable(!jobs.isEmpty());
    if (!jobs.isEmpty() && std::none_of(JobOptions.begin(), JobOptions.end(),
                                        [](const Entry* option) { return option->IsChecked(); }))
        JobOptions[0]->SetChecked(true);
}

void frmAPCheckFilter::Accept() {
    filter.Vendors = Vendors.List();
    filter.Jobs = Jobs.List();
    for (int option = 0; option < 3; ++option)
        if (JobOptions[option]->IsChecked()) filter.JobOption = APCheckFilter::JobOptions(option);
    filter.DateOption = DueBy.IsChecked()        ? APCheckFilter::DueBy
                        : DiscountBy.IsChecked() ? APCheckFilter::DiscountExpiresBy
                                                 : APCheckFilter::AnyDate;
    filter.Date = DueBy.IsChecked() ? DueDate.Date() : DiscountDate.Date();
}
