#include "shared/window/EntryWindow.h"

#include "shared/clsControlInfo.h"
#include "shared/data/Record.h"
#include "shared/window/MainWindow.h"
#include <QScopedValueRollback>

EntryWindow::EntryWindow(const QString& caption) : Window(caption) {
    btnSave = Button("btnSave", QStringLiteral("&Save"), [this] {
        // Without a key the next entry is open at once.
        if (Save() && !FirstKey() && !HoldsEntry() && !MayUse()) Close();
    });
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
    if (!record->DataFile().NextNewRow) record->MindOthers(); // an edit session does it by itself
    lockFunction = function;
}

void EntryWindow::showEvent(QShowEvent* event) {
    if (!event->spontaneous()) Begin();
    Window::showEvent(event);
}

void EntryWindow::Begin() {
    if (begun) return;
    begun = true;
    open = !FirstKey();
    EnableEntry(open);
}

QList<Entry*> EntryWindow::Keys() const {
    QList<Entry*> keys;
    for (const auto& entry : Entries())
        if (entry->IsKey()) keys.append(entry.get());
    return keys;
}

void EntryWindow::SetFound(bool isFound) {
    found = isFound;
    btnDelete->setEnabled(found);
}

void EntryWindow::SetChanged(bool isChanged) {
    changed = isChanged;
    if (opening) filledIn = isChanged;
    btnSave->setEnabled(changed);
}

void EntryWindow::UserChanged() {
    if (open && !opening) SetChanged();
}

void EntryWindow::EnableEntry(bool isOpen) {
    for (const auto& entry : Entries())
        if (!entry->IsKey()) entry->Enable(isOpen || entry->IsBeforeKey(), isOpen);
    for (EntryGrid* grid : Grids()) grid->setEnabled(isOpen);
}

void EntryWindow::EnableKey(bool enabled) {
    for (Entry* key : Keys()) key->Enable(enabled);
}

// A click on a field that is not enabled yet opens the entry, as Tab does.
void EntryWindow::mousePressEvent(QMouseEvent* event) {
    Window::mousePressEvent(event);
    if (open || !FinishField()) return;
    QWidget* clicked = childAt(event->pos());
    const bool isField = clicked && clicked->focusPolicy() != Qt::NoFocus; // no table, tab or caption
    if (!open && !(isField && PartOf(clicked) && TakeProposedKey())) return;
    if (isField && clicked->isEnabled()) clicked->setFocus(Qt::MouseFocusReason);
}

// Passes through what the key still lacks. Where nothing is proposed, the cursor stays where it was.
bool EntryWindow::TakeProposedKey() {
    const QPointer<QLineEdit> from = qobject_cast<QLineEdit*>(focusWidget());
    const int cursor = from ? from->cursorPosition() : 0;
    for (Entry* key : Keys()) {
        if (open || !key->IsBlank() || FirstKey()->IsBlank()) continue;
        Act([key] { key->Focus(); });
        if (!FinishField()) return false;
        if (open || !key->IsBlank()) continue;
        if (from) {
            Act([from] { from->setFocus(Qt::OtherFocusReason); });
            from->setCursorPosition(cursor);
        }
        return false;
    }
    return open;
}

QStringList EntryWindow::TypedKey() const {
    QStringList typed;
    for (const Entry* key : Keys()) typed << key->Text();
    return typed;
}

void EntryWindow::SetKey(QStringList texts) {
    for (Entry* key : Keys()) key->SetText(texts.takeFirst());
}

bool EntryWindow::ChangeKey() {
    const QStringList newKey = TypedKey();
    if (newKey == openKey) return true;
    bool isOpened = false;
    try {
        isOpened = !newKey.contains(QString()) && (keyTaken ? TakeKey(newKey) : RunOpenEntry());
    } catch (...) {
        SetKey(openKey);
        throw;
    }
    if (!isOpened) {
        SetKey(openKey);
        return false;
    }
    openKey = newKey;
    if (!found) return true;
    SetChanged(filledIn);
    EnableKey(false);
    return true;
}

bool EntryWindow::RunOpenEntry() {
    FollowControlInfo();
    if (!MayUse()) return false;
    const QScopedValueRollback now(opening, true);
    filledIn = false;
    return OpenEntry();
}

bool EntryWindow::OpenKey(const QStringList& key) {
    Begin();
    if (open) {
        if (!EntryWindow::MayClose()) return false;
        NextEntry();
    }
    const QList<Entry*> fields = Keys();
    for (Entry* field : fields) field->Clear();
    for (qsizetype i = 0; i < std::min(fields.size(), key.size()); ++i) {
        fields[i]->SetText(fields[i]->Rules().Formed(key[i]));
        if (!Finish(fields[i])) return false;
    }
    return open;
}

bool EntryWindow::KeyFinished() {
    if (open) return !(keyTaken || NewKeyMayChange) || ChangeKey();
    for (const Entry* key : Keys())
        if (key->IsBlank()) return true;
    open = true;
    EnableEntry(true);
    try {
        if (!RunOpenEntry()) {
            NextEntry();
            return false;
        }
    } catch (...) {
        OpeningFailed();
        throw;
    }
    openKey = TypedKey();
    SetChanged(filledIn);
    if (found || !NewKeyMayChange) EnableKey(false); // passes the focus on to the field after it
    return true;
}

// What could not be read isn't open; its key stays, to be tried again.
void EntryWindow::OpeningFailed() {
    const QStringList key = TypedKey();
    open = false;
    try {
        NextEntry();
    } catch (const DatabaseError&) { // is said already, or about to be
    } catch (const Abandoned&) {
    }
    SetFound(false);
    SetChanged(false);
    EnableKey(true);
    EnableEntry(false);
    SetKey(key);
}

bool EntryWindow::TakeLock(const QStringList& keys) {
    QString reason;
    if (lockFunction.isEmpty() || entryLock.Take(lockFunction, keys.value(0), keys.value(1), &reason))
        return true;
    Message(UnavailableText.isEmpty() ? reason
                                      : UnavailableText.arg(keys.value(0).trimmed()) + u'\n' + reason +
                                            QStringLiteral("\nTry again or press Cancel."));
    return false;
}

bool EntryWindow::OpenEntry() {
    if (!record) return true;
    const QStringList keys = TypedKey();
    if (!TakeLock(keys)) return false;
    SetFound(record->Read("="));
    if (!found) {
        QList<std::pair<Entry*, QString>> typed;
        for (const auto& entry : Entries())
            if (entry->IsKey() || entry->IsBeforeKey()) typed.append({entry.get(), entry->Text()});
        record->AddNew();
        for (const auto& [entry, text] : typed) entry->SetText(text);
        if (!MayBegin()) return false;
    }
    ShowFields();
    return true;
}

bool EntryWindow::SaveEntry() {
    return !record || record->Save();
}

bool EntryWindow::DeleteEntry() {
    return record && AskCarefully(DeleteQuestion) && record->Delete();
}

void EntryWindow::ClearEntry() {
    if (record) record->AddNew();
    for (const auto& entry : Entries()) entry->Clear();
    for (EntryGrid* grid : Grids()) grid->Clear();
}

void EntryWindow::NextEntry() {
    entryLock.Release();
    const QStringList kept = open ? TypedKey().mid(0, KeptKeys) : QStringList();
    SetChanged(false); // whatever happens now, it is not saved again
    keyTaken = false;
    ClearEntry();
    const QList<Entry*> keys = Keys();
    for (qsizetype i = 0; i < kept.size(); ++i) keys[i]->SetText(kept[i]);
    SetFound(false);
    SetChanged(false);
    open = !FirstKey();
    EnableKey(true);
    Entry* start = StartsAt ? StartsAt : keys.value(kept.size());
    if (!start && !Entries().empty()) start = Entries().front().get();
    for (qsizetype i = keys.indexOf(start) - 1; i >= 0; --i)
        if (keys[i]->IsBlank() && keys[i]->Widget()->isEnabled()) start = keys[i];
    // No field of the closed entry is to be finished, even if a message still keeps the focus from the next one.
    current = nullptr;
    waiting = nullptr;
    if (start) start->Focus();
    if (start && start->Widget()->hasFocus()) Enter(start); // where the user was already, too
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

// What others have deleted since it was typed is told by the field's own check. That may empty the field.
bool EntryWindow::AreCodesOnFile() {
    for (const auto& entry : Entries()) {
        if (!entry->IsGone()) continue;
        const QStringList key = TypedKey();
        const bool isAccepted = entry->Finish() && !entry->IsBlank();
        if (TypedKey() != key) SetKey(key);
        if (isAccepted) continue;
        if (!entry->IsKey()) entry->Focus();
        return false;
    }
    return true;
}

bool EntryWindow::IsKeyTaken() {
    return record && record->MindsOthers() && !record->RowRead() && record->IsOnFile();
}

bool EntryWindow::TakeKey(const QStringList& key) {
    return TakeLock(key) && (record->IsOnFile() || MayBegin());
}

bool EntryWindow::LeadToTakenKey() {
    if (!IsKeyTaken()) return false;
    keyTaken = true;
    EnableKey(true);
    FirstKey()->Focus();
    return true;
}

bool EntryWindow::RefuseTakenKey() {
    return LeadToTakenKey() &&
           !Refuse(KeyTakenText.arg(TypedKey().join(QStringLiteral(" / ")).trimmed()), *FirstKey());
}

bool EntryWindow::Save() {
    const ReadLock together(CompanyDatabase()); // until the entry is written
    if (!open || !CommitGrids() || RefuseTakenKey() || !AreCodesOnFile()) return false;
    if (!SaveEntry()) {
        LeadToTakenKey(); // others have saved while this user was asked something
        return false;
    }
    AfterSave([this] {
        NextEntry();
        ShowStatus(SavedText);
    });
    return true;
}

void EntryWindow::Cancel() {
    const bool keptKey = KeptKeys > 0 && !FirstKey()->IsBlank();
    const bool begunKey = keptKey || std::any_of(Entries().begin(), Entries().end(), [](const auto& entry) {
                              return entry->IsKey() && entry->IsTouched() && !entry->IsBlank();
                          });
    if (!changed && (FirstKey() ? !open && !begunKey : !found)) return Close();
    const QString title = CancelTitle.isEmpty() ? windowTitle() : CancelTitle;
    if (changed && (AppMsgBox(CancelQuestion, YesNo | QuestionIcon, title) != AnswerYes || !MayCancel()))
        return;
    const bool wasEntered = open || !FirstKey(); // a key kept for the next entry is no entry
    CancelEntry();
    NextEntry();
    if (wasEntered) ShowStatus(CancelledText);
}

void EntryWindow::Delete() {
    if (!DeleteEntry()) return;
    AfterSave([this] {
        NextEntry();
        ShowStatus(DeletedText);
    });
}

bool EntryWindow::MayClose() {
    if (changed) {
        switch (Message(SaveQuestion, YesNoCancel | QuestionIcon)) {
        case AnswerYes:
            return MayLeave(AnswerYes, [this] { return Save(); });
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
