#include "po/clsPOPending.h"

QString POStatusName(const QString& status) {
    static const QStringList names{QStringLiteral("Pending"), QStringLiteral("Revised Pending"),
                                   QStringLiteral("Issued"), QStringLiteral("Invoiced"),
                                   QStringLiteral("Complete")};
    return names.value(status.isEmpty() ? -1 : status.toInt());
}

void clsPOPending::Loaded() {
    Lines.Forget();
    revision.reset();
}

clsPORevisions& clsPOPending::PORevision() {
    if (!revision) {
        revision = std::make_unique<clsPORevisions>(DataFile());
        if (!revision->Read("=", Number(), Revision())) {
            revision->AddNew();
            revision->PoNumber = Number();
            revision->Revision = Revision();
        }
    }
    return *revision;
}
