#pragma once

#include "shared/report/Formula.h"
#include <QMap>

// An element of a report template as it stands in the file. What is read from it is checked: an attribute or
// element that nobody asked for is a mistake.
class TemplateElement {
public:
    QString Name;
    QString File;
    qint64 Line = 0;
    QString Text; // without the white space around it
    QList<TemplateElement> Children;

    QString Attribute(const char* name, const QString& otherwise = {}) const;
    bool Has(const char* name) const { return attributes.contains(QLatin1String(name)); }
    void Allow(const char* attributes, const char* children) const; // names parted by blanks
    [[noreturn]] void Mistake(const QString& what) const; // names the file, the line and the element

private:
    friend TemplateElement ReadTemplate(const QString&);
    QMap<QString, QString> attributes;
};
TemplateElement ReadTemplate(const QString& path);
