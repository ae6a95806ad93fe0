#include "exchange/XmlFile.h"

#include "shared/Session.h"
#include "shared/data/Files.h"
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QXmlStreamReader>

namespace {

constexpr int Deepest = 50;   // these documents have four levels
constexpr int Most = 2000000; // elements and attributes together, which take more memory than the file
constexpr qint64 Largest = 64 * 1024 * 1024;

XmlElement ReadElement(QXmlStreamReader& xml, int& count, int depth = 0) {
    XmlElement element{xml.name().toString(), {}, {}, int(xml.lineNumber())};
    for (const QXmlStreamAttribute& attribute : xml.attributes())
        element.Attributes.append({attribute.name().toString(), attribute.value().toString()});
    count += 1 + int(element.Attributes.size());
    if (count > Most) xml.raiseError(QStringLiteral("The document is too large."));
    if (depth > Deepest) xml.raiseError(QStringLiteral("Its elements are nested too deeply."));
    while (xml.readNextStartElement()) element.Children.append(ReadElement(xml, count, depth + 1));
    return element;
}

void WriteElement(QXmlStreamWriter& xml, const XmlElement& element) {
    xml.writeStartElement(element.Name);
    for (const auto& [name, value] : element.Attributes) {
        QString text = value; // old data hold characters that no document may have
        xml.writeAttribute(name, text.removeIf([](QChar c) { return c < u' ' && c != u'\t' && c != u'\n'; }));
    }
    for (const XmlElement& child : element.Children) WriteElement(xml, child);
    xml.writeEndElement();
}

} // namespace

QString XmlElement::Value(const char* attribute) const {
    for (const auto& [name, value] : Attributes)
        if (name == QLatin1String(attribute)) return value;
    return {};
}

QList<XmlElement> XmlElement::Named(const char* name) const {
    QList<XmlElement> found;
    for (const XmlElement& child : Children)
        if (child.Name == QLatin1String(name)) found << child;
    return found;
}

XmlElement& XmlElement::Add(const char* name, const QList<std::pair<QString, QString>>& attributes) {
    return Children.emplaceBack(XmlElement{QString::fromLatin1(name), attributes, {}});
}

std::optional<XmlElement> ReadXml(const QString& path, QString& problem) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() > Largest) {
        problem = file.isOpen() ? QStringLiteral("The file is too large.") : file.errorString();
        return {};
    }
    QXmlStreamReader xml(&file);
    std::optional<XmlElement> root;
    int count = 0;
    if (xml.readNextStartElement()) root = ReadElement(xml, count);
    while (!xml.atEnd()) xml.readNext(); // what follows must be sound too
    if (!xml.hasError() && root) return root;
    problem = QStringLiteral("Line %1: %2").arg(xml.lineNumber()).arg(xml.errorString());
    return {};
}

bool WriteXml(const QString& path, const XmlElement& root, QString& problem) {
    WholeFile file(path);
    if (file.open(QIODevice::WriteOnly)) {
        QXmlStreamWriter xml(&file);
        xml.setAutoFormatting(true);
        xml.writeStartDocument();
        WriteElement(xml, root);
        xml.writeEndDocument();
        if (file.Commit()) return true;
    }
    problem = file.errorString();
    return false;
}

bool FileAway(const QString& document, const QDateTime& written, QString& problem) {
    const QString folder = Session().DataPath + QStringLiteral("/Processed");
    const QFileInfo name(document);
    const QString target = QStringLiteral("%1/%2-%3.xml")
                               .arg(folder, name.completeBaseName(),
                                    QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMddhhmmss")));
    if (name.exists() && name.lastModified() != written) {
        problem = QStringLiteral("There is a new file in its place.  Please open that one too.");
        return false;
    }
    if (!MakeSharedFolder(folder)) {
        problem = QStringLiteral("The folder %1 cannot be created.").arg(QDir::toNativeSeparators(folder));
        return false;
    }
    try {
        Rename(document, target);
        return true;
    } catch (const DatabaseError& failure) {
        problem = failure.Text();
        return false;
    }
}
