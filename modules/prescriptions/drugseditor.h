#pragma once
#include "modules/prescriptions/formline.h"
#include "modules/prescriptions/lineseditor.h"
#include "modules/prescriptions/medicationmodule.h"
#include "modules/record/cautions.h"
#include "modules/record/privacy.h"
#include "modules/record/warnsinboth.h"

class DrugSearch;

// Where drugs are prescribed, or a stored prescription is changed: what all countries have alike.
class DrugsEditor : public WarnsInBoth<LinesEditorOf<MedicationModule, DrugLine>> {
    Q_OBJECT

public:
    void InitFrame() override;
    bool Save() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    DrugsEditor(QWidget *parent, const QString &caption, const QString &send = {}, const QString &print = {});
    QString editCaption;
    TMsgDlgType refusalKind = mtWarning;

    // Opening
    virtual bool MakePages() = 0;                       // false: the editor does not open
    void AddSearch(DrugSearch *search);                 // one of them
    virtual void Begin() = 0;                           // what stands beside the lines
    virtual void BeginNew() { ShowPage(searchPage); }
    virtual void ShowHead() = 0;                        // what stands beside the lines of stored_
    virtual void AddStoredLines() = 0;
    virtual void AddCopy(const RecordRows &record, const TPrescCopyRec &copy) = 0;
    void EditStored(const RecordRows &stored);          // from now on

    // Lines
    void AddLine(std::unique_ptr<DrugLine> line);
    template<class Line> QList<Line *> LinesAs() const
    {
        QList<Line *> lines;
        for (DrugLine *const line : lines_)
            lines << static_cast<Line *>(line);
        return lines;
    }
    bool MayBeSaved(DrugLine &line) override { return line.Validate(refusalKind); }
    bool ValidateLines() override { return LinesEditorOf::ValidateLines() && (!IsNew() || MayGoOnWith(lines_, true)); }

    enum Question { noQuestion, hasMovedOn, correctsFormer, prescribesFormer };
    Question QuestionAbout(const DrugLine &line, bool leaves) const;
    // Colleagues may have stopped or deleted the drugs, or changed their dosage, at another workstation or on another page. Then tells or asks.
    bool MayGoOnWith(const QList<DrugLine *> &lines, bool leaves);     // what stands in the fields; else it stays here
    DateTime GivenBeside(const DrugLine &line) const;
    virtual bool GivesMore(const DrugLine &line, int version) const { return true; }            // of its drug than that version of the form; 0: there is none
    bool MayLeaveTwice(const QList<DrugLine *> &lines);                // what he gives may have left in another one meanwhile, or a colleague has prescribed it
    void TellMovedOn(const PrescEntry &opened, const std::optional<PrescEntry> &now);

    // Saving
    struct ListChange {                 // what the medication list learns from a line
        Recordset row;                  // a new entry, or the stored one corrected; closed: nothing
        DataRowID entry;                // that it replaces, or that stays as it is
        int version = 0;                // of the replaced one
    };
    virtual bool AreAlike(const DrugLine &a, const DrugLine &b) const { return Told(a).IsTakenLike(Told(b)); }        // so of two renewals the list needs one
    virtual QList<PrescFormLine> TakenOff() const { return {}; }           // the drugs that the stored form has, and this one no more or otherwise
    virtual bool AskForOutput() = 0;                    // and prints what comes before the save; false: he has given up
    bool Agrees(const DrugLine &line, const std::function<bool()> &ask);       // which is in front meanwhile
    virtual ListChange ChangeOfList(const DrugLine &line) const = 0;
    virtual RecordRows MakeForm() const { return {}; }
    virtual DataRowID StoreForm(RecordRows &, const QList<DataRowID> &) const { return {}; }           // with the entry of each line
    virtual QList<DataRowID> RecordsToSend(DataRowID form, const QList<DataRowID> &) const { return {form}; }
    // Saving again changes what was stored. It is read before the commit, and what follows from it (Together::Then) asks nothing that could fail.
    virtual void GoOnWith(DataRowID form, const QList<DataRowID> &entries) = 0;
    virtual bool GiveOutStored() { return GiveOut(); }
    Recordset Written(const DrugLine &line) const;
    PrescEntry Told(const DrugLine &line) const { return KnownOfRow<PrescEntry>(Written(line)); }
    bool IsTyped(const DrugLine &line) const { return !Told(line).IsTakenLike(line.Listed); }          // another drug or dosage than it was opened with
    void WriteRowHead(Recordset &row) const { WriteHead(*this, *frmNotatInfo1, IsSigning(), row); }

    PatientCautions cautions;
    Recordset blank_;                                   // entry

private:
    void AddCopies();
    bool MayTakePlace();                                // asks which renewals do not: they are beside the former drug. False: the user has given up
    bool MayReplaceDosage(const DrugLine &line);
    void Store();
    DataRowID StoreChange(const ListChange &change);
    bool CanPrescribe() const override;
    void FocusPage(QWidget *page) override;

    DrugSearch *drugSearch_ = nullptr;
};
