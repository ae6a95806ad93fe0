#include "shared/report/window/ReportPreview.h"

#include "shared/Messages.h"
#include "shared/data/Files.h"
#include "shared/report/window/PagePainter.h"
#include "shared/window/MainWindow.h"
#include <QAbstractPrintDialog>
#include <QDialog>
#include <QDir>
#include <QFile>
#include <QFileDialog>
#include <QFileInfo>
#include <QLibrary>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPageLayout>
#include <QPageSize>
#include <QPainter>
#include <QPdfWriter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QScrollBar>
#include <QSpinBox>
#include <QToolBar>
#include <malloc.h>

namespace {

constexpr double PaperWidth = 8.5, PaperHeight = 11; // inches
constexpr double ScreenDots = 96;                    // an inch at 100%
constexpr int PageGap = 12;
constexpr double Zooms[]{0.5, 0.75, 1, 1.25, 1.5, 2, 3};

// The whole sheet: places are measured from its corner, whatever part of it a printer leaves white. The margins move
// nothing, but many printers refuse smaller ones than their own.
QPageLayout PaperOf(const ReportPages& report) {
    constexpr double inch = 72;
    QPageLayout paper(QPageSize(QPageSize::Letter),
                      report.Landscape ? QPageLayout::Landscape : QPageLayout::Portrait,
                      QMarginsF(inch, inch, inch, inch));
    paper.setMode(QPageLayout::FullPageMode);
    return paper;
}

// Before the print dialog, in which the user may choose otherwise.
void Prepare(QPrinter& printer, const ReportPages& report) {
    printer.setPageLayout(PaperOf(report));
    if (report.IsForm) printer.setDuplex(QPrinter::DuplexNone); // the next page may be for somebody else
}

const QString NotSaved = QStringLiteral("The report was not saved.\n\n");

enum class Drawn { Whole, Cancelled, Failed };

// Of the print server's library, which Qt uses too; null without it
template <class Function> Function* PrintServer(const char* name) {
    return reinterpret_cast<Function*>(QLibrary::resolve(QStringLiteral("cups"), 2, name));
}

// Qt can't abort a print run: when it ends, what is drawn goes to the print server. So there is none at that moment.
void Discard(QPainter& painter) {
    static const auto setServer = PrintServer<void(const char*)>("cupsSetServer");
    if (setServer) setServer("/dev/null");
    painter.end();
    if (setServer) setServer(nullptr); // the user's own one again
}

template <class Device>
Drawn DrawPages(Device& device, const ReportPages& report, qsizetype first, qsizetype last) {
    QPainter painter;
    if (!painter.begin(&device)) return Drawn::Failed;
    // What is drawn gets printed, as a check: once that is all, it is too late to cancel.
    Progress progress(QStringLiteral("Printing %1").arg(report.Title), int(last - first) + 1, last > first);
    const QRectF sheet = device.pageLayout().fullRectPixels(device.resolution());
    for (qsizetype page = first; page <= last; ++page) {
        if (page > first && !device.newPage()) return Drawn::Failed;
        PaintReportPage(painter, report, page, sheet);
        if (progress.Advance() || page == last) continue;
        if constexpr (std::is_same_v<Device, QPrinter>) Discard(painter);
        return Drawn::Cancelled;
    }
    return painter.end() ? Drawn::Whole : Drawn::Failed;
}

// Qt hands the pages to the print server and doesn't tell when that refuses them.
bool IsRefused(const QPrinter& printer) {
    if (printer.outputFormat() != QPrinter::NativeFormat || !printer.outputFileName().isEmpty()) return false;
    static const auto lastAnswer = PrintServer<int()>("cupsLastError");
    constexpr int firstError = 0x400; // IPP, RFC 8011
    return lastAnswer && lastAnswer() >= firstError;
}

// The reason tells why it failed.
Drawn DrawPdf(const QString& path, const QPageLayout& paper, const ReportPages& report, qsizetype first,
              qsizetype last, QString& reason) {
    WholeFile file(path);
    Drawn drawn = Drawn::Failed;
    if (file.open(QFile::WriteOnly)) {
        QPdfWriter writer(&file);
        writer.setTitle(report.Title);
        writer.setCreator(ProgramTitle);
        writer.setPageLayout(paper);
        writer.setResolution(600);
        drawn = DrawPages(writer, report, first, last);
        if (drawn == Drawn::Failed) reason = QStringLiteral("The disk may be full."); // it took no more
    }
    if (drawn == Drawn::Whole && !file.Commit()) drawn = Drawn::Failed;
    if (drawn == Drawn::Failed && reason.isEmpty()) reason = file.errorString();
    return drawn;
}

bool PrintOn(QPrinter& printer, const ReportPages& report) {
    // The print dialog brings back the printer's own paper. With many drivers that is A4, which nobody has chosen.
    const QPageSize paper = printer.pageLayout().pageSize();
    if (paper.id() == QPageSize::A4 && paper == QPrinterInfo(printer).defaultPageSize())
        printer.setPageSize(QPageSize(QPageSize::Letter));
    const qsizetype end = report.Pages.size() - 1, first = std::max(printer.fromPage() - 1, 0),
                    last = printer.toPage() > 0 ? std::min<qsizetype>(printer.toPage() - 1, end) : end;
    Drawn drawn;
    QString reason;
    if (printer.outputFormat() == QPrinter::PdfFormat) { // "Print to File", of which Qt tells no failure
        drawn = DrawPdf(printer.outputFileName(), printer.pageLayout(), report, first, last, reason);
        reason.prepend(NotSaved);
    } else {
        printer.setDocName(report.Title); // tells one check from the next in the printer's list
        drawn = DrawPages(printer, report, first, last);
        if (drawn == Drawn::Whole && IsRefused(printer)) drawn = Drawn::Failed;
        reason = QStringLiteral("The report could not be printed. Please check the printer.");
    }
    if (drawn == Drawn::Failed) AppMsgBox(reason, ExclamationIcon, report.Title);
    return drawn == Drawn::Whole && first == 0 && last == end;
}

// The pages one below the other. Only those in sight are drawn.
class PageView : public QAbstractScrollArea {
public:
    explicit PageView(std::shared_ptr<const ReportPages> pages) : report(std::move(pages)) {
        viewport()->setBackgroundRole(QPalette::Dark);
        verticalScrollBar()->setSingleStep(40);
        horizontalScrollBar()->setSingleStep(40);
        connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] { PageChanged(); });
    }

    double Zoom() const { return zoom; }
    void SetZoom(double factor) {
        fitsWidth = false;
        Arrange(factor);
    }
    void FitWidth(double atMost = 4) {
        widest = atMost;
        fitsWidth = true;
        Arrange(std::min(widest, (viewport()->width() - 2 * PageGap) / (Paper().width() / zoom)));
    }
    qsizetype Page() const {
        return std::min<qsizetype>(int((verticalScrollBar()->value() + viewport()->height() / 3) / Step()),
                                   report->Pages.size() - 1);
    }
    void GoTo(qsizetype page) {
        verticalScrollBar()->setValue(
            int(double(std::clamp<qsizetype>(page, 0, report->Pages.size() - 1)) * Step()));
    }
    std::function<void()> PageChanged = [] {};

protected:
    void resizeEvent(QResizeEvent*) override {
        if (fitsWidth)
            FitWidth(widest);
        else
            Arrange(zoom);
    }
    void wheelEvent(QWheelEvent* event) override {
        if (event->modifiers() & Qt::ControlModifier)
            SetZoom(zoom * (event->angleDelta().y() > 0 ? 1.1 : 1 / 1.1));
        else
            QAbstractScrollArea::wheelEvent(event);
        PageChanged();
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(viewport());
        painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
        const QSizeF paper = Paper();
        const int top = verticalScrollBar()->value();
        const double left = std::max(PageGap - double(horizontalScrollBar()->value()),
                                     (viewport()->width() - paper.width()) / 2);
        for (qsizetype page = qsizetype(top / Step()); page < report->Pages.size(); ++page) {
            const QRectF sheet(QPointF(left, PageGap + double(page) * Step() - top), paper);
            if (sheet.top() > viewport()->height()) break;
            painter.fillRect(sheet, Qt::white);
            PaintReportPage(painter, *report, page, sheet);
        }
    }

private:
    QSizeF Paper() const {
        const QSizeF inches(PaperWidth, PaperHeight);
        return (report->Landscape ? inches.transposed() : inches) * ScreenDots * zoom;
    }
    double Step() const { return Paper().height() + PageGap; }
    // The place in the report stays, whatever the size of its pages.
    void Arrange(double factor) {
        const double place = verticalScrollBar()->value() / Step();
        zoom = std::clamp(factor, 0.25, 4.0);
        verticalScrollBar()->setPageStep(viewport()->height());
        verticalScrollBar()->setRange(
            0, std::max(0, int(double(report->Pages.size()) * Step()) + PageGap - viewport()->height()));
        horizontalScrollBar()->setPageStep(viewport()->width());
        horizontalScrollBar()->setRange(
            0, std::max(0, int(Paper().width()) + 2 * PageGap - viewport()->width()));
        verticalScrollBar()->setValue(int(place * Step()));
        viewport()->update();
    }

    std::shared_ptr<const ReportPages> report;
    double zoom = 1;
    bool fitsWidth = true;
    double widest = 1.25; // until the user asks for the page's width
};

class frmReport : public QWidget {
public:
    explicit frmReport(const std::shared_ptr<const ReportPages>& pages)
        : report(pages), view(new PageView(pages)) {
        setWindowTitle(report->Title);
        setObjectName(QStringLiteral("frmReport"));
        setAttribute(Qt::WA_DeleteOnClose);
        // A long report takes hundreds of megabytes. The program would keep them, and other users' books leave the memory.
        connect(view, &QObject::destroyed, [] { malloc_trim(0); });
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        layout->addWidget(MakeBar());
        layout->addWidget(view);
        view->PageChanged = [this] { ShowPlace(); };
        view->setFocus();
        resize(900, 700);
        ShowPlace();
    }

protected:
    void resizeEvent(QResizeEvent*) override { ShowPlace(); }

private:
    QToolBar* MakeBar() {
        auto* bar = new QToolBar;
        bar->setToolButtonStyle(Qt::ToolButtonTextOnly);
        const auto add = [&](const char* name, const QString& text, const QKeySequence& key,
                             const QString& hint, auto work) {
            QAction* action = bar->addAction(text, this, work);
            action->setObjectName(QLatin1String(name));
            action->setShortcut(key);
            action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
            action->setToolTip(
                key.isEmpty() ? hint
                              : QStringLiteral("%1 (%2)").arg(hint, key.toString(QKeySequence::NativeText)));
            addAction(action);
        };
        add("btnPrint", QStringLiteral("Print…"), QKeySequence::Print, QStringLiteral("Print the report"),
            [this] { Print(); });
        add("btnSave", QStringLiteral("Save as PDF…"), QKeySequence::Save,
            QStringLiteral("Save the report as a PDF file"), [this] { Save(); });
        bar->addSeparator();
        add("btnFirst", QStringLiteral("|◀"), QKeySequence(Qt::CTRL | Qt::Key_Home),
            QStringLiteral("First page"), [this] { view->GoTo(0); });
        add("btnPrevious", QStringLiteral("◀"), QKeySequence(Qt::CTRL | Qt::Key_PageUp),
            QStringLiteral("Previous page"), [this] { view->GoTo(view->Page() - 1); });
        page = new QSpinBox;
        page->setObjectName(QStringLiteral("fldPage"));
        page->setRange(1, int(report->Pages.size()));
        page->setSuffix(QStringLiteral(" of %1").arg(report->Pages.size()));
        page->setToolTip(QStringLiteral("Page"));
        page->setKeyboardTracking(false);
        connect(page, &QSpinBox::valueChanged, this, [this](int number) { view->GoTo(number - 1); });
        bar->addWidget(page);
        add("btnNext", QStringLiteral("▶"), QKeySequence(Qt::CTRL | Qt::Key_PageDown),
            QStringLiteral("Next page"), [this] { view->GoTo(view->Page() + 1); });
        add("btnLast", QStringLiteral("▶|"), QKeySequence(Qt::CTRL | Qt::Key_End),
            QStringLiteral("Last page"), [this] { view->GoTo(report->Pages.size()); });
        bar->addSeparator();
        zoom = new QComboBox;
        zoom->setObjectName(QStringLiteral("fldZoom"));
        zoom->setToolTip(QStringLiteral("Zoom (Ctrl and mouse wheel)"));
        zoom->addItem(QStringLiteral("Page width"), 0.0);
        for (double factor : Zooms) zoom->addItem(QStringLiteral("%1%").arg(factor * 100), factor);
        connect(zoom, &QComboBox::activated, this, [this] {
            const double factor = zoom->currentData().toDouble();
            if (factor > 0)
                view->SetZoom(factor);
            else
                view->FitWidth();
            view->setFocus();
        });
        bar->addWidget(zoom);
        bar->addSeparator();
        add("btnClose", QStringLiteral("Close"), QKeySequence(Qt::Key_Escape),
            QStringLiteral("Close the report"), [this] { Leave(); });
        return bar;
    }
    void ShowPlace() {
        const QSignalBlocker still(page);
        page->setValue(int(view->Page()) + 1);
    }
    void Leave() {
        if (auto* frame = qobject_cast<QMdiSubWindow*>(parentWidget()))
            frame->close();
        else
            close();
    }
    void Print() {
        QPrinter printer(QPrinter::HighResolution);
        Prepare(printer, *report);
        QPrintDialog dialog(&printer, this);
        dialog.setOption(QAbstractPrintDialog::PrintPageRange);
        dialog.setMinMax(1, int(report->Pages.size()));
        if (dialog.exec() == QDialog::Accepted) PrintOn(printer, *report);
    }
    void Save() {
        QString path = QFileDialog::getSaveFileName(this, QStringLiteral("Save as PDF"),
                                                    report->Title.simplified().replace(u'/', u'-') +
                                                        QStringLiteral(".pdf"),
                                                    QStringLiteral("PDF files (*.pdf)"));
        if (path.isEmpty()) return;
        if (const QString ending = QStringLiteral(".pdf"); !path.endsWith(ending, Qt::CaseInsensitive)) {
            path += ending; // the dialog has asked for the name without it
            if (QFileInfo::exists(path) &&
                !AskCarefully(
                    QStringLiteral("%1 already exists.\nReplace it?").arg(QDir::toNativeSeparators(path)),
                    windowTitle()))
                return;
        }
        if (QString reason; !SaveReportAsPdf(*report, path, &reason))
            AppMsgBox(NotSaved + reason, ExclamationIcon, windowTitle());
    }

    std::shared_ptr<const ReportPages> report;
    PageView* view;
    QSpinBox* page = nullptr;
    QComboBox* zoom = nullptr;
};

} // namespace

void ReportDesk::Preview(const std::shared_ptr<const ReportPages>& report) {
    auto* window = new frmReport(report);
    QWidget* modal = QApplication::activeModalWidget();
    if (modal) { // the main window waits for it and could not be used
        window->setParent(modal, Qt::Window);
        window->show();
    } else if (WorkArea()) {
        WorkArea()->addSubWindow(window)->showMaximized();
    } else {
        window->showMaximized();
    }
}

bool ReportDesk::HasPrinter() const {
    return QPrinter().outputFormat() != QPrinter::PdfFormat;
}

bool ReportDesk::Print(const std::shared_ptr<const ReportPages>& report, bool askForPrinter) {
    QPrinter printer(QPrinter::HighResolution);
    if (!HasPrinter()) {
        Preview(report);
        ShowStatus(QStringLiteral("There is no printer: %1 is shown instead.").arg(report->Title));
        return false;
    }
    Prepare(printer, *report);
    if (askForPrinter) {
        const AskPointer ask;
        QPrintDialog dialog(&printer, QApplication::activeWindow());
        if (dialog.exec() != QDialog::Accepted) return false;
    }
    return PrintOn(printer, *report);
}

bool SaveReportAsPdf(const ReportPages& report, const QString& path, QString* reason) {
    QString why;
    const Drawn drawn = DrawPdf(path, PaperOf(report), report, 0, report.Pages.size() - 1, why);
    if (reason) *reason = why;
    return drawn != Drawn::Failed;
}
