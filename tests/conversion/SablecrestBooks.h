#pragma once

#include "conversion/Sablecrest.h"
#include "gl/GLBooks.h"

// A record of a fixed length, filled by columns that count from 1.
class Columns {
public:
    explicit Columns(int length) : bytes(length - 2, ' ') {}
    Columns& Put(int from, const QByteArray& text) {
        bytes.replace(from - 1, text.size(), text);
        return *this;
    }
    Columns& Right(int from, int to, const QByteArray& text) {
        return Put(to - text.size() + 1, text.right(to - from + 1));
    }
    operator QByteArray() const { return bytes + "\r\n"; }

private:
    QByteArray bytes;
};

// A company whose older files, those of company 7, lie in a folder.
template <class Company> class SablecrestBooks : public GLBooks<Company> {
protected:
    SablecrestBooks() {
        ControlInfo().ArchiveDataPath = this->Folder.path();
        ControlInfo().Save();
    }

    void Write(const char* name, const QByteArrayList& records) {
        QFile file(this->Folder.filePath(QString::fromLatin1(name) + QStringLiteral(".007")));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        for (const QByteArray& record : records) file.write(record);
    }
    SablecrestFiles Files() { return {QStringLiteral("7"), this->Folder.path()}; }
    ConversionRun Conversion{SablecrestTitle, QStringLiteral("Conversion")};
};
