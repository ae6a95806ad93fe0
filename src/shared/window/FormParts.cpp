#include "shared/window/FormParts.h"

#include "shared/clsControlInfo.h"
#include "shared/window/CodeTree.h"
#include "shared/window/Window.h"
#include <QRadioButton>

// A rate and its amount

RateAndAmount::RateAndAmount(Form& form, const QString& label, const QByteArray& name, Field<double>* rate,
                             Field<Money>* amount, Field<bool>* byRate, double maximum, int decimals)
    : Rate(form.Percent((name + "Rate").constData(), label + QStringLiteral(" (%)"), rate, 0, maximum,
                        decimals)),
      Amount(form.Beside().Amount((name + "Amount").constData(), {}, amount)), label(label), kept(byRate),
      decimals(decimals) {
    Rate.Changed([this] { SetByRate(true); }).Check([this] { return Left(); });
    Amount.Changed([this] { SetByRate(false); }).Check([this] { return Left(); });
}

void RateAndAmount::SetByRate(bool rateStays) {
    byRate = rateStays;
    if (kept) *kept = byRate;
    Rate.SetLabel(label + (byRate ? QStringLiteral(" (%)") : QStringLiteral(" ($)")));
}

bool RateAndAmount::Left() {
    Recalculate();
    if (Changed) Changed();
    return true;
}

void RateAndAmount::Recalculate() {
    if (kept && (*kept)() != byRate) SetByRate((*kept)());
    if (!Base) return;
    const Money base = Base();
    if (byRate) {
        Amount.SetAmount(base.Times(Rate.Decimal() / 100));
        return;
    }
    const double rate = base.IsZero() ? 0 : Amount.Amount().ToDouble() * 100 / base.ToDouble();
    Rate.SetText(PercentageText(std::clamp(rate, -999.99, 999.99), decimals));
}

void ColorAsCreditMemo(QWidget& fields, bool isCreditMemo) {
    QPalette colors;
    if (isCreditMemo) {
        colors.setColor(QPalette::Window, QColor(0, 128, 128));
        colors.setColor(QPalette::WindowText, Qt::white);
        colors.setColor(QPalette::Disabled, QPalette::WindowText, QColor(115, 185, 185));
    }
    fields.setAutoFillBackground(isCreditMemo);
    fields.setPalette(colors);
}

// A range of dates

DateRange::DateRange(Form& outer, const QByteArray& name, const QString& all, const QString& from)
    : form(outer.Column()), All(form.Option((name + "All").constData(), all)),
      These(form.Option((name + "These").constData(), from)),
      First(form.Beside().Date((name + "From").constData(), {})),
      Last(form.Beside().Date((name + "To").constData(), QStringLiteral("to"))) {
    const QDate today = ControlInfo().SysDate();
    All.SetChecked(true);
    First.SetDate(QDate(today.year(), today.month(), 1));
    Last.SetDate(today);
    for (Entry* date : {&First, &Last})
        date->Changed([this] { These.SetChecked(true); }).IfBlank(ProcessingDate);
}

bool DateRange::Accepts(const QString& problem) {
    if (IsAll() || From() <= To()) return true;
    QString text = problem;
    text.replace(QStringLiteral("%1"), First.Text()).replace(QStringLiteral("%2"), Last.Text());
    const QString all = static_cast<QRadioButton*>(All.Widget())->text().remove(u'&');
    AppMsgBox(text.replace(QStringLiteral("%3"), all), InformationIcon, CaptionOver(&form));
    First.Focus();
    return false;
}

void DateRange::Enable(bool enabled) {
    for (Entry* entry : {&All, &These, &First, &Last}) entry->Enable(enabled);
}

void BelongTo(Entry& option, Entry& date) {
    const auto follow = [field = date.Widget()](bool chosen) {
        field->setFocusPolicy(chosen ? Qt::StrongFocus : Qt::ClickFocus);
    };
    date.Entering([&option, follow] {
            option.SetChecked(true);
            follow(true);
        })
        .IfBlank(ProcessingDate);
    QObject::connect(static_cast<QRadioButton*>(option.Widget()), &QRadioButton::toggled, date.Widget(),
                     follow);
    follow(option.IsChecked());
}

// An address

void AddAddress(Form& form, const QByteArray& prefix, const AddressFields& fields) {
    const auto text = [&](const char* name, const char* label, Field<QString>* field) {
        return field ? &form.Text((prefix + name).constData(), QString::fromLatin1(label), field) : nullptr;
    };
    const auto phone = [&](const char* name, const char* label, Field<QString>* field) {
        if (Entry* entry = text(name, label, field)) entry->As(FormatPhone);
    };
    text("Address1", "Address", fields.Address1);
    text("Address2", "", fields.Address2);
    text("Address3", "", fields.Address3);
    if (Entry* city = text("City", "City", fields.City))
        city->Characters(24); // state and zip stand beside it
    if (fields.State) {
        form.Beside();
        text("State", "St", fields.State)->Keys(KeyFilter::UpperCode);
    }
    if (fields.Zip) {
        form.Beside();
        text("Zip", "Zip", fields.Zip)->As(FormatZipCode);
    }
    text("Contact", "Contact", fields.Contact);
    text("Email", "Email", fields.Email);
    phone("Phone", "Phone", fields.Phone);
    if (fields.Phone && fields.Fax) form.Beside();
    phone("Fax", "Fax", fields.Fax);
    phone("Mobile", "Mobile", fields.Mobile);
    if (fields.Mobile && fields.Pager) form.Beside();
    phone("Pager", "Pager", fields.Pager);
    text("WebPage", "Web page", fields.WebPage);
}

// Terms of payment

PaymentTerm::PaymentTerm(Form& form, const QByteArray& name, const QString& what, Field<quint8>& days,
                         Field<quint8>& day)
    : StoredDays(days), StoredDay(day), In(form.Option(("opt" + name + "In").constData(), what + " in")),
      Days(form.Beside().Number(("fld" + name + "Days").constData(), {})),
      On((form.Beside().Display("", QStringLiteral("days")),
          form.Option(("opt" + name + "On").constData(), what + " on"))),
      Day(form.Beside().Number(("fld" + name + "Day").constData(), {})) {
    form.Beside().Display("", QStringLiteral("day of the month"));
    const auto limit = [](Entry& entry, int most, Entry& option) {
        entry.Size(3)
            .As([most](const QString& typed) {
                return typed.isEmpty() ? typed
                                       : QString::number(std::min<qint64>(DigitsToNumber(typed), most));
            })
            .Changed([&option] { option.SetChecked(true); });
    };
    limit(Days, 255, In);
    limit(Day, 31, On);
}

void PaymentTerm::Show() {
    const bool onDay = StoredDays() == 0 && StoredDay() > 0;
    (onDay ? On : In).SetChecked(true);
    (onDay ? Day : Days).SetText((onDay ? StoredDay : StoredDays).Text());
}

bool PaymentTerm::Store() {
    const bool onDay = On.IsChecked();
    if (onDay && Day.Number() == 0) return false;
    StoredDays = quint8(onDay ? 0 : Days.Number());
    StoredDay = quint8(onDay ? Day.Number() : 0);
    return true;
}

// Lists

void TellHowToChoose(Form& form) {
    form.Note(QStringLiteral("Hold Ctrl and click to choose several, Shift and click for a range."));
}

TwoLists::TwoLists(Form& form, const QString& all, const QString& chosen, bool ordered) {
    left = AddList(form.Column(), "lstAll", all);
    Form& buttons = form.Beside().Column();
    buttons.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    buttons.layout()->setAlignment(Qt::AlignVCenter);
    buttons.EnterPasses = true;
    buttons.Button("btnAdd", QStringLiteral("&Add -->"), [this] { Move(left, right); });
    buttons.Button("btnRemove", QStringLiteral("<-- &Remove"), [this] { Move(right, left); });
    if (ordered) {
        for (QPushButton* button :
             {buttons.Button("btnUp", QStringLiteral("Move &Up"), [this] { Shift(-1); }),
              buttons.Button("btnDown", QStringLiteral("Move Do&wn"), [this] { Shift(1); })})
            button->setProperty(Repeats, true);
    }
    right = AddList(form.Beside().Column(), "lstSelected", chosen);
    QObject::connect(left, &QTreeWidget::itemDoubleClicked, left, [this] { Move(left, right); });
    QObject::connect(right, &QTreeWidget::itemDoubleClicked, right, [this] { Move(right, left); });
}

CodeTree* TwoLists::AddList(Form& form, const char* name, const QString& caption) {
    form.Note(caption);
    auto* list = new CodeTree(&form);
    list->setObjectName(QString::fromLatin1(name));
    list->setColumnCount(2);
    list->setHeaderLabels({{}, {}}); // a caption there would widen the codes and cut off the names
    list->setHeaderHidden(true);
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setStretchLastSection(false); // else it takes more than there is
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setMinimumSize(form.fontMetrics().averageCharWidth() * 46, form.fontMetrics().height() * 14);
    list->setToolTip(QStringLiteral("Hold Ctrl and click to choose several, Shift and click for a range."));
    QObject::connect(list, &QTreeWidget::currentItemChanged, list,
                     [](QTreeWidgetItem* row, const QTreeWidgetItem* before) { // reached by keyboard
                         if (row && !before && QApplication::mouseButtons() == Qt::NoButton)
                             row->setSelected(true);
                     });
    form.AddGrowing(list);
    return list;
}

static constexpr int PlaceRole = Qt::UserRole + 1; // among all

void TwoLists::Show(const CodeList& all, const QStringList& chosen) {
    left->clear();
    right->clear();
    const QSet<QString> wanted(chosen.begin(), chosen.end());
    QMap<QString, QTreeWidgetItem*> rows;
    QList<QTreeWidgetItem*> others;
    for (const CodeAndName& code : all) {
        QStringList cells = (code.Code + u'\t' + code.Name).split(u'\t');
        for (QString& cell : cells) cell = cell.trimmed();
        for (QTreeWidget* list : {left, right})
            if (list->columnCount() < cells.size()) {
                list->setColumnCount(int(cells.size()));
                for (int column = 1; column < cells.size(); ++column) list->headerItem()->setText(column, {});
            }
        auto* row = new QTreeWidgetItem(cells);
        row->setData(0, Qt::UserRole, code.Code);
        row->setData(0, PlaceRole, rows.size() + others.size());
        for (int column = 1; column < cells.size(); ++column)
            if (cells[column].startsWith(u'$') || cells[column].startsWith(u"-$"))
                row->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
        if (wanted.contains(code.Code))
            rows.insert(code.Code, row);
        else
            others.append(row);
    }
    left->addTopLevelItems(others);
    for (const QString& code : chosen)
        if (QTreeWidgetItem* row = rows.take(code)) right->addTopLevelItem(row);
}

QStringList TwoLists::Chosen() const {
    QStringList codes;
    for (int row = 0; row < right->topLevelItemCount(); ++row)
        codes << right->topLevelItem(row)->data(0, Qt::UserRole).toString();
    return codes;
}

QStringList TwoLists::Highlighted() const {
    QStringList codes;
    for (int row = 0; row < left->topLevelItemCount() && left->IsTouched; ++row)
        if (const QTreeWidgetItem* item = left->topLevelItem(row); item->isSelected())
            codes << item->data(0, Qt::UserRole).toString();
    return codes;
}

void TwoLists::Highlight(const QStringList& codes) {
    left->clearSelection();
    left->IsTouched = true;
    for (int row = 0; row < left->topLevelItemCount(); ++row) {
        QTreeWidgetItem* item = left->topLevelItem(row);
        if (!codes.contains(item->data(0, Qt::UserRole).toString())) continue;
        left->setCurrentItem(item, 0, QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
}

void TwoLists::TypeIn(Entry& field) {
    left->Typed = &field;
}

void TwoLists::Add() {
    Move(left, right);
}

void TwoLists::Move(CodeTree* from, CodeTree* to) {
    from->IsTouched = false;
    const QItemSelection selection = from->selectionModel()->selection();
    if (selection.isEmpty()) return; // what is highlighted in the other list still is
    to->IsTouched = false;
    QList<bool> chosen(from->topLevelItemCount());
    for (const QItemSelectionRange& range : selection)
        std::fill(chosen.begin() + range.top(), chosen.begin() + range.bottom() + 1, true);
    // All at once: lists of invoices are long.
    QList<QTreeWidgetItem*> moved, staying;
    const QList<QTreeWidgetItem*> rows = from->invisibleRootItem()->takeChildren();
    for (qsizetype row = 0; row < rows.size(); ++row) (chosen[row] ? moved : staying).append(rows[row]);
    from->addTopLevelItems(staying);
    to->clearSelection();
    const QTreeWidgetItem* last = moved.last();
    if (to == left) {
        moved += to->invisibleRootItem()->takeChildren();
        std::ranges::sort(moved, {}, [](QTreeWidgetItem* row) { return row->data(0, PlaceRole).toInt(); });
    }
    to->addTopLevelItems(moved);
    to->scrollToItem(last);
    if (Changed) Changed();
}

void TwoLists::Shift(int step) {
    right->IsTouched = false;
    const int count = right->topLevelItemCount();
    const int edge = step < 0 ? 0 : count - 1;
    if (count == 0 || right->topLevelItem(edge)->isSelected()) return;
    QList<QTreeWidgetItem*> moved;
    for (int row = edge; row >= 0 && row < count; row -= step) {
        if (!right->topLevelItem(row)->isSelected()) continue;
        QTreeWidgetItem* item = right->takeTopLevelItem(row);
        right->insertTopLevelItem(row + step, item);
        moved.append(item);
    }
    for (QTreeWidgetItem* item : moved) item->setSelected(true);
    if (!moved.isEmpty() && Changed) Changed();
}

void ShowCompany(Form& form) {
    const clsControlInfo& information = ControlInfo();
    QLabel* name = form.Note(information.CompanyName());
    QFont large = name->font();
    large.setBold(true);
    name->setFont(large);
    QString town = information.City() + QStringLiteral(", ") + information.State() + u' ' + information.Zip();
    if (town.trimmed() == u",") town.clear();
    QStringList address{information.Address1(), information.Address2(), town};
    address.removeAll(QString());
    form.Note(address.join(u'\n'));
}
