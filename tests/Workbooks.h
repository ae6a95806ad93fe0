/*
 * Builds a small spreadsheet package for tests by zipping hand-made XML. The sheets are stored one
 * by one while the list of their names and the relations to their parts grow beside them; the
 * parts that need the finished lists follow. Names and rows go in unescaped, so callers must pass
 * valid XML.
 */
#pragma once

#include <QStringList>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

// Writes a workbook of the newer kind. Each sheet is the XML of its rows, as
// "<row><c><v>40100</v></c></row>".
inline void WriteWorkbook(const QString& file, const QList<std::pair<QString, QString>>& sheets) {
    QuaZip zip(file);
    zip.open(QuaZip::mdCreate);
    const auto write = [&](const QString& name, const QString& content) {
        QuaZipFile part(&zip);
        part.open(QIODevice::WriteOnly, QuaZipNewInfo(name));
        part.write(QStringLiteral("<?xml version=\"1.0\"?>").toUtf8() + content.toUtf8());
        part.close();
    };
    QString names, relations;
    for (int i = 1; i <= sheets.size(); ++i) {
        // The id must match the Relationship below: sheet 2 is r2 in both.
        names += QStringLiteral("<sheet name=\"%1\" sheetId=\"%2\" r:id=\"r%2\"/>")
                     .arg(sheets[i - 1].first)
                     .arg(i);
        relations +=
            QStringLiteral("<Relationship Id=\"r%1\" Type=\"x/worksheet\" Target=\"sheet%1.xml\"/>").arg(i);
        write(QStringLiteral("xl/sheet%1.xml").arg(i),
              QStringLiteral("<worksheet><sheetData>%1</sheetData></worksheet>").arg(sheets[i - 1].second));
    }
    write(QStringLiteral("xl/workbook.xml"),
          QStringLiteral("<workbook xmlns:r=\"r\"><sheets>%1</sheets></workbook>").arg(names));
    write(QStringLiteral("xl/_rels/workbook.xml.rels"),
          QStringLiteral("<Relationships>%1</Relationships>").arg(relations));
    // Cells refer to these by position: 0 is Wages, 1 is $100.00, split into two runs that a
    // reader has to join.
    write(QStringLiteral("xl/sharedStrings.xml"),
          QStringLiteral("<sst><si><t>Wages</t></si><si><r><t>$1</t></r><r><t>00.00</t></r></si></sst>"));
    // A cell's style is a position in cellXfs: 1 leads to the format defined here, 2 to a built-in
    // date format.
    write(QStringLiteral("xl/styles.xml"),
          QStringLiteral("<styleSheet><numFmts><numFmt numFmtId=\"164\" formatCode=\"mmm\\-yy\"/></numFmts>"
                         "<cellXfs><xf numFmtId=\"0\"/><xf numFmtId=\"164\"/><xf numFmtId=\"14\"/></cellXfs>"
                         "</styleSheet>"));
    zip.close();
}
