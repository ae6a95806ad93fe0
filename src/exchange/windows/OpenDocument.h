#pragma once

#include "exchange/XmlFile.h"
#include "shared/window/MainWindow.h"

struct OpenedDocument {
    QString File;
    QDateTime Written;
    XmlElement Root;
};
// Lets the user choose an XML document and reads it. What is wrong with it is said after the problem.
std::optional<OpenedDocument> OpenDocument(const QString& title, const QString& caption,
                                           const QString& problem, const QString& name = {});
// A document of another company is taken only when the user wants that.
bool IsForThisCompany(int company, const QString& caption);
// The condition of a menu item: a window at work on its document comes forward, and no other one is opened.
template <class Kind> bool MayOpenAnother() {
    for (Window* window : OpenWindows())
        if (dynamic_cast<Kind*>(window)) {
            BringForward(window);
            return false;
        }
    return true;
}
