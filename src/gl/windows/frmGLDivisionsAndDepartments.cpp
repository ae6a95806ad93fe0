#include "gl/windows/frmGLDivisionsAndDepartments.h"

#include "gl/GLChart.h"
#include "gl/clsGLDivision.h"
#include "shared/window/MainWindow.h"
#include <QShortcut>

namespace {

const QString Division = QStringLiteral("division"), Department = QStringLiteral("department");

QTreeWidgetItem* Node(int division, int department, const QString& name) {
    auto* item = new QTreeWidgetItem(
        QStringList{QStringLiteral("%1 - %2").arg(department ? department : division).arg(name)});
    item->setData(0, Qt::UserRole, division);
    item->setData(0, Qt::UserRole + 1, department);
    item->setData(0, Qt::UserRole + 2, name);
    return item;
}

QString NameOf(const QTreeWidgetItem* item) {
    return item->data(0, Qt::UserRole + 2).toString();
}

} // namespace

frmGLDivisionEntry::frmGLDivisionEntry(const QString& caption, const QString& what, int number,
                                       const QString& name)
    : Window(caption) {
    Number.Size(2).As([](const QString& typed) {
        return typed.isEmpty() ? typed : QString::number(std::clamp<qint64>(DigitsToNumber(typed), 1, 98));
    });
    if (number) Number.SetText(QString::number(number));
    Name.SetText(name);
    OKAndCancel([this, what] {
        if (Number.IsBlank()) {
            return Refuse(QStringLiteral("Please assign a number to this %1.").arg(what), Number);
        }
        if (Name.IsBlank()) {
            return Refuse(QStringLiteral("Please give this %1 a name.").arg(what), Name);
        }
        if (Store()) return true;
        Number.Focus();
        return false;
    });
}

frmGLDivisionsAndDepartments::frmGLDivisionsAndDepartments()
    : Window(QStringLiteral("General Ledger Divisions and Departments")), tree(new QTreeWidget(this)) {
    tree->setObjectName(QStringLiteral("treDivisions"));
    tree->setHeaderHidden(true);
    tree->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    Body().AddGrowing(tree);
    connect(tree, &QTreeWidget::itemActivated, this, [this] { Change(); });
    for (const auto& [key, work] : {std::pair(Qt::Key_F2, &frmGLDivisionsAndDepartments::Change),
                                    std::pair(Qt::Key_Delete, &frmGLDivisionsAndDepartments::Delete)})
        connect(new QShortcut(key, tree, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
                work);
    Button("btnAddDivision", QStringLiteral("Add D&ivision"), [this] { AddDivision(); });
    Button("btnAddDepartment", QStringLiteral("Add D&epartment"), [this] { AddDepartment(); });
    ExitButton("btnExit", QStringLiteral("Exit"));
    Fill();
}

frmGLDivisionsAndDepartments::Place frmGLDivisionsAndDepartments::PlaceOf(const QTreeWidgetItem* item) {
    if (!item) return {};
    return {item->data(0, Qt::UserRole).toInt(), item->data(0, Qt::UserRole + 1).toInt()};
}

void frmGLDivisionsAndDepartments::Fill(Place selected) {
    tree->clear();
    clsGLDivision row;
    for (const clsGLDivision& division : Each(row)) {
        QTreeWidgetItem* item = Node(division.Division(), 0, division.Name());
        tree->addTopLevelItem(item);
        item->setExpanded(true);
        for (const GLDepartmentItem& department : division.Departments())
            if (department.Department)
                item->addChild(Node(division.Division(), department.Department, department.Name));
    }
    for (QTreeWidgetItemIterator item(tree); *item; ++item)
        if (const Place place = PlaceOf(*item);
            place.Division == selected.Division && place.Department == selected.Department)
            tree->setCurrentItem(*item);
}

void frmGLDivisionsAndDepartments::AddDivision() {
    frmGLDivisionEntry entry(QStringLiteral("Add a division"), Division);
    entry.Store = [&entry] { return AddGLDivision(int(entry.Number.Number()), entry.Name.Text()); };
    if (entry.Run()) Fill({int(entry.Number.Number())});
}

void frmGLDivisionsAndDepartments::AddDepartment() {
    const QTreeWidgetItem* parent = tree->currentItem();
    if (!parent) return;
    if (parent->parent()) parent = parent->parent();
    const int division = PlaceOf(parent).Division;
    frmGLDivisionEntry entry(QStringLiteral("Add a department to %1").arg(parent->text(0)), Department);
    entry.Store = [&] { return AddGLDepartment(division, int(entry.Number.Number()), entry.Name.Text()); };
    if (entry.Run()) Fill({division, int(entry.Number.Number())});
}

void frmGLDivisionsAndDepartments::Change() {
    const QTreeWidgetItem* item = tree->currentItem();
    if (!item) return;
    const auto [division, department] = PlaceOf(item);
    frmGLDivisionEntry entry(QStringLiteral("Change %1").arg(item->text(0)),
                             department ? Department : Division, department ? department : division,
                             NameOf(item));
    entry.Store = [&, division = division, department = department] {
        const int number = int(entry.Number.Number());
        return department ? ChangeGLDepartment(division, department, number, entry.Name.Text())
                          : ChangeGLDivision(division, number, entry.Name.Text());
    };
    if (!entry.Run()) return;
    const int number = int(entry.Number.Number());
    Fill(department ? Place{division, number} : Place{number});
}

void frmGLDivisionsAndDepartments::Delete() {
    const QTreeWidgetItem* item = tree->currentItem();
    if (!item) return;
    const auto [division, department] = PlaceOf(item);
    clsGLDivision parent;
    clsGLDepartment child;
    parent.Division = child.Division = short(division);
    child.Department = short(department);
    const QString question =
        department ? QStringLiteral("Are you sure you want to delete Department %1-%2?")
                         .arg(division)
                         .arg(item->text(0))
                   : QStringLiteral("Are you sure you want to delete Division %1 and all its departments?")
                         .arg(item->text(0));
    // The deletion itself refuses what accounts are assigned to.
    const bool isUsed = department ? child.HasAccounts() : parent.HasAccounts();
    if (!isUsed && !AskCarefully(question)) return;
    if (department ? DeleteGLDepartment(division, department) : DeleteGLDivision(division))
        Fill(department ? Place{division} : Place{});
}

static const Command divisions("mnuGLDivisions", [] { OpenWindow<frmGLDivisionsAndDepartments>(); });
