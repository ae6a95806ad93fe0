// What the program's texts name in the help is a heading there.
TEST(HelpTest, WhatTheProgramNamesInTheHelpIsAHeading) {
    const QString project = QFileInfo(QString::fromLatin1(__FILE__)).path() + QStringLiteral("/../..");
    const auto read = [](const QString& path) {
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::ReadOnly)) << qPrintable(path);
        return QString::fromUtf8(file.readAll());
    };
    const QString help = read(project + QStringLiteral("/help/Help.md"));
    const QRegularExpression joint(QStringLiteral("(?<!\\\\)\"\\s+\"")); // of a text that takes several lines
    const QRegularExpression named(QStringLiteral("\\\\\"([^\"\\\\]+)\\\\\" in the help"));
    int references = 0;
    for (QDirIterator at(project + QStringLiteral("/src"), {QStringLiteral("*.cpp")}, QDir::Files,
                         QDirIterator::Subdirectories);
         at.hasNext();)
        for (const QString file = at.next(); const auto& found : named.globalMatch(read(file).remove(joint))) {
            ++references;
            EXPECT_TRUE(help.contains(QStringLiteral("# %1\n").arg(found.captured(1))))
                << qPrintable(file) << ": " << qPrintable(found.captured(1));
        }
    EXPECT_GT(references, 5);
}
