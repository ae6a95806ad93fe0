#include "shared/window/Selection.h"

#include <QMap>

namespace {

QMap<Codes, std::function<CodeList(const CodeContext&)>>& Lists() {
    static QMap<Codes, std::function<CodeList(const CodeContext&)>> lists;
    return lists;
}

} // namespace

CodeSource::CodeSource(Codes kind, std::function<CodeList(const CodeContext&)> list) {
    Lists().insert(kind, std::move(list));
}

CodeList ListOf(Codes kind, const CodeContext& context) {
    const auto list = Lists().value(kind);
    return list ? list(context) : CodeList();
}

QString NameOf(Codes kind, const QString& code, const CodeContext& context) {
    for (const CodeAndName& row : ListOf(kind, context))
        if (row.Code.trimmed().compare(code.trimmed(), Qt::CaseInsensitive) == 0) return row.Name;
    return {};
}
