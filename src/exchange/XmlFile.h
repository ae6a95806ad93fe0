#pragma once

#include <QDateTime>
#include <QList>
#include <QMap>
#include <QString>
#include <optional>

// An element of an XML document with all that it holds. Documents from outside are read whole before anything
// is written to the books; their texts and processing instructions don't matter here.
struct XmlElement {
    QString Name;
    QList<std::pair<QString, QString>> Attributes; // in their order
    QList<XmlElement> Children;
    int Line = 0; // of the file that it was read from

    QString Value(const char* attribute) const; // "" when it is missing
    QList<XmlElement> Named(const char* name) const;
    XmlElement& Add(const char* name, const QList<std::pair<QString, QString>>& attributes = {});
};

// None, with the reason: the file can't be read or isn't well formed. Entities from outside are never loaded.
std::optional<XmlElement> ReadXml(const QString& file, QString& problem);
// The old file stays until the new one is whole. False with the reason.
bool WriteXml(const QString& file, const XmlElement& root, QString& problem);

// Puts a document that was applied into the folder "Processed" of this user's data, its name with the time
// before the ending. False with the reason, also when another one has taken its place since that time, at which it
// was last written when it was read.
bool FileAway(const QString& document, const QDateTime& written, QString& problem);
