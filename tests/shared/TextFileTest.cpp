#include "shared/TextFile.h"

#include <QFile>
#include <QStringEncoder>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(TextFile, ReadsTheLettersOfAllSystems) {
    const QString text = QStringLiteral("1,“Door” – 6′ ™\r\n\r\n2,é\r\n");
    const auto encoded = [&text](QStringConverter::Encoding encoding, QStringConverter::Flag mark) {
        return QByteArray(QStringEncoder(encoding, mark)(text));
    };
    constexpr auto marked = QStringConverter::Flag::WriteBom, plain = QStringConverter::Flag::Default;
    const QString lines = QStringLiteral("1,“Door” – 6′ ™||2,é");
    const std::pair<QByteArray, QString> files[] = {
        {text.toUtf8(), lines},
        {encoded(QStringConverter::Utf8, marked), lines},
        {encoded(QStringConverter::Utf16LE, marked), lines},
        {encoded(QStringConverter::Utf16BE, plain), lines},
        {"1,\x93"
         "Door\x94 \x96 \x99\x81\n2,\xC3\xA9",
         QStringLiteral("1,“Door” – ™\u0081|2,é")},
        {QByteArray("12\0,x\0 \r2\n\x1a\0", 12), QStringLiteral("12 ,x|2")},
        {"", {}}};
    QTemporaryDir folder;
    for (const auto& [bytes, expected] : files) {
        QFile file(folder.filePath(QStringLiteral("a.txt")));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        TextFile read;
        QString problem;
        ASSERT_TRUE(read.Open(file.fileName(), problem)) << qPrintable(problem);
        QStringList found;
        while (read.NextLine()) found << read.Line();
        EXPECT_EQ(found.join(u'|'), expected) << bytes.toPercentEncoding().constData();
    }
}
