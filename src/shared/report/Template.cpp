#include "shared/report/Template.h"

#include "shared/data/Database.h"
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QXmlStreamReader>

QString TemplateElement::Attribute(const char* name, const QString& otherwise) const {
    return attributes.value(QLatin1String(name), otherwise);
}

void TemplateElement::Mistake(const QString& what) const {
    throw ReportError{QStringLiteral("%1, line %2, <%3>: %4.").arg(File).arg(Line).arg(Name, what),
                      ReportError::InFile};
}

void TemplateElement::Allow(const char* attributeNames, const char* childNames) const {
    const QStringList known = QString::fromLatin1(attributeNames).split(u' ');
    const QStringList children = QString::fromLatin1(childNames).split(u' ');
    for (auto attribute = attributes.begin(); attribute != attributes.end(); ++attribute)
        if (!known.contains(attribute.key()))
            Mistake(QStringLiteral("\"%1\" is unknown here").arg(attribute.key()));
    for (const TemplateElement& child : Children)
        if (!children.contains(child.Name))
            child.Mistake(QStringLiteral("this does not belong in <%1>").arg(Name));
}

TemplateElement ReadTemplate(const QString& path) {
    QFile file(FindFile(path));
    const QString name = QFileInfo(file.fileName()).fileName();
    if (!file.open(QIODevice::ReadOnly))
        throw ReportError{QStringLiteral("The report template %1 cannot be read: %2")
                              .arg(QDir::toNativeSeparators(file.fileName()), file.errorString()),
                          ReportError::InFile};
    QXmlStreamReader xml(&file);
    TemplateElement root;
    QList<TemplateElement> open;
    while (!xml.atEnd()) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            TemplateElement element;
            element.Name = xml.name().toString();
            element.File = name;
            element.Line = xml.lineNumber();
            for (const QXmlStreamAttribute& attribute : xml.attributes())
                element.attributes.insert(attribute.name().toString(), attribute.value().toString());
            open.append(element);
            break;
        }
        case QXmlStreamReader::Characters:
            if (!open.isEmpty()) open.last().Text += xml.text();
            break;
        case QXmlStreamReader::EndElement: {
            TemplateElement closed = open.takeLast();
            closed.Text = closed.Text.trimmed();
            if (open.isEmpty())
                root = closed;
            else
                open.last().Children.append(closed);
            break;
        }
        default:
            break;
        }
    }
    if (xml.hasError())
        throw ReportError{
            QStringLiteral("%1, line %2: %3").arg(name).arg(xml.lineNumber()).arg(xml.errorString()),
            ReportError::InFile};
    return root;
}
