#include "shared/window/Selection.h"

#include "shared/values/RangeList.h"
#include "shared/window/CodeTree.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include <QDialog>
#include <QFileDialog>
#include <QFileInfo>
#include <QScopedValueRollback>

namespace {

struct Kind {
    Codes Code;
    const char* Caption;
    const char* Heading;
    int Width;
};
const Kind Kinds[] = {
    {Codes::Jobs, "Jobs", "Job", 6},
    {Codes::Categories, "Categories", "Category", 6},
    {Codes::Classes, "Classes", "Class", 1},
    {Codes::Projects, "Projects", "Project", 6},
    {Codes::Accounts, "General Ledger Accounts", "Account", 0},
    {Codes::BalanceSheetAccounts, "Balance Sheet Accounts", "Account", 0},
    {Codes::IncomeStatementAccounts, "Income Statement Accounts", "Account", 0},
    {Codes::Vendors, "Vendors", "Vendor", 6},
    {Codes::Customers, "Customers", "Customer", 6},
    {Codes::Contracts, "Contracts", "Contract", 6},
    {Codes::Invoices, "Invoices", "Invoice", 10},
    {Codes::Employees, "Employees", "Employee", 6},
    {Codes::Deductions, "Deductions, Pays, Contributions", "Deduction", 6},
    {Codes::Crafts, "Crafts", "Craft", 4},
    {Codes::Companies, "Companies", "Company", 0},
    {Codes::Divisions, "Catalog Divisions", "Division", 6},
    {Codes::Items, "Catalog Items", "Item", 16},
    {Codes::Regions, "Pricing Regions", "Region", 15},
    {Codes::PurchaseOrders, "Purchase Orders", "PO", 10},
    {Codes::Buyers, "Buyers", "Buyer", AsStored},
    {Codes::UserTags, "User Tags", "User Tag", AsStored},
    {Codes::Remarks, "Remarks", "Remark", 6},
    {Codes::Reasons, "Variance Reasons", "Reason", 6},
    {Codes::Resolutions, "Variance Resolutions", "Resolution", 6},
};

const Kind& Of(Codes code) {
    return *std::find_if(std::begin(Kinds), std::end(Kinds),
                         [code](const Kind& kind) { return kind.Code == code; });
}

constexpr int AnyModule = -1;

// How a kind of codes is listed, named and picked, by all modules or by one.
struct Source {
    CodeSource::Lister List;
    CodeSource::Namer Name;
    CodePicker::Picker Pick;
};
QMap<std::pair<Codes, int>, Source>& Sources() {
    static QMap<std::pair<Codes, int>, Source> sources;
    return sources;
}

template <class Function> void Register(Codes kind, int module, Function Source::*part, Function function) {
    Function& place = Sources()[{kind, module}].*part;
    if (place) qFatal("%s are registered twice", Of(kind).Caption);
    place = std::move(function);
}

Source SourceOf(Codes kind, const CodeContext& context) {
    const Source own = context.Database == 1 ? Source() : Sources().value({kind, context.Module});
    const Source general = Sources().value({kind, AnyModule});
    if (own.List) return own;
    return {general.List, general.Name, own.Pick ? own.Pick : general.Pick};
}

// One list of codes with the range list that tells what is chosen of it. Either follows the other.
class RangePart {
public:
    RangePart(Form& form, const RangeChoice& choice)
        : choice(choice), name(QString::fromLatin1(Of(choice.Kind).Heading).remove(u' ')),
          typed(&form.Text(("fld" + name).toLatin1().constData(), QStringLiteral("Chosen"))),
          list(new CodeTree(&form)) {
        list->Typed = typed;
        list->setObjectName(QStringLiteral("lst") + name);
        list->setRootIsDecorated(false);
        list->setUniformRowHeights(true);
        list->setAlternatingRowColors(true);
        list->setAllColumnsShowFocus(true);
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
        list->setHeaderLabels({HeadingOf(choice.Kind), QStringLiteral("Name")});
        list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        list->setMinimumSize(form.fontMetrics().averageCharWidth() * 50, form.fontMetrics().height() * 16);
        static_cast<QLineEdit*>(typed->Widget())->setPlaceholderText(QStringLiteral("All"));
        typed->SetText(choice.List);
        typed->Changed([this] { Select(); }).Check([this] {
            return list->hasFocus() || TakeNames(); // there he chooses anew
        });
        form.AddGrowing(list);
        QObject::connect(list, &QTreeWidget::itemSelectionChanged, list, [this] { TakeSelection(); });
        Fill();
    }

    void Fill() {
        const QSignalBlocker quiet(list);
        list->clear();
        QList<QTreeWidgetItem*> items;
        for (const CodeAndName& row : ListOf(choice.Kind, choice.Context)) items.append(new CodeRow(row));
        list->addTopLevelItems(items);
        Select();
    }
    void Select() {
        {
            const QSignalBlocker quiet(list);
            const QString ranges = Ranges();
            QItemSelection chosen; // all at once: row by row thousands take seconds
            for (int row = 0; row < list->topLevelItemCount() && !ranges.isEmpty(); ++row) {
                if (!KeyInRangeList(ranges, CodeAt(row), WidthOf(choice.Kind))) continue;
                const QModelIndex at = list->model()->index(row, 0);
                if (chosen.isEmpty() || chosen.last().bottom() != row - 1)
                    chosen.append(QItemSelectionRange(at));
                else
                    chosen.last() = {chosen.last().topLeft(), at};
            }
            list->selectionModel()->select(chosen,
                                           QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        }
        list->viewport()->update();
        // From typed codes Tab goes on: what is typed in the list would replace them.
        list->setFocusPolicy(typed->IsBlank() ? Qt::StrongFocus : Qt::ClickFocus);
        if (Changed) Changed();
    }
    QString Ranges() const { return SplitRangeList(typed->Text()).join(QStringLiteral(", ")); }
    // Says which code is not in the list: a report on nothing would tell less.
    bool Accept(Window& window) {
        if (list->topLevelItemCount() == 0) return true;
        if (!TakeNames()) return false;
        const QStringList unknown = NotIn(Known());
        if (unknown.isEmpty()) return true;
        return window.Refuse(QStringLiteral("%1 is not in the list.").arg(unknown.first()), *typed);
    }

    RangeChoice choice;
    std::function<void()> Changed;

private:
    class CodeRow : public QTreeWidgetItem {
    public:
        explicit CodeRow(const CodeAndName& row)
            : QTreeWidgetItem(QStringList{ShownCode(row.Code), row.Name}), Code(row.Code) {}
        QString Code;
    };
    QString CodeAt(int row) const { return static_cast<CodeRow*>(list->topLevelItem(row))->Code; }
    CodeList Known() const { // what can be typed
        CodeContext context = choice.Context;
        context.IncludeInactive |= context.TakeInactive;
        return ListOf(choice.Kind, context);
    }
    // What is no code is looked up among the names, as a pick list does. Of several the user chooses one; false: he
    // didn't. "American Lumber" may mean others than AMERIC, as long as a code can be. Digits name nobody.
    bool TakeNames() {
        const CodeList known = Known(), listed = ListOf(choice.Kind, choice.Context);
        const int width = WidthOf(choice.Kind);
        const auto isCode = [&](const QString& part) {
            static const QRegularExpression letter(QStringLiteral("\\pL"));
            const bool isLonger = width > 0 && !part.contains(u'-') && FormatKey(part, 255).size() > width;
            return !part.contains(letter) || (!isLonger && IsIn(known, part));
        };
        QStringList parts = SplitRangeList(typed->Text());
        if (std::ranges::all_of(parts, isCode)) return true;
        const QString whole = typed->Text().trimmed();
        if (std::ranges::any_of(listed, [word = WordBeginning(whole)](const CodeAndName& row) {
                return row.Name.contains(word);
            }))
            parts = {whole}; // "Smith, Al"
        for (QString& part : parts) {
            if (isCode(part)) continue;
            CodeList found = listed;
            found.removeIf([&, word = WordBeginning(part)](const CodeAndName& row) {
                return !row.Name.contains(word) && !KeyInRangeList(part, row.Code, width);
            });
            if (found.isEmpty()) continue;
            const QScopedValueRollback begin(PickList::Replaced, part);
            const QString code =
                found.size() == 1
                    ? found[0].Code
                    : PickFrom(found, choice.Kind, QStringLiteral("Which one is \"%1\"?").arg(part));
            if (code.isEmpty()) return false;
            part = RangeListItem(code.trimmed());
        }
        typed->SetText(parts.join(QStringLiteral(", ")));
        Select();
        return true;
    }
    // Ctrl changes what was chosen: a typed code that isn't listed stays.
    void TakeSelection() {
        QString chosen = Selected();
        const bool isAll = chosen.isEmpty() && !list->selectedItems().isEmpty();
        if (!isAll && QGuiApplication::keyboardModifiers() & Qt::ControlModifier) {
            QStringList parts = NotIn(ListOf(choice.Kind, choice.Context));
            if (!chosen.isEmpty()) parts.prepend(chosen);
            chosen = parts.join(QStringLiteral(", "));
        }
        typed->SetText(chosen);
        if (Changed) Changed();
    }
    QStringList NotIn(const CodeList& known) const {
        QStringList parts = SplitRangeList(typed->Text());
        parts.removeIf([&](const QString& part) { return IsIn(known, part); });
        return parts;
    }
    bool IsIn(const CodeList& known, const QString& part) const {
        return std::any_of(known.begin(), known.end(), [&](const CodeAndName& row) {
            return KeyInRangeList(part, row.Code, WidthOf(choice.Kind));
        });
    }
    // Three and more that follow each other are a range, so that codes added between them belong to it; one
    // that isn't listed doesn't.
    QString Selected() const {
        const int count = list->topLevelItemCount();
        if (count > 1 && list->selectedItems().size() == count) return {};
        QStringList parts;
        QHash<QString, qsizetype> places; // among all, where some are not listed
        if (choice.Context.TakeInactive)
            for (const CodeAndName& row : Known()) places.insert(row.Code, places.size());
        const auto code = [this](int row) { return RangeListItem(CodeAt(row).trimmed()); };
        const auto goesOn = [&](int row) {
            const QTreeWidgetItem* next = list->topLevelItem(row + 1);
            return next && next->isSelected() &&
                   (places.isEmpty() || places.value(CodeAt(row + 1)) == places.value(CodeAt(row)) + 1);
        };
        for (int row = 0; row < count; ++row) {
            if (!list->topLevelItem(row)->isSelected()) continue;
            int last = row;
            while (goesOn(last)) ++last;
            if (last - row >= 2 && WidthOf(choice.Kind) != AsStored)
                parts << code(row) + u'-' + code(last);
            else
                for (int at = row; at <= last; ++at) parts << code(at);
            row = last;
        }
        return parts.join(QStringLiteral(", "));
    }

    QString name;
    Entry* typed;
    CodeTree* list;
};

class frmRanges : public Window {
public:
    frmRanges(const QString& caption, const QList<RangeChoice>& choices) : Window(caption) {
        TellHowToChoose(Body());
        for (const RangeChoice& choice : choices) {
            Form& form = Parts.empty() ? Body().Frame(CaptionOf(choice.Kind))
                                       : Body().Beside().Frame(CaptionOf(choice.Kind));
            Parts.push_back(std::make_unique<RangePart>(form, choice));
        }
        if (Parts.size() == 2 && choices[0].Kind == Codes::Jobs && choices[1].Kind == Codes::Categories) {
            Parts[0]->Changed = [this] {
                QString& shown = Parts[1]->choice.Context.Job;
                if (shown == Parts[0]->Ranges()) return;
                shown = Parts[0]->Ranges();
                Parts[1]->Fill();
            };
            Parts[0]->Changed();
        }
        OKAndCancel([this] {
            return std::all_of(Parts.begin(), Parts.end(),
                               [this](const auto& part) { return part->Accept(*this); });
        });
    }
    std::vector<std::unique_ptr<RangePart>> Parts;
};

} // namespace

CodeSource::CodeSource(Codes kind, Lister list, Namer name) {
    Register(kind, AnyModule, &Source::List, std::move(list));
    Register(kind, AnyModule, &Source::Name, std::move(name));
}

CodeSource::CodeSource(Codes kind, CodeContext::Modules module, Lister list, Namer name) {
    Register(kind, module, &Source::List, std::move(list));
    Register(kind, module, &Source::Name, std::move(name));
}

CodePicker::CodePicker(Codes kind, Picker pick) {
    Register(kind, AnyModule, &Source::Pick, std::move(pick));
}

CodePicker::CodePicker(Codes kind, CodeContext::Modules module, Picker pick) {
    Register(kind, module, &Source::Pick, std::move(pick));
}

void ListCodes(TypingRules& rules, Codes kind, std::function<CodeContext()> context) {
    const auto now = [context = std::move(context)] { return context ? context() : CodeContext(); };
    rules.List = [kind, now] { return ListOf(kind, now()); };
    rules.Name = [kind, now](const QString& code) { return NameOf(kind, code, now()); };
}

CodePicker::Picker PickerOf(Codes kind, const CodeContext& context) {
    return SourceOf(kind, context).Pick;
}

CodeList ListOf(Codes kind, const CodeContext& context) {
    const Source source = SourceOf(kind, context);
    return source.List ? source.List(context) : CodeList();
}

QString NameOf(Codes kind, const QString& code, const CodeContext& context) {
    if (code.trimmed().isEmpty()) return {};
    if (const Source source = SourceOf(kind, context); source.Name) return source.Name(code, context);
    for (const CodeAndName& row : ListOf(kind, context))
        if (row.Code.trimmed().compare(code.trimmed(), Qt::CaseInsensitive) == 0) return row.Name;
    return {};
}

CodeList ByName(const CodeList& list) {
    CodeList names;
    QHash<QString, int> bearers;
    for (const CodeAndName& row : list) ++bearers[row.Name.trimmed().toCaseFolded()];
    QSet<QString> taken;
    for (const CodeAndName& row : list) {
        const QString code = row.Code.trimmed();
        QString name = row.Name.trimmed();
        const auto addCode = [&] { name = QStringLiteral("%1 (%2)").arg(name, code).trimmed(); };
        if (name.isEmpty() || bearers[name.toCaseFolded()] > 1) addCode();
        while (taken.contains(name.toCaseFolded())) addCode();
        taken.insert(name.toCaseFolded());
        names.append({name, code});
    }
    return names;
}

QString NameAlone(const CodeAndName& named) {
    if (!named.Code.endsWith(u')')) return named.Code;
    const QString code = QStringLiteral("(%1)").arg(named.Name);
    return named.Code.endsWith(code) ? named.Code.chopped(code.size()).trimmed() : named.Code;
}

CodeList MeantByName(const QString& typed, const CodeList& likely, const CodeList& all) {
    const auto isSame = [](const QString& one, const QString& other) {
        return one.compare(other, Qt::CaseInsensitive) == 0;
    };
    CodeList found;
    for (const CodeAndName& row : all) // before the codes, as the first Smith often has the code SMITH
        if (isSame(NameAlone(row), typed) && !isSame(row.Code, typed)) found.append(row);
    if (found.isEmpty())
        for (const CodeList* list : {&likely, &all})
            for (QString CodeAndName::*what : {&CodeAndName::Code, &CodeAndName::Name})
                for (const CodeAndName& row : *list)
                    if (isSame((row.*what).trimmed(), typed)) return {row};
    if (found.isEmpty())
        for (const CodeAndName& row : all) // the first name that begins so
            if (row.Code.startsWith(typed, Qt::CaseInsensitive) &&
                (found.isEmpty() || isSame(NameAlone(row), NameAlone(found[0]))))
                found.append(row);
    if (found.size() < 2) return found;
    CodeList likelier = likely;
    likelier.removeIf([&](const CodeAndName& row) {
        return std::none_of(found.begin(), found.end(),
                            [&](const CodeAndName& each) { return each.Name == row.Name; });
    });
    return likelier.isEmpty() ? found : likelier;
}

QString WhichOne(const CodeList& several) {
    QStringList names;
    for (const CodeAndName& row : several) names << row.Code;
    return FirstLines(
        QStringLiteral("Which one is it?  Please select from the list, or type the name with its code:"),
        names);
}

QString CaptionOf(Codes kind) {
    return QString::fromLatin1(Of(kind).Caption);
}

QString HeadingOf(Codes kind) {
    return QString::fromLatin1(Of(kind).Heading);
}

int WidthOf(Codes kind) {
    return Of(kind).Width;
}

bool ChooseRanges(const QString& caption, QList<RangeChoice>& choices) {
    frmRanges window(caption, choices);
    if (!window.Run()) return false;
    for (qsizetype i = 0; i < choices.size(); ++i) choices[i].List = window.Parts[size_t(i)]->Ranges();
    return true;
}

static QString ChooseFile(const QString& caption, const QString& filter, const QString& start, bool writes) {
    const AskPointer ask;
    QFileDialog dialog(QApplication::activeWindow(), caption, {}, filter);
    dialog.setAcceptMode(writes ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setFileMode(writes ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    static const QRegularExpression ending(QStringLiteral("\\*\\.(\\w+)"));
    dialog.setDefaultSuffix(ending.match(filter).captured(1));
    if (const QFileInfo place(start); place.isDir()) {
        dialog.setDirectory(start);
    } else if (!start.isEmpty()) {
        if (place.dir().exists()) dialog.setDirectory(place.dir());
        if (writes || place.exists()) dialog.selectFile(place.fileName());
    }
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

QString ChooseFile(const QString& caption, const QString& filter, const QString& start) {
    return ChooseFile(caption, filter, start, false);
}

QString ChooseFileToWrite(const QString& caption, const QString& filter, const QString& start) {
    return ChooseFile(caption, filter, start, true);
}

bool clsParse::ShowForm(int kind) {
    CodeContext context;
    context.Unpaid = Unpaid;
    context.IncludeInactive = IncludeInactiveEmployees;
    struct List {
        Codes Kind;
        QString* Ranges;
    };
    const QMap<int, QList<List>> lists{
        {JobsAndCategories, {{Codes::Jobs, &JobParse}, {Codes::Categories, &CategoryParse}}},
        {Vendors, {{Codes::Vendors, &VendorParse}}},
        {Accounts, {{AccountKind, &AccountParse}}},
        {Projects, {{Codes::Projects, &ProjectParse}}},
        {Employees, {{Codes::Employees, &EmployeeParse}}},
        {Deductions, {{Codes::Deductions, &DeductionParse}}},
        {Companies, {{Codes::Companies, &CompanyParse}}},
    };
    QList<List> shown = lists.value(kind);
    if (kind == JobsAndCategories && HideCategories) shown.removeLast();
    QList<RangeChoice> choices;
    for (const List& list : shown) choices.append({list.Kind, *list.Ranges, context});
    if (!ChooseRanges(QStringLiteral("Select ") + CaptionOf(shown.first().Kind), choices)) return false;
    for (qsizetype i = 0; i < shown.size(); ++i) *shown[i].Ranges = choices[i].List;
    return true;
}

bool clsParses::Parse(Codes kind, QString& list) {
    QList<RangeChoice> choices{{kind, list, *this}};
    if (ChooseRanges(QStringLiteral("Select ") + CaptionOf(kind), choices)) list = choices.first().List;
    return !list.isEmpty();
}

QString clsPick::Pick(Codes kind) const {
    CodeContext context = *this;
    const bool ofModule = kind == Codes::Items || kind == Codes::Invoices || kind == Codes::PurchaseOrders;
    context.Database = ofModule ? 0 : 1;
    return PickCode(kind, context);
}
