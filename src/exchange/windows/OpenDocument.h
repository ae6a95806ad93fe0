#pragma once

#include "exchange/XmlFile.h"

struct OpenedDocument {
    QString File;
    XmlElement Root;
};
// Lets the user choose an XML document and reads it. What is wrong with it is said after the problem.
std::optional<OpenedDocument> OpenDocument(const QString& title, const QString& caption, const QString& problem,
                                           const QString& name = {});
// A document of another company is taken only when the user wants that.
bool IsForThisCompany(int company, const QString& caption);
