#pragma once

#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

class Record;

// A window that enters, changes and deletes one thing after another: an account, a vendor, an invoice.
//
// The user types its key (the fields marked Key()); leaving the last of them opens the entry. Save, Cancel
// and Delete end it, and the next one begins. Save is enabled by the user's changes. Closing with changes
// asks "Save this entry?". The lock on the entry ends with it, whichever way it ends.
//
// A window over one record needs its fields and Edits(), which also keeps what others do meanwhile: a save
// writes only what was changed here, replaces no entry of theirs and brings none back that they deleted.
// Others override the steps:
class EntryWindow : public Window {
public:
    explicit EntryWindow(const QString& caption);

    // Opens an entry as if its key had been typed, for other windows too; one that is open is saved or given
    // up first, as the user answers. False: it was not opened.
    bool OpenKey(const QStringList& key);

protected:
    // The record whose fields the window shows, and the function code of the lock on its key ("M03S1F02").
    void Edits(Record& edited, const QString& lockFunction = {});

    // The key is complete: lock, read, show. False, said with a message, begins anew with an empty key. The
    // fields were enabled before; whether there was such a record goes to SetFound, which enables Delete.
    // What it fills in can be saved at once after SetChanged().
    virtual bool OpenEntry();
    // Asked before a new entry begins under the key that was typed, and when it gets another one.
    virtual bool MayBegin() { return true; }
    // Whether others have saved an entry under this new key meanwhile. Another one can be typed then.
    virtual bool IsKeyTaken();
    // Gives the open entry that other key. False keeps the former one.
    virtual bool TakeKey(const QStringList& key);
    // Checks everything and writes it. False keeps the entry as it is. The field in which the user stood is
    // finished and the grids' rows are stored before.
    virtual bool SaveEntry();
    // Asks "Delete this entry?" and deletes it. False keeps it.
    virtual bool DeleteEntry();
    // Asked when the user has chosen to give up the changes, for what else they should know. False keeps the
    // entry.
    virtual bool MayCancel() { return true; }
    // Gives up what saving would write, as an edit session; ClearEntry follows.
    virtual void CancelEntry() {}
    // Empties the window for the next one.
    virtual void ClearEntry();
    // All but the key can be typed only while an entry is open.
    virtual void EnableEntry(bool isOpen);

    bool IsOpen() const { return open; }   // always, in a window without key fields
    bool IsFound() const { return found; } // there was such a record
    void SetFound(bool isFound);
    bool IsChanged() const { return changed; }
    bool IsAtRest() override { return !changed; }
    void SetChanged(bool isChanged = true); // enables Save

    bool Save();      // as the button does
    void NextEntry(); // clears, releases the lock and goes to the key

    // What the window says; a module sets its own.
    QString SavedText = QStringLiteral("Last entry saved.");
    QString CancelledText = QStringLiteral("Last entry cancelled.");
    QString DeletedText = QStringLiteral("Last entry deleted.");
    QString KeyTakenText = // by an entry that another user has saved meanwhile
        QStringLiteral("%1 is already on file.\nEnter another code to save what you have typed, or cancel.");
    QString UnavailableText; // before the reason when another user has the entry: "Vendor %1 is unavailable."
    QString CancelQuestion = QStringLiteral("Cancel this entry?");
    QString CancelTitle;                                       // blank: the window's caption
    QString SaveQuestion = QStringLiteral("Save this entry?"); // when the window is closed
    QString DeleteQuestion = QStringLiteral("Delete this entry?");

    Entry* StartsAt = nullptr; // where the next entry begins, if not at its key or first field
    // How many of the key's first fields stay for the next entry, as the vendor of one invoice after another.
    int KeptKeys = 0;
    // The key of an entry that was not found can be typed again; OpenEntry then runs anew, and false keeps
    // the key.
    bool NewKeyMayChange = false;

    QPushButton *btnSave, *btnCancel, *btnDelete, *btnExit;

    bool MayClose() override;
    void UserChanged() override;
    bool HoldsEntry() override { return changed || found || (open && FirstKey()); }
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    friend class Window;
    void Begin();
    QList<Entry*> Keys() const;
    Entry* FirstKey() const { return Keys().value(0); }
    void EnableKey(bool enabled);
    QStringList TypedKey() const;
    bool RunOpenEntry();
    void OpeningFailed();
    void SetKey(QStringList texts);
    bool TakeLock(const QStringList& keys);
    bool LeadToTakenKey();
    bool RefuseTakenKey();
    bool KeyFinished(); // opens the entry once the whole key is there
    bool TakeProposedKey();
    bool ChangeKey();
    void Cancel();
    void Delete();
    bool CommitGrids();
    bool AreCodesOnFile();

    Record* record = nullptr;
    QString lockFunction;
    HeldLock entryLock; // the window's own lasts until it closes
    QStringList openKey;
    bool begun = false, open = false, found = false, changed = false;
    bool opening = false, filledIn = false; // by OpenEntry
    bool keyTaken = false;                  // by another user, so that another one may be typed
};
