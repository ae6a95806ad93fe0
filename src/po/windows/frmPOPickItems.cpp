#include "po/windows/frmPOPickItems.h"

#include "po/clsPOCatalog.h"
#include <QShortcut>

bool ItemSearch::Finds(const QString& code, const QString& description) const {
    const QString item = (InCode ? code : description).trimmed();
    QString sought = Text.trimmed();
    const bool before = sought.startsWith(u'*'), after = sought.endsWith(u'*');
    if (before) sought.remove(0, 1);
    if (after) sought.chop(1);
    if (before == after) return item.contains(sought, Qt::CaseInsensitive);
    return after ? item.startsWith(sought, Qt::CaseInsensitive) : item.endsWith(sought, Qt::CaseInsensitive);
}

frmPOSearch::frmPOSearch(ItemSearch& search) : Window(QStringLiteral("Search Criteria")) {
    Text.SetText(search.Text);
    Where.SetIndex(search.InCode ? 0 : 1);
    OKAndCancel([this, &search] {
        search = {Text.Text().trimmed(), Where.Index() == 0};
        return true;
    });
}

static QList<QStringList> PriceList(const CodeContext& context, bool isPriced, const ItemSearch& search) {
    QList<QStringList> rows;
    QSet<QString> priced;
    clsPOMasterCatalog item;
    clsPOVendorPrices price;
    const ReadLock together(item.DataFile());
    for (const clsPOVendorPrices& found :
         Each(price, "PrimaryKey", context.Division, context.Vendor, NoRegion)) {
        const bool isListed = item.Read("=", found.Division(), found.ItemCode());
        const QString name = isListed ? item.Name() : QString();
        priced.insert(found.ItemCode());
        if (search.Finds(found.ItemCode(), name))
            rows.append({found.ItemCode().trimmed(), name, found.OrderingUnitCost.Text(),
                         found.OrderingUnit(), (isListed ? item.UnitPrice() : Money()).ToText()});
    }
    if (isPriced) return rows;
    for (const clsPOMasterCatalog& found : Each(item, "PrimaryKey", context.Division))
        if (!priced.contains(found.ItemCode()) && search.Finds(found.ItemCode(), found.Name()))
            rows.append(
                {found.ItemCode().trimmed(), found.Name(), {}, found.PricingUnit(), found.UnitPrice.Text()});
    return rows;
}

frmPOPickItems::frmPOPickItems(const QString& caption, const QList<QStringList>& rows)
    : PickList(caption,
               {QStringLiteral("Code"), QStringLiteral("Description"), QStringLiteral("Vend. Cost"),
                QStringLiteral("Unit"), QStringLiteral("Def. Cost")},
               rows) {
    const auto search = [this] {
        searchAgain = true;
        Done(false);
    };
    ExitButton("btnSearch", QStringLiteral("&Search (F2)"), search);
    connect(new QShortcut(Qt::Key_F2, this), &QShortcut::activated, this, search);
}

QString frmPOPickItems::Pick(const CodeContext& context, bool isPriced) {
    const QString caption = isPriced
                                ? QStringLiteral("Vendor Price List: ") + context.Vendor.trimmed()
                                : QStringLiteral("Price List: ") + NameOf(Codes::Divisions, context.Division);
    ItemSearch search;
    frmPOSearch(search).Run();
    for (;;) {
        const QList<QStringList> rows = PriceList(context, isPriced, search);
        if (rows.isEmpty()) {
            AppMsgBox(QStringLiteral("No items were found."), InformationIcon, caption);
            if (search.Text.isEmpty() || !frmPOSearch(search).Run()) return {};
            continue;
        }
        QString chosen;
        frmPOPickItems list(caption, rows);
        list.Chosen = [&chosen](const QStringList& row) { chosen = row.first(); };
        if (list.Run() || !list.searchAgain) return chosen;
        frmPOSearch(search).Run();
    }
}

static const auto ofDivision = [](const CodeContext& context) {
    return frmPOPickItems::Pick(context, false);
};
static const CodePicker ordered(Codes::Items, CodeContext::PO, ofDivision);
static const CodePicker billed(Codes::Items, CodeContext::AR, ofDivision);
