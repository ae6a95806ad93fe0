TEST(HelpTest, WhatTheProgramAndTheHelpReferToIsAHeading) {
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
    const auto expectHeadings = [&](const QString& place, const QString& text,
                                    const QRegularExpression& reference) {
        for (const auto& found : reference.globalMatch(text)) {
            ++references;
            EXPECT_TRUE(help.contains(QStringLiteral("# %1\n").arg(found.captured(1))))
                << qPrintable(place) << ": " << qPrintable(found.captured(1));
        }
    };
    expectHeadings(QStringLiteral("Help.md"), help.simplified(),
                   QRegularExpression(QStringLiteral("see \"([^\"]+)\"")));
    for (QDirIterator at(project + QStringLiteral("/src"), {QStringLiteral("*.cpp")}, QDir::Files,
                         QDirIterator::Subdirectories);
         at.hasNext();) {
        const QString file = at.next();
        expectHeadings(file, read(file).remove(joint), named);
    }
    EXPECT_GT(references, 5);
}
