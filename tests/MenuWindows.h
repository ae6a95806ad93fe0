#pragma once

#include "Reports.h"
#include "Windows.h"
#include "shell/Program.h"
#include "shell/windows/frmLogin.h"
#include "shell/windows/frmTW.h"

// Opens an entry on file: the first that the key's lists offer, or this one where a window picks it.
inline void OpenSomeEntry(EntryWindow& window, const QString& item, QStringList key = {}) {
    static const QMap<QString, QStringList> picked = {
        {QStringLiteral("mnuAPAdd"), {"PRAIRI", "88214"}},
        {QStringLiteral("mnuAPVendors"), {"BRIGHT"}},
        {QStringLiteral("mnuARCustomers"), {"OAKTER"}},
        {QStringLiteral("mnuARRecurringInvoices"), {"OAKTER", "MAINT"}},
        {QStringLiteral("mnuGLAccounts"), {"10100", "0"}},
        {QStringLiteral("mnuJCJobs"), {"4010"}},
        {QStringLiteral("mnuPREmployees"), {"101"}},
        {QStringLiteral("mnuPOPending"), {"5001"}}};
    if (picked.contains(item)) {
        ASSERT_TRUE(window.OpenKey(picked[item])) << qPrintable(item);
        return;
    }
    QList<Entry*> keys;
    for (const auto& entry : window.Entries())
        if (entry->IsKey()) keys.append(entry.get());
    if (key.size() >= keys.size() || !keys[key.size()]->Rules().List) return;
    const CodeList codes = keys[key.size()]->Rules().List();
    for (const CodeAndName& code : codes.mid(0, 20)) {
        const QStringList longer = key + QStringList{code.Code};
        window.OpenKey(longer);
        Settle();
        if (Find(window, "btnDelete").isEnabled()) return;
        OpenSomeEntry(window, item, longer);
        if (Find(window, "btnDelete").isEnabled()) return;
    }
}

// Opens the window of each menu item in the demonstration company, one after another. The item is told before.
inline void ThroughTheMenus(const QSize& room, QString& item, const std::function<void(Window&)>& look) {
    ReportTray tray;
    const FirstStart start;
    frmTW main;
    main.showNormal();
    main.resize(main.FirstSize(room));
    ASSERT_TRUE(EnterCompany(2, SystemManager));
    main.Refresh();
    QStringList items = KnownCommands();
    items.sort();
    for (const QString& next : std::as_const(items)) {
        if (next == u"mnuExit" || next == u"mnuContents" || next == u"mnuChangeCompany") continue;
        item = next;
        if (!ConditionOf(item)) continue;
        CommandOf(item)();
        Settle();
        for (Window* window : OpenWindows()) look(*window);
        for (Window* window : OpenWindows()) delete window;
        main.findChild<QMdiArea*>()->closeAllSubWindows();
        Settle();
    }
}
