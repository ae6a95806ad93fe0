#include "shared/window/GridModel.h"

#include "shared/data/Record.h"
#include "shared/window/Selection.h"

QString GridColumn::Text() const {
    return grid->CellText(index);
}

void GridColumn::SetText(const QString& text) {
    grid->SetCellText(index, text);
}

QString GridColumn::OldText() const {
    return grid->CurrentColumn() == index ? grid->cellBefore : grid->before.Cells.value(index);
}

GridColumn& GridColumn::Bind(std::function<QString()> getter, std::function<void(const QString&)> setter) {
    get = std::move(getter);
    set = std::move(setter);
    return *this;
}

GridColumn& GridColumn::ReadOnly(bool isReadOnly) {
    readOnly = isReadOnly;
    return *this;
}

GridColumn& GridColumn::Button(std::function<void()> action) {
    return ReadOnly().Pick([action = std::move(action)] {
        action();
        return QString();
    });
}

GridColumn& GridColumn::ChoiceLeadsTo(const GridColumn& next) {
    afterChoice = &next;
    return *this;
}

GridColumn& GridColumn::OnEnter(std::function<void()> action) {
    onEnter = std::move(action);
    return *this;
}

GridColumn& GridColumn::Tip(std::function<QString()> text) {
    tip = std::move(text);
    return *this;
}

GridColumn& GridColumn::Shows(std::function<QString()> text) {
    shown = std::move(text);
    return ReadOnly().Skip();
}

GridColumn& GridColumn::Skip(std::function<bool()> when) {
    skip = std::move(when);
    return *this;
}

GridColumn& GridColumn::MayEdit(std::function<bool()> may) {
    mayEdit = std::move(may);
    return *this;
}

GridColumn& GridColumn::Default(std::function<QString()> text) {
    defaultText = std::move(text);
    return *this;
}

GridColumn& GridColumn::Hidden(bool hidden) {
    grid->setColumnHidden(index, hidden);
    grid->Stretch();
    return *this;
}

GridColumn& GridColumn::Characters(int width) {
    characters = width;
    grid->FitFont();
    return *this;
}

GridColumn& GridColumn::Fold() {
    const qsizetype blank = caption.indexOf(u' ', caption.size() / 2 - 2);
    if (blank > 0) caption[blank] = u'\n';
    return *this;
}

GridColumn& GridColumn::Stretch() {
    for (const auto& column : grid->columns) column->stretch = false;
    stretch = true;
    return *this;
}

void GridColumn::RulesChanged() {
    grid->FitFont();
}

GridColumn& EntryGrid::AddColumn(const QString& caption, const FieldBase* field, int characters, bool right) {
    const int index = int(columns.size());
    table->Reset([&] {
        columns.push_back(std::unique_ptr<GridColumn>(new GridColumn(this, index, caption, field)));
        columns.back()->right = right;
        columns.back()->characters = characters;
    });
    FitFont();
    return *columns.back();
}

GridColumn& EntryGrid::Text(const QString& caption, ColumnField<TextField> field) {
    const int size = field ? field->Size() : 0;
    GridColumn& column = AddColumn(caption, field, size ? std::min(size, 30) : 24, false);
    column.stretch =
        std::none_of(columns.begin(), columns.end(), [](const auto& other) { return other->stretch; });
    return size ? column.Size(size) : column;
}

GridColumn& EntryGrid::Code(const QString& caption, ColumnField<TextField> field, int width) {
    if (field && field->Size()) width = field->Size();
    return AddColumn(caption, field, width, false)
        .Keys(KeyFilter::UpperCode)
        .Size(width)
        .As([width](const QString& text) { return FormatKey(text, width); });
}

GridColumn& EntryGrid::Amount(const QString& caption, ColumnField<AmountField> field, int decimals) {
    GridColumn& column = AddColumn(caption, field, 13, true);
    column.rules.Amount = true;
    return column.Keys(KeyFilter::Number).As([decimals](const QString& text) {
        return text.trimmed().isEmpty() ? QString()
                                        : AtoC(text, decimals).ToText(QStringLiteral("$"), decimals);
    });
}

GridColumn& EntryGrid::Percent(const QString& caption, ColumnField<DecimalField> field, double minimum,
                               double maximum, int decimals) {
    return AddColumn(caption, field, 8, true).Keys(KeyFilter::Percentage).As([=](const QString& text) {
        return PercentageText(AsciiToPercentage(text, maximum, minimum, decimals), decimals);
    });
}

GridColumn& EntryGrid::Number(const QString& caption, ColumnField<NumberField> field) {
    GridColumn& column = AddColumn(caption, field, 7, false);
    FieldBase* const held = field;
    column.rules.Count = dynamic_cast<Field<short>*>(held); // accounts, checks and the like are int
    return column.Keys(KeyFilter::Digits);
}

GridColumn& EntryGrid::Decimal(const QString& caption, ColumnField<DecimalField> field, int decimals) {
    return AddColumn(caption, field, 6 + decimals, true)
        .Keys(KeyFilter::Number)
        .As([decimals](const QString& text) {
            return text.trimmed().isEmpty() ? QString() : DecimalText(TextToDouble(text), decimals);
        });
}

GridColumn& EntryGrid::Date(const QString& caption, ColumnField<DateField> field) {
    GridColumn& column = AddColumn(caption, field, 10, false);
    column.rules.Calendar = true;
    return column.Keys(KeyFilter::Date).As([](const QString& text) { return DateText(TypedDate(text)); });
}

GridColumn& EntryGrid::Account(const QString& caption, ColumnField<NumberField> field) {
    return Number(caption, field)
        .Size(5)
        .As([](const QString& text) { return DigitsToNumber(text) ? text : QString(); })
        .List(Codes::Accounts);
}

GridColumn& EntryGrid::YesOrNo(const QString& caption, ColumnField<YesNoField> field) {
    return AddColumn(caption, field, 4, false).Keys(KeyFilter::YesNo).As([](const QString& text) {
        if (text.isEmpty()) return text;
        return TextToBoolean(text) ? QStringLiteral("Yes") : QStringLiteral("No");
    });
}

GridColumn* EntryGrid::FindColumn(const QString& caption) const {
    for (const auto& column : columns)
        if (QString(column->caption).replace(u'\n', u' ') == caption) return column.get();
    return nullptr;
}
