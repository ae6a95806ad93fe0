#pragma once

#include "shared/data/Field.h"
#include <memory>

// The formula language in which windows hand over selections and templates tell what they print:
//   {AP Vendors.Vendor} in "A" to "M" and {@Open} > 0
//   if IsNull({AP Checks.Date}) then "open" else {AP Checks.Number}
// A formula is parsed and compiled to SQL; its values are bound, never written into the SQL.

// A mistake in a formula or template; the text tells its place.
struct ReportError {
    enum Places { Nowhere, InFormula, InFile };
    QString Text;
    Places Place = Nowhere; // how much of it the text already tells
};

struct FormulaNode;
using Formula = std::shared_ptr<const FormulaNode>;

Formula ParseFormula(const QString& text);
QList<Formula> ParseFormulas(const QString& text); // several, parted by commas
Formula ConstantFormula(const Value& value, ValueKind kind);
// A text as a constant of the language; quotation marks in it are doubled.
QString FormulaText(const QString& text);

// What one "?" stands for: a constant, or a column of the report's query, as it is in the last row or summed.
struct FormulaValue {
    Value Constant;
    int Column = -1;
    bool Summed = false;
    bool operator==(const FormulaValue&) const = default;
};

struct SqlFormula {
    QString Text;
    QList<FormulaValue> Bound;
    ValueKind Kind = ValueKind::Text;
    bool Fixed = true; // the same for every row
    int Size = 0;      // characters of a text field

    static SqlFormula Constant(const Value& value, ValueKind kind) {
        return {QStringLiteral("?"), {{value}}, kind};
    }
};

// Where a formula finds the fields and other formulas that it names.
class FormulaScope {
public:
    virtual ~FormulaScope() = default;
    virtual SqlFormula Field(const QString& table, const QString& column) = 0;
    virtual SqlFormula Named(const QString& name) = 0;                  // {@Name}
    virtual SqlFormula Sum(const Formula& summed, bool onceAGroup) = 0; // Sum(…), GroupSum(…)
    virtual bool IsShare() const { return false; } // an amount divided by a number is not rounded to cents
};
SqlFormula CompileFormula(const Formula& formula, FormulaScope& scope);
