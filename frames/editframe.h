#pragma once
#include "controls/layout.h"
#include "controls/versioninfo.h"
#include "core/base/record.h"
#include "frames/editframebase.h"
#include "frames/rowcommand.h"

using Recordsets = QList<Recordset>;        // the row itself comes first, then the rows below it

// The editor of what is no data row: a task, a mail, a case. The command's view state says whether it writes a new one, changes a
// stored one or only shows it. What was read stays as it is: each save writes the form into copies, so one that failed can be repeated.
class EditFrame : public EditFrameBase {
    Q_OBJECT

public:
    void InitFrame() override;
    bool Save() override;
    void DataChanged() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

protected:
    struct Captions {
        QString create, edit, view;
    };
    EditFrame(QWidget *parent, const Captions &captions, const RowCommand &command = {});

    // In the constructor
    void SetForm(QWidget *form, QWidget *view = nullptr);       // ui::page(...). Without a view of its own the frame locks its fields itself
    void OfferEdit(const QString &caption);             // in the view, where it takes the place of Save
    void OfferVersion() { hasVersion_ = true; }         // VersionInfo, below a stored row; a deleted one cannot be changed
    bool takesEveryNew = false;                         // while it is new no second one is opened, and links that are sent come here
    RowOwner owner = RowOwner::Patient;                 // a casebook refuses the others

    // Hooks, in the order in which they run. The frame is busy up to ShowRows; PasteLinks follows where the command asks for it.
    virtual void FillChoices() {}
    virtual Recordsets NewRows() = 0;                   // with what a new one begins with; an empty first recordset gets a row
    virtual Recordsets LoadRows() = 0;                  // of the key, also after a save. Without a row the frame closes
    virtual void ShowRows() = 0;                        // once
    virtual bool MayBeSaved() { return true; }          // false: the user was told why
    virtual void WriteRows(Recordsets &copies) = 0;     // the form; the base posts them
    // Answers the key of the stored row, or an empty key, which closes the frame (a mail was sent). Nothing: not stored, and the user was told why.
    virtual std::optional<RowKey> StoreRows(const Recordsets &copies) = 0;
    virtual void Announce(bool isNew);                  // and whatever else follows a save; when it fails the row is still stored
    void UpdateButtons() override;                      // an override calls this first
    virtual void Edit();

    TZVModuleParamCommand Command() const { return TZVModuleParamCommand(GetCommandParams()); }
    bool IsView() const { return viewState == vsView; }

    RowCommand rowCommand;
    RowKey key;                                         // empty while it is new
    Recordsets rows;                                    // as they were read
    TfrmVersionInfo *const VersionInfo;

private:
    bool Read();

    const Captions captions_;
    QStackedWidget *const pages_;
    QAction *edit_ = nullptr;
    bool hasVersion_ = false;
};

// An editor whose first recordset is a struct with bound fields. One with rows below overrides ShowRows and WriteRows, and calls these.
template<class R> class EditOf : public EditFrame {
protected:
    EditOf(QWidget *parent, const Captions &captions, const RowCommand &command = {}) : EditFrame(parent, captions, command)
    {
        bind.OnChanged(this, [this] { DataChanged(); });
    }

    Bind<R> bind;                                       // bind("edtSubject", tr("S&ubject:"), &Task::subject)
    R Edited()                                          // as the form has it now
    {
        R row = FromRow<R>(rows.first());
        bind.Read(row);
        return row;
    }

    void ShowRows() override
    {
        bind.ApplySizes(rows.first());
        bind.Show(FromRow<R>(rows.first()));
    }
    void WriteRows(Recordsets &copies) override { ToRow(Edited(), copies.first()); }
};
