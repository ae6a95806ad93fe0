#include "shared/report/Formula.h"

#include <QMap>

struct FormulaNode {
    enum Type { Constant, Field, Named, Sum, Call, Not, Minus, Binary, Range, List, If } Type;
    QString Name; // field, formula, routine or operator
    QString Column;
    Value Literal;
    ValueKind Kind = ValueKind::Text;
    QList<Formula> Parts; // of "and" and "or" any number
    qsizetype Position = -1;
    int Depth = 0; // of what is nested in it
};

namespace {

struct Token {
    enum Type { End, Number, Text, Reference, Word, Sign } Type;
    QString Content;
    qsizetype Position;
};

[[noreturn]] void Mistake(const QString& what, qsizetype position) {
    throw ReportError{QStringLiteral("%1 at character %2").arg(what).arg(position + 1),
                      ReportError::InFormula};
}

QList<Token> Tokens(const QString& text) {
    QList<Token> tokens;
    qsizetype i = 0;
    const auto take = [&](enum Token::Type type, qsizetype end) {
        tokens.append({type, text.mid(i, end - i), i});
        i = end;
    };
    while (i < text.size()) {
        const QChar c = text[i];
        qsizetype end = i + 1;
        if (c.isSpace()) {
            ++i;
        } else if (c.isDigit() || (c == u'.' && end < text.size() && text[end].isDigit())) {
            while (end < text.size() && (text[end].isDigit() || text[end] == u'.')) ++end;
            take(Token::Number, end);
        } else if (c == u'"' || c == u'\'') {
            QString content;
            for (;; ++end) {
                if (end >= text.size()) Mistake(QStringLiteral("a text without its closing %1").arg(c), i);
                if (text[end] == c) {
                    if (end + 1 >= text.size() || text[end + 1] != c) break;
                    ++end;
                }
                content += text[end];
            }
            tokens.append({Token::Text, content, i});
            i = end + 1;
        } else if (c == u'{') {
            end = text.indexOf(u'}', i);
            if (end < 0) Mistake(QStringLiteral("a { without its }"), i);
            tokens.append({Token::Reference, text.mid(i + 1, end - i - 1).trimmed(), i});
            i = end + 1;
        } else if (c.isLetter() || c == u'_') {
            while (end < text.size() && (text[end].isLetterOrNumber() || text[end] == u'_')) ++end;
            take(Token::Word, end);
        } else {
            static const QStringList doubled{QStringLiteral(":="), QStringLiteral("<="), QStringLiteral(">="),
                                             QStringLiteral("<>")};
            take(Token::Sign, doubled.contains(text.mid(i, 2)) ? i + 2 : i + 1);
        }
    }
    tokens.append({Token::End, QString(), text.size()});
    return tokens;
}

class Parser {
public:
    explicit Parser(const QString& text) : tokens(Tokens(text)) {}

    Formula Whole() {
        while (TakeWord("NumberVar")) {
            const QString name = Next().Content.toLower();
            Expect(":=");
            variables[name] = Expression();
            Expect(";");
        }
        if (Peek().Type == Token::End) return Constant(true, ValueKind::YesNo);
        const Formula formula = Expression();
        if (Peek().Type != Token::End) Unexpected();
        return formula;
    }

    QList<Formula> List() {
        QList<Formula> formulas;
        do formulas.append(Expression());
        while (TakeSign(","));
        if (Peek().Type != Token::End) Unexpected();
        return formulas;
    }

private:
    const Token& Peek() const { return tokens[at]; }
    const Token& Next() {
        const Token& token = tokens[at];
        if (token.Type != Token::End) ++at;
        return token;
    }
    bool IsWord(const char* word) const {
        return Peek().Type == Token::Word &&
               Peek().Content.compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
    }
    bool TakeWord(const char* word) { return IsWord(word) && (++at, true); }
    bool TakeSign(const char* sign) {
        return Peek().Type == Token::Sign && Peek().Content == QLatin1String(sign) && (++at, true);
    }
    void Expect(const char* sign) {
        if (!TakeSign(sign)) Unexpected(QStringLiteral(" where %1 was expected").arg(QLatin1String(sign)));
    }
    [[noreturn]] void Unexpected(const QString& more = {}) const {
        Mistake((Peek().Type == Token::End ? QStringLiteral("the formula ends too early")
                                           : QStringLiteral("\"%1\" is out of place").arg(Peek().Content)) +
                    more,
                Peek().Position);
    }

    Formula Node(FormulaNode node) const {
        if (node.Position < 0) node.Position = Peek().Position;
        for (const Formula& part : std::as_const(node.Parts))
            node.Depth = std::max(node.Depth, part->Depth + 1);
        RequireFlat(node.Depth, node.Position);
        return std::make_shared<const FormulaNode>(std::move(node));
    }
    static void RequireFlat(int depth, qsizetype position) {
        if (depth > 200) Mistake(QStringLiteral("the formula is nested too deeply"), position);
    }
    Formula Constant(const Value& value, ValueKind kind) const {
        return Node({.Type = FormulaNode::Constant, .Literal = value, .Kind = kind});
    }
    Formula Binary(const QString& sign, const Formula& left, const Formula& right) const {
        return Node(
            {.Type = FormulaNode::Binary, .Name = sign, .Parts = {left, right}, .Position = left->Position});
    }

    // Lists of accounts become long chains, which must not nest.
    Formula Chain(const char* word, const QString& sign, Formula (Parser::*next)()) {
        QList<Formula> parts{(this->*next)()};
        while (TakeWord(word)) parts.append((this->*next)());
        if (parts.size() == 1) return parts[0];
        return Node(
            {.Type = FormulaNode::Binary, .Name = sign, .Parts = parts, .Position = parts[0]->Position});
    }
    Formula Expression() { return Chain("or", QStringLiteral("OR"), &Parser::Conjunction); }
    Formula Conjunction() { return Chain("and", QStringLiteral("AND"), &Parser::Negation); }
    Formula Negation() {
        if (!TakeWord("not")) return Comparison();
        RequireFlat(++depth, Peek().Position);
        const Formula negated = Negation();
        --depth;
        return Node({.Type = FormulaNode::Not, .Parts = {negated}});
    }
    Formula Comparison() {
        Formula left = Addition();
        for (;;) {
            if (TakeWord("in")) {
                left = Membership(left);
                continue;
            }
            const Token& sign = Peek();
            static const QStringList comparisons{QStringLiteral("="), QStringLiteral("<>"),
                                                 QStringLiteral("<"), QStringLiteral("<="),
                                                 QStringLiteral(">"), QStringLiteral(">=")};
            if (sign.Type != Token::Sign || !comparisons.contains(sign.Content)) return left;
            Next();
            left = Binary(sign.Content, left, Addition());
        }
    }
    Formula Membership(const Formula& sought) {
        FormulaNode node{.Type = FormulaNode::List, .Parts = {sought}, .Position = sought->Position};
        if (TakeSign("[")) {
            do node.Parts.append(Addition());
            while (TakeSign(","));
            Expect("]");
        } else {
            node.Type = FormulaNode::Range;
            node.Parts.append(Addition());
            if (!TakeWord("to")) Unexpected(QStringLiteral(" where \"to\" was expected"));
            node.Parts.append(Addition());
        }
        return Node(node);
    }
    Formula Addition() {
        Formula left = Product();
        for (;;) {
            const QString sign = Peek().Content;
            if (TakeSign("+") || TakeSign("-") || TakeSign("&"))
                left = Binary(sign, left, Product());
            else
                return left;
        }
    }
    Formula Product() {
        Formula left = Factor();
        for (;;) {
            const QString sign = Peek().Content;
            if (TakeSign("*") || TakeSign("/"))
                left = Binary(sign, left, Factor());
            else
                return left;
        }
    }
    Formula Factor() {
        RequireFlat(++depth, Peek().Position);
        const Formula factor = Nested();
        --depth;
        return factor;
    }
    Formula Nested() {
        if (TakeSign("-")) return Node({.Type = FormulaNode::Minus, .Parts = {Factor()}});
        if (TakeSign("(")) {
            const Formula inner = Expression();
            Expect(")");
            return inner;
        }
        const Token& token = Peek();
        switch (token.Type) {
        case Token::Number: {
            Next();
            bool valid = false;
            const double number = token.Content.toDouble(&valid);
            if (!valid) Mistake(QStringLiteral("%1 is not a number").arg(token.Content), token.Position);
            return Constant(token.Content.contains(u'.') ? Value(number) : Value(token.Content.toLongLong()),
                            ValueKind::Number);
        }
        case Token::Text:
            Next();
            return Constant(token.Content, ValueKind::Text);
        case Token::Reference:
            Next();
            return Reference(token);
        case Token::Word:
            Next();
            return Word(token);
        default:
            Unexpected();
        }
    }
    Formula Reference(const Token& token) const {
        if (token.Content.startsWith(u'@'))
            return Node({.Type = FormulaNode::Named,
                         .Name = token.Content.mid(1).trimmed(),
                         .Position = token.Position});
        const qsizetype point = token.Content.indexOf(u'.');
        if (point < 0) Mistake(QStringLiteral("{%1} names no table").arg(token.Content), token.Position);
        return Node({.Type = FormulaNode::Field,
                     .Name = token.Content.left(point).trimmed(),
                     .Column = token.Content.mid(point + 1).trimmed(),
                     .Position = token.Position});
    }
    Formula Word(const Token& token) {
        const QString word = token.Content.toLower();
        if (variables.contains(word)) return variables[word];
        if (word == u"true" || word == u"yes") return Constant(true, ValueKind::YesNo);
        if (word == u"false" || word == u"no") return Constant(false, ValueKind::YesNo);
        if (word == u"if") {
            FormulaNode node{.Type = FormulaNode::If, .Parts = {Expression()}, .Position = token.Position};
            if (!TakeWord("then")) Unexpected(QStringLiteral(" where \"then\" was expected"));
            node.Parts.append(Expression());
            if (TakeWord("else")) node.Parts.append(Expression());
            return Node(node);
        }
        if (!TakeSign("(")) Mistake(QStringLiteral("\"%1\" is unknown").arg(token.Content), token.Position);
        const bool isSum = word == u"sum" || word == u"groupsum";
        FormulaNode node{.Type = isSum ? FormulaNode::Sum : FormulaNode::Call,
                         .Name = token.Content,
                         .Position = token.Position};
        if (!TakeSign(")")) {
            do node.Parts.append(Expression());
            while (TakeSign(","));
            Expect(")");
        }
        if (node.Type == FormulaNode::Sum && node.Parts.size() != 1)
            Mistake(QStringLiteral("%1 takes one value").arg(token.Content), token.Position);
        return Node(node);
    }

    QList<Token> tokens;
    qsizetype at = 0;
    int depth = 0;
    QMap<QString, Formula> variables;
};

struct Routine {
    const char* Name;
    QList<int> Arguments; // how many it takes
    const char* Sql;      // %1, %2 … are the arguments
    ValueKind Kind;
    bool SameKind = false; // the result is of the first argument's kind
};
const QList<Routine>& Routines() {
    using enum ValueKind;
    static const QList<Routine> routines{
        {"IsNull", {1}, "coalesce(%1, '') = ''", YesNo},
        {"Date", {3}, "printf('%04d-%02d-%02d', %1, %2, %3)", Date},
        {"Year", {1}, "CAST(substr(%1, 1, 4) AS INTEGER)", Number},
        {"Month", {1}, "CAST(substr(%1, 6, 2) AS INTEGER)", Number},
        {"Day", {1}, "CAST(substr(%1, 9, 2) AS INTEGER)", Number},
        {"LowerCase", {1}, "lower(%1)", Text},
        {"UpperCase", {1}, "upper(%1)", Text},
        {"Trim", {1}, "trim(%1)", Text},
        {"Left", {2}, "substr(%1, 1, %2)", Text},
        {"Right", {2}, "substr(%1, -max(%2, 0), max(%2, 0))", Text},
        {"Mid", {2, 3}, "substr(%1, %2, %3)", Text},
        {"Replace", {3}, "replace(%1, %2, %3)", Text},
        {"Contains", {2}, "instr(lower(%1), lower(%2)) > 0", YesNo},
        {"Length", {1}, "length(%1)", Number},
        {"Abs", {1}, "abs(%1)", Number, true},
        {"Round", {2}, "FNR(%1, %2)", Number},
    };
    return routines;
}

class Compiler {
public:
    explicit Compiler(FormulaScope& scope) : scope(scope) {}

    SqlFormula Compile(const Formula& node) {
        switch (node->Type) {
        case FormulaNode::Constant:
            return SqlFormula::Constant(node->Literal, node->Kind);
        case FormulaNode::Field:
            return Found(node, [&] { return scope.Field(node->Name, node->Column); });
        case FormulaNode::Named:
            return Found(node, [&] { return scope.Named(node->Name); });
        case FormulaNode::Sum:
            return Found(node, [&] { return scope.Sum(node->Parts[0], node->Name.size() > 3); });
        case FormulaNode::Call:
            return Call(*node);
        case FormulaNode::Not:
            return Joined(QStringLiteral("NOT (%1)"), {Compile(node->Parts[0])}, ValueKind::YesNo);
        case FormulaNode::Minus: {
            const SqlFormula value = Compile(node->Parts[0]);
            return Joined(QStringLiteral("-(%1)"), {value}, value.Kind);
        }
        case FormulaNode::Binary:
            return Binary(*node);
        case FormulaNode::Range:
        case FormulaNode::List:
            return Membership(*node);
        case FormulaNode::If:
            return If(*node);
        }
        return {};
    }

private:
    template <class Find> static SqlFormula Found(const Formula& node, const Find& find) {
        try {
            return find();
        } catch (const ReportError& problem) {
            if (problem.Place != ReportError::Nowhere) throw; // inside a formula named here
            Mistake(problem.Text, node->Position);
        }
    }

    // The pattern's %1, %2 … in the order in which they stand, each with the values it binds.
    static SqlFormula Joined(const QString& pattern, const QList<SqlFormula>& parts, ValueKind kind) {
        SqlFormula joined{.Kind = kind};
        for (qsizetype i = 0; i < pattern.size(); ++i) {
            if (pattern[i] == u'%' && i + 1 < pattern.size() && pattern[i + 1] >= u'1' &&
                pattern[i + 1] <= u'9') {
                const SqlFormula& part = parts[pattern[++i].digitValue() - 1];
                joined.Text += part.Text;
                joined.Bound += part.Bound;
                joined.Fixed = joined.Fixed && part.Fixed;
            } else {
                joined.Text += pattern[i];
            }
        }
        return joined;
    }

    // The database stores money in ten-thousandths and times with their hour.
    static void Scale(SqlFormula& number) {
        if (number.Text == u"?" && number.Bound[0].Column < 0)
            number.Bound[0].Constant = Money(number.Bound[0].Constant.ToDouble(), 4);
        else
            number = Joined(QStringLiteral("CAST(round(10000 * (%1)) AS INTEGER)"), {number}, number.Kind);
        number.Kind = ValueKind::Money;
    }
    static void Match(SqlFormula& a, SqlFormula& b) {
        if (a.Kind == b.Kind) return;
        if (a.Kind == ValueKind::Money && b.Kind == ValueKind::Number) Scale(b);
        if (a.Kind == ValueKind::Number && b.Kind == ValueKind::Money) Scale(a);
        if (a.Kind == ValueKind::Time && b.Kind == ValueKind::Date)
            a = Joined(QStringLiteral("substr(%1, 1, 10)"), {a}, ValueKind::Date);
        if (a.Kind == ValueKind::Date && b.Kind == ValueKind::Time) Match(b, a);
    }

    // As a balanced tree: the database takes no deep ones.
    SqlFormula Chain(const FormulaNode& node, qsizetype first, qsizetype count) {
        if (count == 1) return Compile(node.Parts[first]);
        const qsizetype half = count / 2;
        return Joined(QStringLiteral("(%1) ") + node.Name + QStringLiteral(" (%2)"),
                      {Chain(node, first, half), Chain(node, first + half, count - half)}, ValueKind::YesNo);
    }
    SqlFormula Binary(const FormulaNode& node) {
        if (node.Name == u"AND" || node.Name == u"OR") return Chain(node, 0, node.Parts.size());
        SqlFormula left = Compile(node.Parts[0]), right = Compile(node.Parts[1]);
        const QString& sign = node.Name;
        const bool leftMoney = left.Kind == ValueKind::Money, rightMoney = right.Kind == ValueKind::Money;
        if (sign == u"*") {
            if (leftMoney && rightMoney)
                Mistake(QStringLiteral("two amounts cannot be multiplied"), node.Position);
            if (leftMoney)
                return Joined(QStringLiteral("MoneyTimes(%1, %2)"), {left, right}, ValueKind::Money);
            if (rightMoney)
                return Joined(QStringLiteral("MoneyTimes(%2, %1)"), {left, right}, ValueKind::Money);
            return Joined(QStringLiteral("(%1) * (%2)"), {left, right}, ValueKind::Number);
        }
        if (sign == u"/") {
            if (leftMoney && !rightMoney && scope.IsShare())
                return Joined(QStringLiteral("(%1) / (10000.0 * nullif(%2, 0))"), {left, right},
                              ValueKind::Number);
            if (leftMoney && !rightMoney)
                return Joined(QStringLiteral("MoneyTimes(%1, 1.0 / nullif(%2, 0))"), {left, right},
                              ValueKind::Money);
            Match(left, right);
            return Joined(QStringLiteral("1.0 * (%1) / nullif(%2, 0)"), {left, right}, ValueKind::Number);
        }
        if (sign == u"+" || sign == u"-" || sign == u"&") return Sum(sign, left, right);
        Match(left, right);
        return Joined(QStringLiteral("(%1) ") + sign + QStringLiteral(" (%2)"), {left, right},
                      ValueKind::YesNo);
    }
    static SqlFormula Sum(const QString& sign, SqlFormula left, SqlFormula right) {
        const bool texts = left.Kind == ValueKind::Text || right.Kind == ValueKind::Text;
        if (texts || sign == u"&")
            return Joined(QStringLiteral("coalesce(%1, '') || coalesce(%2, '')"), {left, right},
                          ValueKind::Text);
        if (left.Kind == ValueKind::Date && right.Kind == ValueKind::Date)
            return Joined(QStringLiteral("CAST(julianday(%1) - julianday(%2) AS INTEGER)"), {left, right},
                          ValueKind::Number);
        if (left.Kind == ValueKind::Date)
            return Joined(
                QStringLiteral("date(%1, '%3' || (%2) || ' days')").replace(QStringLiteral("%3"), sign),
                {left, right}, ValueKind::Date);
        Match(left, right);
        return Joined(QStringLiteral("(%1) ") + sign + QStringLiteral(" (%2)"), {left, right}, left.Kind);
    }
    SqlFormula Membership(const FormulaNode& node) {
        SqlFormula sought = Compile(node.Parts[0]);
        QList<SqlFormula> parts{sought};
        for (int i = 1; i < node.Parts.size(); ++i) {
            parts.append(Compile(node.Parts[i]));
            Match(sought, parts.last());
        }
        parts[0] = sought;
        if (node.Type == FormulaNode::Range)
            return Joined(QStringLiteral("(%1) BETWEEN (%2) AND (%3)"), parts, ValueKind::YesNo);
        SqlFormula list; // grows in place: thousands of invoices may be chosen
        for (const SqlFormula& value : parts.sliced(1)) {
            list.Text += (list.Text.isEmpty() ? QString() : QStringLiteral(", ")) + value.Text;
            list.Bound += value.Bound;
            list.Fixed = list.Fixed && value.Fixed;
        }
        return Joined(QStringLiteral("(%1) IN (%2)"), {sought, list}, ValueKind::YesNo);
    }
    SqlFormula If(const FormulaNode& node) {
        const SqlFormula condition = Compile(node.Parts[0]);
        SqlFormula yes = Compile(node.Parts[1]);
        if (node.Parts.size() == 2)
            return Joined(QStringLiteral("CASE WHEN %1 THEN %2 END"), {condition, yes}, yes.Kind);
        SqlFormula no = Compile(node.Parts[2]);
        Match(yes, no);
        return Joined(QStringLiteral("CASE WHEN %1 THEN %2 ELSE %3 END"), {condition, yes, no}, yes.Kind);
    }
    SqlFormula Call(const FormulaNode& node) {
        QList<SqlFormula> arguments;
        for (const Formula& part : node.Parts) arguments.append(Compile(part));
        for (const Routine& routine : Routines()) {
            if (node.Name.compare(QLatin1String(routine.Name), Qt::CaseInsensitive) != 0) continue;
            if (!routine.Arguments.contains(int(arguments.size())))
                Mistake(QStringLiteral("%1 takes %2 values").arg(node.Name).arg(routine.Arguments.last()),
                        node.Position);
            if (arguments.size() < routine.Arguments.last())
                arguments.append(SqlFormula::Constant(255, ValueKind::Number));
            return Joined(QLatin1String(routine.Sql), arguments,
                          routine.SameKind ? arguments[0].Kind : routine.Kind);
        }
        Mistake(QStringLiteral("there is no \"%1\"").arg(node.Name), node.Position);
    }

    FormulaScope& scope;
};

} // namespace

Formula ParseFormula(const QString& text) {
    return Parser(text).Whole();
}

QList<Formula> ParseFormulas(const QString& text) {
    return Parser(text).List();
}

Formula ConstantFormula(const Value& value, ValueKind kind) {
    return std::make_shared<const FormulaNode>(
        FormulaNode{.Type = FormulaNode::Constant, .Literal = value, .Kind = kind});
}

QString FormulaText(const QString& text) {
    QString doubled = text;
    return u'"' + doubled.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

SqlFormula CompileFormula(const Formula& formula, FormulaScope& scope) {
    return Compiler(scope).Compile(formula);
}
