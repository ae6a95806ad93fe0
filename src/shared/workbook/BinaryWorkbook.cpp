#include "shared/TextFile.h"
#include "shared/workbook/WorkbookReaders.h"

#include <QtEndian>
#include <cstring>

// The old workbooks: a stream of records in a file that is laid out like a small disk. Every place that the
// file names is checked before it is read.

namespace {

template <class Number> Number At(const QByteArray& bytes, qint64 place) {
    if (bytes.isNull() || place < 0 || place + qint64(sizeof(Number)) > bytes.size()) DamagedWorkbook();
    return qFromLittleEndian<Number>(bytes.constData() + place);
}
quint8 Byte(const QByteArray& bytes, qint64 place) {
    return At<quint8>(bytes, place);
}
quint16 Short(const QByteArray& bytes, qint64 place) {
    return At<quint16>(bytes, place);
}
quint32 Long(const QByteArray& bytes, qint64 place) {
    return At<quint32>(bytes, place);
}
double Double(const QByteArray& bytes, qint64 place) {
    const quint64 bits = At<quint64>(bytes, place);
    double number = 0;
    std::memcpy(&number, &bits, sizeof number);
    return number;
}
QString WideText(const QByteArray& bytes, qint64 place, int length) {
    QString text;
    for (int i = 0; i < length; ++i) text += QChar(Short(bytes, place + 2 * i));
    return text;
}

// The disk: sectors, chained by a table, with a directory of the streams in them.
class SectorFile {
public:
    explicit SectorFile(const QByteArray& file) : file(file), sector(Size(30)), smallSector(Size(32)) {
        QByteArray tableSectors = file.mid(76, 109 * 4);
        quint32 next = Long(file, 68);
        for (quint32 left = Long(file, 72); left > 0 && next < EndOfChain; --left) {
            const QByteArray more = Sector(next);
            tableSectors += more.left(sector - 4);
            next = Long(more, sector - 4);
            if (tableSectors.size() > file.size()) DamagedWorkbook();
        }
        const quint32 count = Long(file, 44);
        for (qint64 i = 0; i < count; ++i) {
            if (table.size() > file.size()) DamagedWorkbook();
            table += Sector(Long(tableSectors, i * 4));
        }
        directory = Chain(Long(file, 48));
        smallTable = Chain(Long(file, 60));
    }

    // Empty when there is no such stream.
    QByteArray Stream(const QString& name) const {
        QByteArray small; // the streams that are too small for sectors of their own
        for (qint64 entry = 0; entry + 128 <= directory.size(); entry += 128) {
            const int type = Byte(directory, entry + 66);
            const quint32 start = Long(directory, entry + 116), size = Long(directory, entry + 120);
            if (type == Root) small = Chain(start);
            const int length = std::min<int>(Short(directory, entry + 64), 64) / 2 - 1;
            if (type != File || WideText(directory, entry, length).compare(name, Qt::CaseInsensitive) != 0)
                continue;
            const QByteArray content = size >= Long(file, 56) ? Chain(start) : SmallChain(start, small);
            if (content.size() < size) DamagedWorkbook();
            return content.left(size);
        }
        return {};
    }

private:
    static constexpr quint32 EndOfChain = 0xFFFFFFFA; // and above: no sector
    enum EntryTypes { File = 2, Root = 5 };

    int Size(int place) const {
        const int power = Short(file, place);
        if (power < 6 || power > 12) DamagedWorkbook();
        return 1 << power;
    }
    QByteArray Sector(quint32 number) const {
        const qint64 place = (qint64(number) + 1) * sector;
        if (place >= file.size()) DamagedWorkbook();
        return file.mid(place, sector).leftJustified(sector, 0); // the last one may be cut short
    }
    // No chain is longer than the file: one that goes in a circle ends there.
    QByteArray Chain(quint32 number) const {
        QByteArray content;
        for (; number < EndOfChain; number = Long(table, qint64(number) * 4)) {
            if (content.size() > file.size()) DamagedWorkbook();
            content += Sector(number);
        }
        return content;
    }
    QByteArray SmallChain(quint32 number, const QByteArray& small) const {
        QByteArray content;
        for (; number < EndOfChain; number = Long(smallTable, qint64(number) * 4)) {
            const QByteArray more = small.mid(qint64(number) * smallSector, smallSector);
            if (more.isEmpty() || content.size() > small.size()) DamagedWorkbook();
            content += more;
        }
        return content;
    }

    const QByteArray& file;
    const int sector, smallSector;
    QByteArray table, smallTable, directory;
};

enum RecordTypes {
    Formula = 0x06,
    EndOfPart = 0x0A,
    DateMode = 0x22,
    Protected = 0x2F,
    Continued = 0x3C,
    SheetPlace = 0x85,
    Numbers = 0xBD,
    RichLabel = 0xD6,
    Style = 0xE0,
    SharedTextTable = 0xFC,
    SharedLabel = 0xFD,
    Number = 0x203,
    Label = 0x204,
    TrueOrError = 0x205,
    FormulaText = 0x207,
    ShortNumber = 0x27E,
    Format = 0x41E,
    BeginOfPart = 0x809
};

// A text that may run on in further records, each of which tells anew whether its letters take two bytes.
class SharedTextReader {
public:
    explicit SharedTextReader(const QList<QByteArray>& records) : records(records) {}

    QStringList Read() {
        Skip(4);
        QStringList texts;
        for (quint32 left = Number(4); left > 0 && !AtEnd(); --left) texts << Text();
        return texts;
    }

private:
    bool AtEnd() {
        while (record < records.size() && place >= records[record].size()) {
            ++record;
            place = 0;
        }
        return record >= records.size();
    }
    quint32 Number(int bytes) {
        quint32 number = 0;
        for (int i = 0; i < bytes; ++i) {
            if (AtEnd()) DamagedWorkbook();
            number |= quint32(Byte(records[record], place++)) << (8 * i);
        }
        return number;
    }
    void Skip(qint64 bytes) {
        while (bytes > 0 && !AtEnd()) {
            const qint64 step = std::min<qint64>(bytes, records[record].size() - place);
            place += step;
            bytes -= step;
        }
    }
    QString Text() {
        const quint32 length = Number(2);
        quint32 flags = Number(1);
        const qint64 runs = flags & 8 ? Number(2) : 0;
        const qint64 pronunciation = flags & 4 ? Number(4) : 0;
        QString text;
        for (quint32 i = 0; i < length; ++i) {
            if (place >= records[record].size()) flags = Number(1);
            text += QChar(char16_t(Number(flags & 1 ? 2 : 1)));
        }
        Skip(runs * 4 + pronunciation);
        return text;
    }

    const QList<QByteArray>& records;
    qsizetype record = 0;
    qint64 place = 0;
};

class RecordReader {
public:
    explicit RecordReader(const QByteArray& stream) : stream(stream) {
        if (!Next() || type != BeginOfPart) DamagedWorkbook();
        hasWideTexts = Short(data, 0) >= 0x600;
    }

    QList<Workbook::Sheet> Read() {
        QList<std::pair<QString, quint32>> places;
        while (Next() && type != EndOfPart) {
            if (type == Protected) ProtectedWorkbook();
            if (type == DateMode) styles.DaysFrom1904 = Short(data, 0) == 1;
            if (type == Format) styles.DefineFormat(Short(data, 0), Text(2, hasWideTexts ? 2 : 1));
            if (type == Style) styles.AddStyle(Short(data, 2));
            if (type == SheetPlace && Byte(data, 5) == 0) places.append({Text(6, 1), Long(data, 0)});
            if (type == SharedTextTable) {
                QList<QByteArray> records{data};
                while (Short(stream, next) == Continued && Next()) records << data;
                texts = SharedTextReader(records).Read();
            }
        }
        QList<Workbook::Sheet> sheets;
        for (const auto& [name, place] : places) {
            sheets.append({name, {}});
            next = place;
            ReadSheet(sheets.last());
        }
        return sheets;
    }

private:
    bool Next() {
        if (next + 4 > stream.size()) return false;
        type = Short(stream, next);
        const int length = Short(stream, next + 2);
        if (next + 4 + length > stream.size()) DamagedWorkbook();
        data = stream.mid(next + 4, length);
        next += 4 + length;
        return true;
    }

    // With its length before it, in one or two bytes.
    QString Text(int place, int lengthBytes) const {
        const int length = lengthBytes == 1 ? Byte(data, place) : Short(data, place);
        place += lengthBytes;
        if (!hasWideTexts) return FromWindowsLetters(data.mid(place, length));
        const bool isWide = Byte(data, place) & 1;
        return isWide ? WideText(data, place + 1, length) : QString::fromLatin1(data.mid(place + 1, length));
    }

    void ReadSheet(Workbook::Sheet& sheet) {
        int depth = 0; // charts lie within their sheet
        CellCode formula;
        while (Next()) {
            if (type == BeginOfPart) ++depth;
            if (type == EndOfPart && --depth <= 0) return;
            if (depth != 1) continue;
            if (type == FormulaText && formula.IsValid()) sheet.Set(formula.Row, formula.Column, Text(0, 2));
            if (type == Numbers) {
                const int row = Short(data, 0) + 1, column = Short(data, 2) + 1;
                for (int i = 0; 4 + (i + 1) * 6 + 2 <= data.size(); ++i)
                    sheet.Set(row, column + i, ShortNumberText(4 + i * 6));
            }
            const QString text = CellText();
            if (type == Formula) formula = {Short(data, 0) + 1, Short(data, 2) + 1};
            if (!text.isEmpty()) sheet.Set(Short(data, 0) + 1, Short(data, 2) + 1, text);
        }
    }

    QString CellText() const {
        switch (type) {
        case SharedLabel:
            return texts.value(Long(data, 6));
        case Label:
        case RichLabel:
            return Text(6, 2);
        case Number:
            return styles.NumberText(Double(data, 6), Short(data, 4));
        case ShortNumber:
            return ShortNumberText(4);
        case TrueOrError:
            return Byte(data, 7) ? ErrorText(Byte(data, 6)) : TruthText(Byte(data, 6));
        case Formula:
            if (Short(data, 12) != 0xFFFF) return styles.NumberText(Double(data, 6), Short(data, 4));
            if (Byte(data, 6) == 1) return TruthText(Byte(data, 8));
            if (Byte(data, 6) == 2) return ErrorText(Byte(data, 8));
            return {}; // a text follows in its own record
        default:
            return {};
        }
    }
    static QString TruthText(int value) { return value ? QStringLiteral("TRUE") : QStringLiteral("FALSE"); }
    static QString ErrorText(int code) {
        static const QHash<int, QString> errors{
            {0x00, QStringLiteral("#NULL!")},  {0x07, QStringLiteral("#DIV/0!")},
            {0x0F, QStringLiteral("#VALUE!")}, {0x17, QStringLiteral("#REF!")},
            {0x1D, QStringLiteral("#NAME?")},  {0x24, QStringLiteral("#NUM!")}};
        return errors.value(code, QStringLiteral("#N/A"));
    }

    // A style and four bytes: a whole number or the first half of a double, either in hundredths.
    QString ShortNumberText(int place) const {
        const quint32 packed = Long(data, place + 2);
        double number = qint32(packed) >> 2;
        if (!(packed & 2)) {
            const quint64 bits = quint64(packed & ~3u) << 32;
            std::memcpy(&number, &bits, sizeof number);
        }
        return styles.NumberText(packed & 1 ? number / 100 : number, Short(data, place));
    }

    const QByteArray& stream;
    qint64 next = 0; // record
    int type = 0;
    QByteArray data;
    bool hasWideTexts = false;
    CellStyles styles;
    QStringList texts;
};

} // namespace

QList<Workbook::Sheet> ReadBinaryWorkbook(const QByteArray& file) {
    const SectorFile sectors(file);
    QByteArray stream = sectors.Stream(QStringLiteral("Workbook"));
    if (stream.isEmpty()) stream = sectors.Stream(QStringLiteral("Book"));
    if (stream.isEmpty() && !sectors.Stream(QStringLiteral("EncryptedPackage")).isEmpty())
        ProtectedWorkbook(); // of the newer kind
    if (stream.isEmpty()) ForeignWorkbook();
    return RecordReader(stream).Read();
}
