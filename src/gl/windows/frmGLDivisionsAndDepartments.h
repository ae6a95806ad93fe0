#pragma once

#include "shared/window/Window.h"

class QTreeWidget;
class QTreeWidgetItem;

// Number and name of a division, or of a department in one.
class frmGLDivisionEntry : public Window {
public:
    frmGLDivisionEntry(const QString& caption, const QString& what, int number = 0, const QString& name = {});

    Entry& Number = Body().Number("fldNumber", "Number (1-98)");
    Entry& Name = Body().Text("fldName", "Name").Size(50);
    std::function<bool()> Store; // says itself why not
};

// The divisions with their departments below them.
class frmGLDivisionsAndDepartments : public Window {
public:
    frmGLDivisionsAndDepartments();

private:
    struct Place {
        int Division, Department; // 0: the division itself
    };
    static Place PlaceOf(const QTreeWidgetItem* item);
    void Fill(Place selected = {});
    void AddDivision();
    void AddDepartment();
    void Change();
    void Delete();

    QTreeWidget* tree;
};
