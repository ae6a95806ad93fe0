#pragma once

#include "pr/clsPRTax.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// While it lives, the program has the taxes of another folder: none until some are installed.
class TaxFolder {
public:
    TaxFolder() { qputenv("TW_PROGRAM_FOLDER", folder.path().toLocal8Bit()); }
    ~TaxFolder() { qputenv("TW_PROGRAM_FOLDER", installed); }

    void Install(const QByteArray& rates) {
        Write("rates-1.tsv", "State\tStatus\tVariable\tEffective date\tValue 1\tValue 2\n" + rates);
        Write("names.tsv", "Table\tCode\tDescription\n");
        MakeTaxDatabase(folder.path(), folder.path());
    }

private:
    void Write(const char* name, const QByteArray& text) {
        QFile file(folder.filePath(QString::fromLatin1(name)));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }

    QTemporaryDir folder;
    QByteArray installed = qgetenv("TW_PROGRAM_FOLDER");
};
