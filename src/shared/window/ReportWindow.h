#pragma once

#include "shared/window/Selection.h"
#include "shared/window/Window.h"
#include <QPushButton>

class clsReport;

// The choices for a report, with "Preview", "&Print" and "Exit". The body holds the choices.
//
//     class frmAPVendorInfo : public ReportWindow {
//         frmAPVendorInfo() : ReportWindow("AP Vendor Information") {}
//         RangeButton& Vendors = Body().Range("btnVendors", "All &Vendors", Codes::Vendors);
//         void Print(int destination) override {
//             clsReport report;
//             InitReport(report, "apvendor.rpt");
//             Select(report, "{AP Vendors.Vendor}", Vendors.List());
//             Run(report, destination);
//         }
//     };
class ReportWindow : public Window {
public:
    explicit ReportWindow(const QString& caption);
    bool IsAtRest() override { return true; }

protected:
    virtual void Print(int destination) = 0; // clsReport::Window or clsReport::Printer

    static Entry& Box(Form& form, const char* name, const char* caption, bool isChecked = false);
    // Adds to the report's selection: a range list, empty for all, or any condition.
    static void Select(clsReport& report, const char* field, const QString& list, int width = 6);
    static void Select(clsReport& report, const QString& condition);
    static QString Between(const char* field, const QDate& first, const QDate& last); // such a condition
    using Window::Run;
    static bool Run(clsReport& report, int destination);

    QPushButton *btnPreview, *btnPrint, *btnExit;
};

// A button that lets the user choose codes and shows which: "All Vendors", then "Vendors: 1, 5-9", shortened
// to its width. The whole list stands in its tip.
class RangeButton : public QPushButton {
public:
    RangeButton(QWidget* parent, const QString& all) : QPushButton(all, parent), all(all) {}

    const QString& List() const { return list; } // "" for all
    void SetList(const QString& newList);
    QString ChosenText() const; // "Vendors 1, 5-9" for the head of a report; "" for all
    std::function<void()> Changed;
    QString Before; // what stands before the list, when that is not the caption without "All"

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void FitCaption();
    QString all, list;
};
