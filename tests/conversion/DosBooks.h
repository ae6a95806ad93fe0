/*
 * Builds a small but complete set of DOS data files in a temporary folder, for tests that convert
 * them into a company. Record turns numbered places into one line of such a file, Write puts lines
 * on disk, and the constructor uses both to lay down books that balance. A test then replaces
 * single files before it converts, and takes Invoice and Sale for records in which only the places
 * it cares about are spelled out.
 */
#pragma once

#include "conversion/DosConversion.h"
#include "gl/GLBooks.h"

// A company and the folder of its older books, company 1 of the DOS version.
template <class Company> class DosBooksOf : public GLBooks<Company> {
protected:
    using Fields = std::map<int, QVariant>; // texts and numbers, by their place

    // Places count from 1 and a place that is not given becomes an unquoted 0. Only int and double
    // values go out bare; anything else is quoted, even when empty, so {{1, 12}, {3, ""}} with a
    // count of 3 gives 12,0,"".
    static QByteArray Record(int count, const Fields& fields) {
        QByteArrayList cells;
        for (int i = 1; i <= count; ++i) {
            const auto field = fields.find(i);
            const bool isText = field != fields.end() && field->second.typeId() != QMetaType::Int &&
                                field->second.typeId() != QMetaType::Double;
            const QByteArray value =
                field == fields.end() ? QByteArray("0") : field->second.toString().toLatin1();
            cells << (isText ? '"' + value + '"' : value);
        }
        return cells.join(',');
    }
    // Lines end in CR LF and the file in Ctrl-Z, the DOS end-of-file mark. An empty list still
    // leaves a file, holding one blank line, which is not the same as removing it.
    void Write(const char* name, const QByteArrayList& lines) {
        QFile file(Dos.filePath(QLatin1String(name)));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(lines.join("\r\n") + "\r\n\x1A");
    }

    DosBooksOf() {
        Write("GENINFO.DA1", {Record(22, {{2, 700},
                                          {3, 1.5},
                                          {5, 12},
                                          {6, "ACME BUILDERS"},
                                          {7, "12 MAIN ST"},
                                          {8, "DENVER, CO 80202"},
                                          {9, ""},
                                          {10, "84-1234567CO-7654321"},
                                          {11, 101598},
                                          {20, 20000},
                                          {21, 10100},
                                          {22, 42000}})});
        Write("ARINFO.DA1", {"1,2,3,4,10100,21000", "12500,0,0,0,0"});
        Write("GLINFO2.DA1", {"10,98"});
        Write("GLPROLOS.DA1", {"49000", "29000"});
        // Cash of 500.25 on side 1 meets payables of 500.25 on side 2, so the ledger is in balance
        // before a test adds postings.
        const auto account = [](int number, int kind, const char* name, int side, double balance) {
            return Record(32, {{1, number}, {3, kind}, {4, name}, {6, side}, {7, 1}, {11, balance}});
        };
        Write("GLEDGER.DA1", {account(10000, 1, "ASSETS", 1, 0), account(10100, 0, "CASH", 1, 500.25),
                              account(12000, 0, "RECEIVABLES", 1, 0), account(19999, 2, "TOTAL ASSETS", 1, 0),
                              account(20000, 0, "PAYABLES", 2, 500.25), account(30100, 0, "SALES", 2, 0),
                              account(42000, 0, "COSTS", 1, 0), account(99999, -1, "DELETED", 1, 0)});
        // The value in place 3 is written as a double because it exceeds the largest int,
        // 2147483647, and a double still goes out without quotes.
        Write("APVENDOR.DA1", {Record(22, {{1, "acme"},
                                           {3, 3035551234.0},
                                           {4, "12-345"},
                                           {6, "ACME SUPPLY, INC"},
                                           {7, "PO BOX 5"},
                                           {8, "AUSTIN TX 78701-1234"},
                                           {9, ""},
                                           {12, 5}})});
        Write("APNVOICE.DA1", {Invoice({{2, 1}, {51, 10}, {6, 42000}, {31, 10}})});
        Write("ARCUST.DA1", {Record(9, {{1, "42"}, {6, "JONES"}, {7, ""}, {8, ""}, {9, "BOULDER"}})});
        Write("ARNVOICE.DA1", {Sale({{2, 1}, {10, 10}})});
        Write("PREMPL.DA1", {Record(108, {{1, "NOBODY"}})});
        Write("PRDEDUCT.DA1", {Record(62, {})});
        Write("JOBCOST.DA1", {Record(12, {{1, 12}, {3, 1}, {4, "JONES HOUSE"}})});
    }
    // Of vendor ACME, for materials
    static QByteArray Invoice(Fields fields) {
        // std::map::insert keeps a key that is already there, so these are only defaults: a caller
        // that passes place 1 gets its own vendor instead of acme.
        fields.insert({{1, "acme"}, {3, "STUDS"}, {26, 100198}, {27, 103198}, {29, 50}});
        return Record(80, fields);
    }
    // To customer 42
    static QByteArray Sale(Fields fields) {
        fields.insert({{1, "42"}, {4, "FRAMING"}, {5, 100198}, {7, 1}, {17, 12000}, {20, 30100}});
        return Record(21, fields);
    }

    // A member, so the folder exists before the constructor's body writes into it and is removed
    // together with the fixture.
    QTemporaryDir Dos;
};
