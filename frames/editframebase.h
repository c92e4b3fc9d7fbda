#pragma once
#include "frames/slideframe.h"

class Outputs;
class Recordset;
class TfrmNotatInfo;

// What the editors of data rows and of all other rows share: Cancel and Save above a form, and buttons that follow what is unsaved.
class EditFrameBase : public TZVSlideFrame {
    Q_OBJECT

public:
    void InitFrame() override;
    void DataChanged() override;
    void DataSaved() override;
    QString LeftToDo() const override;                  // by a tick that nobody has carried out yet
    void WorkForChanged() override { UpdateButtons(); }

protected:
    EditFrameBase(QWidget *parent, const QString &caption);

    void SetPage(QWidget *page);                        // in the constructor; further buttons come after it, by AddTool
    bool IsNew() const { return viewState == vsNew; }
    bool HasFocusedField() const { return page_->isAncestorOf(focusWidget()); }
    void FocusFirstField(QWidget *from = nullptr);      // of the page, or the first behind a part of it

    virtual void UpdateButtons() = 0;
    void UpdateNoteButtons(TfrmNotatInfo &header);      // those of a record
    virtual void SaveAndClose();                        // the button
    // What is new or changed is signed by its save; an untouched record is signed as it is stored, and gets no new version.
    void SignAndClose(const std::function<void()> &signStored);
    bool IsSigning() const { return signStored_; }      // the save that is under way

    // An editor with Outputs. Its Save checks and asks as always, and then gives out an unchanged record as it is stored; else it stores, goes
    // on as the editor of what it has stored, and gives that out. What Save answers is whether all has gone out.
    virtual bool IsStored() const { return viewState == vsEdit; }       // so that the ticks have something to give out
    bool IsAsStored() const { return outputs_ && viewState == vsEdit && !IsEdited(); }
    DataRowID StoreToSend(const std::function<DataRowID()> &store);         // with Outputs::Queue
    bool GiveOutAsStored(const std::function<Recordset()> &readNewest);     // signs it before, when it is Sign that saves
    bool GiveOut();
    virtual bool SendStored();                          // false: it has not left, and the user was told why
    virtual bool PrintStored() { return true; }         // false: there is no paper, and the user knows why

private:
    friend Outputs;
    bool IsToGoOut() const;
    void OutputsChanged();

    QWidget *page_ = nullptr;
    Outputs *outputs_ = nullptr;
    const std::function<void()> *signStored_ = nullptr;
};

// Whose rows a frame shows in a casebook.
enum class RowOwner {
    Patient,
    Person,         // also those of his other registration: only where a save takes nothing from the open casebook
    Anybody,
};
// Throws for the row of somebody else. "My work" has no patient, and a row need not have one.
void CheckPatientOfRow(const TZVParty &party, const Recordset &row, RowOwner owner = RowOwner::Patient);
