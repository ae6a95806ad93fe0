#include "shared/window/EntryWindow.h"

#include "shared/data/Record.h"
#include "shared/window/MainWindow.h"
#include <QtWidgets>

EntryWindow::EntryWindow(const QString& caption) : Window(caption) {
    btnSave = Button("btnSave", QStringLiteral("&Save"), [this] { Save(); });
    btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"), [this] { Cancel(); });
    btnDelete = Button("btnDelete", QStringLiteral("&Delete"), [this] { Delete(); });
    btnExit = ExitButton("btnExit", QStringLiteral("E&xit"));
    SetDefault(btnSave);
    btnSave->setEnabled(false);
    btnDelete->setEnabled(false);
    sideButtons = 0;
}

void EntryWindow::Edits(Record& edited, const QString& function) {
    record = &edited;
    lockFunction = function;
}

void EntryWindow::showEvent(QShowEvent* event) {
    if (!event->spontaneous() && !begun) {
        begun = true;
        open = !FirstKey();
        EnableEntry(open);
    }
    Window::showEvent(event);
}

Entry* EntryWindow::FirstKey() const {
    for (const auto& entry : Entries())
        if (entry->IsKey()) return entry.get();
    return nullptr;
}

void EntryWindow::SetFound(bool isFound) {
    found = isFound;
    btnDelete->setEnabled(found);
}

void EntryWindow::SetChanged(bool isChanged) {
    changed = isChanged;
    btnSave->setEnabled(changed);
}

void EntryWindow::UserChanged() {
    if (open) SetChanged();
}

void EntryWindow::EnableEntry(bool isOpen) {
    for (const auto& entry : Entries())
        if (!entry->IsKey()) entry->Enable(isOpen);
    for (EntryGrid* grid : Grids()) grid->setEnabled(isOpen);
}

void EntryWindow::EnableKey(bool enabled) {
    for (const auto& entry : Entries())
        if (entry->IsKey()) entry->Enable(enabled);
}

// A click on a field that is not enabled yet opens the entry, as Tab does.
void EntryWindow::mousePressEvent(QMouseEvent* event) {
    Window::mousePressEvent(event);
    if (open || !FinishField() || !open) return;
    QWidget* clicked = childAt(event->pos());
    if (clicked && clicked->isEnabled() && clicked->focusPolicy() != Qt::NoFocus)
        clicked->setFocus(Qt::MouseFocusReason);
}

QStringList EntryWindow::TypedKey() const {
    QStringList key;
    for (const auto& entry : Entries())
        if (entry->IsKey()) key << entry->Text();
    return key;
}

bool EntryWindow::ChangeKey() {
    const QStringList newKey = TypedKey();
    if (newKey == openKey) return true;
    if (newKey.contains(QString()) || !OpenEntry()) {
        QStringList old = openKey;
        for (const auto& entry : Entries())
            if (entry->IsKey()) entry->SetText(old.takeFirst());
        return false;
    }
    openKey = newKey;
    if (!found) return true;
    SetChanged(false);
    EnableKey(false);
    return true;
}

bool EntryWindow::KeyFinished() {
    if (open) return !NewKeyMayChange || ChangeKey();
    for (const auto& entry : Entries())
        if (entry->IsKey() && entry->IsBlank()) return true;
    open = true;
    EnableEntry(true);
    if (!OpenEntry()) {
        NextEntry();
        return false;
    }
    openKey = TypedKey();
    SetChanged(false);
    if (found || !NewKeyMayChange) EnableKey(false); // passes the focus on to the field after it
    return true;
}

bool EntryWindow::OpenEntry() {
    if (!record) return true;
    QStringList keys = TypedKey();
    QString reason;
    if (!lockFunction.isEmpty() && !Lock.Take(lockFunction, keys.value(0), keys.value(1), &reason)) {
        Message(reason);
        return false;
    }
    SetFound(record->Read("="));
    if (!found) {
        record->AddNew();
        for (const auto& entry : Entries())
            if (entry->IsKey()) entry->SetText(keys.takeFirst());
    }
    ShowFields();
    return true;
}

bool EntryWindow::SaveEntry() {
    return !record || record->Save();
}

bool EntryWindow::DeleteEntry() {
    return record && Message(DeleteQuestion, YesNo | QuestionIcon) == AnswerYes && record->Delete();
}

void EntryWindow::ClearEntry() {
    if (record) record->AddNew();
    for (const auto& entry : Entries()) entry->Clear();
    for (EntryGrid* grid : Grids()) grid->Clear();
}

void EntryWindow::NextEntry() {
    Lock.Release();
    ClearEntry();
    SetFound(false);
    SetChanged(false);
    Entry* key = FirstKey();
    open = !key;
    EnableKey(true);
    if (!key) key = StartsAt;
    if (key)
        key->Focus();
    else if (!Entries().empty())
        Entries().front()->Focus();
    EnableEntry(open);
}

bool EntryWindow::CommitGrids() {
    for (EntryGrid* grid : Grids())
        if (!grid->CommitRow()) {
            grid->FocusHere();
            return false;
        }
    return true;
}

bool EntryWindow::Save() {
    if (!open || !CommitGrids() || !SaveEntry()) return false;
    NextEntry();
    ShowStatus(SavedText);
    return true;
}

void EntryWindow::Cancel() {
    const Entry* key = FirstKey();
    if (!changed && (key ? key->IsBlank() : !found)) return Close();
    const QString title = CancelTitle.isEmpty() ? windowTitle() : CancelTitle;
    if (changed && (AppMsgBox(CancelQuestion, YesNo | QuestionIcon, title) != AnswerYes || !MayCancel()))
        return;
    CancelEntry();
    NextEntry();
    ShowStatus(CancelledText);
}

void EntryWindow::Delete() {
    if (!DeleteEntry()) return;
    NextEntry();
    ShowStatus(DeletedText);
}

bool EntryWindow::MayClose() {
    if (changed) {
        switch (Message(QStringLiteral("Save this entry?"), YesNoCancel | QuestionIcon)) {
        case AnswerYes:
            return FinishField() && Save();
        case AnswerNo:
            if (!MayCancel()) return false;
            break;
        default:
            return false;
        }
    }
    if (open) CancelEntry();
    return true;
}
