/*
 * Sets up the books that the exchange tests share and turns text into documents for them. The
 * starting numbers matter: purchase orders count up from 41 and vendor invoices from 900, and
 * expectations name them.
 */
#pragma once

#include "ap/clsAPVendor.h"
#include "exchange/Sales.h"
#include "po/POMessages.h"
#include "po/PurchaseOrders.h"
#include <QTemporaryDir>

// Job 200 with its category 100; documents lie in a folder of their own.
template <class Base = CompanyTest> class ExchangeBooks : public PurchaseOrderBooks<Base> {
protected:
    ExchangeBooks() {
        ControlInfo().POForceAutonumbering = true;
        ControlInfo().PONumberingBase = "S";
        ControlInfo().POSystemBasedSequencing = 41;
        ControlInfo().APNextInvoiceNumber = 900;
        EXPECT_TRUE(ControlInfo().Save());
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = "ACME";
        vendor.Name = "Acme Lumber";
        EXPECT_TRUE(vendor.Save());
    }
    // Writing the same name again replaces the document. The file is closed when the function
    // returns, so the path can be read at once.
    QString File(const char* name, const QByteArray& text) {
        QFile file(folder.filePath(QString::fromLatin1(name)));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        return file.fileName();
    }
    XmlElement Xml(const QByteArray& text) {
        QString problem;
        const auto root = ReadXml(File("a.xml", text), problem);
        EXPECT_TRUE(root) << qPrintable(problem);
        // A document that cannot be read fails the test but still gives an empty element.
        return root.value_or(XmlElement());
    }
    static QStringList Create(const QList<NewOrder>& orders) {
        QStringList numbers;
        EXPECT_TRUE(RunInTransaction(CompanyDatabase(), POTitle, [&] { numbers = CreateOrders(orders); }));
        return numbers;
    }
    QTemporaryDir folder;
};
