#include "shared/workbook/WorkbookReaders.h"

#include "shared/values/Values.h"
#include <QXmlStreamReader>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

// The newer workbooks: XML files packed together.

namespace {

class Package {
public:
    explicit Package(const QString& file) : zip(file) {
        if (!zip.open(QuaZip::mdUnzip)) DamagedWorkbook();
    }
    bool Has(const QString& name) { return zip.setCurrentFile(name, QuaZip::csInsensitive); }

    QByteArray Part(const QString& name) {
        if (!Has(name)) DamagedWorkbook();
        QuaZipFile part(&zip);
        if (!part.open(QIODevice::ReadOnly)) DamagedWorkbook();
        // What a small file claims to unpack to may be anything.
        QByteArray content;
        for (QByteArray more; content.size() <= LargestWorkbook; content += more)
            if (more = part.read(1 << 16); more.isEmpty()) break;
        if (content.size() > LargestWorkbook) RefuseWorkbook("The workbook is too large.");
        part.close();
        if (part.getZipError() != UNZ_OK) DamagedWorkbook();
        return content;
    }

private:
    QuaZip zip;
};

QString Attribute(const QXmlStreamReader& xml, const char* name) {
    return xml.attributes().value(QLatin1String(name)).toString();
}

// Calls the function at the start of each element.
void ForEachElement(const QByteArray& part, const std::function<void(QXmlStreamReader&)>& work) {
    QXmlStreamReader xml(part);
    while (!xml.atEnd())
        if (xml.readNext() == QXmlStreamReader::StartElement) work(xml);
    if (xml.hasError()) DamagedWorkbook();
}

// The text of a cell: its runs, without what explains how to pronounce it.
QString RunsOf(QXmlStreamReader& xml) {
    QString text;
    while (xml.readNextStartElement()) {
        if (xml.name() == u"t") {
            text += xml.readElementText(QXmlStreamReader::IncludeChildElements);
        } else if (xml.name() == u"r") {
            while (xml.readNextStartElement())
                if (xml.name() == u"t")
                    text += xml.readElementText(QXmlStreamReader::IncludeChildElements);
                else
                    xml.skipCurrentElement();
        } else {
            xml.skipCurrentElement();
        }
    }
    return text;
}

QStringList SharedTexts(Package& package) {
    const QString part = QStringLiteral("xl/sharedStrings.xml");
    QStringList texts;
    if (package.Has(part))
        ForEachElement(package.Part(part), [&](QXmlStreamReader& xml) {
            if (xml.name() == u"si") texts << RunsOf(xml);
        });
    return texts;
}

CellStyles Styles(Package& package) {
    const QString part = QStringLiteral("xl/styles.xml");
    CellStyles styles;
    if (!package.Has(part)) return styles;
    bool ofCells = false;
    ForEachElement(package.Part(part), [&](QXmlStreamReader& xml) {
        if (xml.name() == u"cellStyleXfs") ofCells = false;
        if (xml.name() == u"cellXfs") ofCells = true;
        const int format = Attribute(xml, "numFmtId").toInt();
        if (xml.name() == u"numFmt") styles.DefineFormat(format, Attribute(xml, "formatCode"));
        if (xml.name() == u"xf" && ofCells) styles.AddStyle(format);
    });
    return styles;
}

class SheetReader {
public:
    SheetReader(Workbook::Sheet& sheet, const QStringList& texts, const CellStyles& styles)
        : sheet(sheet), texts(texts), styles(styles) {}

    void operator()(QXmlStreamReader& xml) {
        const QString place = Attribute(xml, "r");
        if (xml.name() == u"row") {
            row = place.isEmpty() ? row + 1 : place.toInt();
            column = 0;
        }
        if (xml.name() != u"c") return;
        ++column; // a cell that does not tell its place follows the one before
        if (!place.isEmpty()) {
            row = ParseCellCode(place).Row;
            column = ParseCellCode(place).Column;
        }
        sheet.Set(row, column, CellText(xml));
    }

private:
    QString CellText(QXmlStreamReader& xml) const {
        const QString type = Attribute(xml, "t");
        const int style = Attribute(xml, "s").toInt();
        QString text;
        bool isFormula = false;
        while (xml.readNextStartElement()) {
            isFormula = isFormula || xml.name() == u"f";
            if (xml.name() == u"v")
                text = xml.readElementText(QXmlStreamReader::IncludeChildElements);
            else if (xml.name() == u"is")
                text = RunsOf(xml);
            else
                xml.skipCurrentElement();
        }
        if (isFormula && text.isEmpty() && type != u"str")
            return QStringLiteral("#NOT CALCULATED: SAVE THE FILE IN EXCEL!");
        if (type == u"s") return texts.value(text.toInt());
        if (type == u"b") return text == u"1" ? QStringLiteral("TRUE") : QStringLiteral("FALSE");
        if (type == u"d") return DateText(QDate::fromString(text.left(10), Qt::ISODate));
        if (text.isEmpty() || (!type.isEmpty() && type != u"n")) return text;
        bool isNumber = false;
        const double number = text.toDouble(&isNumber);
        if (!isNumber) DamagedWorkbook();
        return styles.NumberText(number, style);
    }

    Workbook::Sheet& sheet;
    const QStringList& texts;
    const CellStyles& styles;
    int row = 0, column = 0;
};

} // namespace

QList<Workbook::Sheet> ReadPackedWorkbook(const QString& file) {
    Package package(file);
    const QString book = QStringLiteral("xl/workbook.xml");
    if (!package.Has(book)) ForeignWorkbook();
    QHash<QString, QString> parts; // of the worksheets
    ForEachElement(package.Part(QStringLiteral("xl/_rels/workbook.xml.rels")), [&](QXmlStreamReader& xml) {
        const QString target = Attribute(xml, "Target");
        if (Attribute(xml, "Type").endsWith(u"/worksheet"))
            parts.insert(Attribute(xml, "Id"),
                         target.startsWith(u'/') ? target.mid(1) : QStringLiteral("xl/") + target);
    });
    const QStringList texts = SharedTexts(package);
    CellStyles styles = Styles(package);
    QList<std::pair<QString, QString>> found;
    ForEachElement(package.Part(book), [&](QXmlStreamReader& xml) {
        if (xml.name() == u"workbookPr") styles.DaysFrom1904 = TextToBoolean(Attribute(xml, "date1904"));
        if (xml.name() != u"sheet") return;
        for (const QXmlStreamAttribute& attribute : xml.attributes())
            if (attribute.name() == u"id" && parts.contains(attribute.value().toString()))
                found.append({Attribute(xml, "name"), parts.value(attribute.value().toString())});
    });
    QList<Workbook::Sheet> sheets;
    for (const auto& [name, part] : found) {
        Workbook::Sheet sheet{name, {}};
        ForEachElement(package.Part(part), SheetReader(sheet, texts, styles));
        sheets << sheet;
    }
    return sheets;
}
