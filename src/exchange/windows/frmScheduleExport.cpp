#include "exchange/Schedule.h"
#include "exchange/clsSkein.h"
#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"
#include <QDir>
#include <QFile>

namespace {

// Sends jobs, or what is ordered for them, to the scheduling program.
class ScheduleExport : public Window {
public:
    ScheduleExport(const QString& caption, bool fromOrders) : Window(caption), fromOrders(fromOrders) {
        SetDefault(Button("btnExport", QStringLiteral("Export"), [this] { Export(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Export() {
        const XmlElement document =
            fromOrders ? OrdersForSchedule(Jobs.List()) : JobsForSchedule(Jobs.List());
        if (fromOrders && document.Children.isEmpty()) {
            const bool isOne = !Jobs.List().contains(u',') && !Jobs.List().contains(u'-');
            Message(Jobs.List().isEmpty()
                        ? QStringLiteral("There are no issued purchase orders with activities.")
                        : QStringLiteral("There are no issued purchase orders for the requested job%1.")
                              .arg(isOne ? QString() : QStringLiteral("s")));
            if (Jobs.List().isEmpty()) Close();
            return;
        }
        const QString file = ChooseFileToWrite(
            QStringLiteral("Send Information to Scheduling"), QStringLiteral("XML (*.xml);;All files (*.*)"),
            QDir::homePath() + u'/' + clsSkeinActivity::MakeExportFileName());
        if (file.isEmpty() ||
            (QFile::exists(file) &&
             !AskCarefully(
                 QStringLiteral("%1 already exists.\nReplace it?").arg(QDir::toNativeSeparators(file)))))
            return;
        if (QString problem; !WriteXml(file, document, problem)) {
            Message(QStringLiteral("Export failed.\n\n") + problem);
            return;
        }
        Message(QStringLiteral("Export completed normally."));
        Close();
    }

    const bool fromOrders;
    RangeButton& Jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

class frmJCExport : public ScheduleExport {
public:
    frmJCExport() : ScheduleExport(QStringLiteral("Export to Skein Scheduling"), false) {}
};
class frmPOExport : public ScheduleExport {
public:
    frmPOExport() : ScheduleExport(QStringLiteral("Purchase Order: Export to Schedule"), true) {}
};

const Command jobs("mnuJCExport", [] { OpenWindow<frmJCExport>(); });
const Command orders("mnuPOExport", [] { OpenWindow<frmPOExport>(); });

} // namespace
