#pragma once
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/medication.h"
#include "modules/record/recordmodule.h"

struct Sent;

// The data class of the prescriptions of all countries. Their records are entries of the medication list, and in Sweden and Denmark also
// forms. GetRows gives the entries, GetRow either kind; a form has its lines and packages as children.
class MedicationModule : public RecordModuleBase {
    Q_OBJECT

public:
    TCopyPrescList CopyList;            // the overview fills it, the form that has taken all of it empties it
    int ChosenLine = 0;                 // likewise, of the form that is to be edited; none: the last

    PrescEntries ReadList() { return KnownOfRows<PrescEntry>(GetRows()); }      // without what is deleted, or kept private by another unit
    std::optional<PrescEntry> LastOf(const PrescEntries &list, DataRowID entry);          // the newest dosage of its drug that the user may read
    std::optional<PrescEntry> TakenOf(const PrescEntries &list, const PrescEntry &opened);          // its drug as it is taken
    virtual bool IsCurrent(const PrescEntry &entry) const { return entry.IsCurrent(); }        // as its list has it
    static bool IsForm(const RecordRows &record) { return !record.children.isEmpty(); }
    static QStringList Kinds() { return {tr("Continuous"), tr("When necessary"), tr("Temporary - time limited")}; }       // of treatment
    static QString KindOf(const PrescEntry &entry) { return Kinds()[entry.whenNecessary ? 1 : entry.endDate.isValid() ? 2 : 0]; }
    virtual Recordset NewEntry() = 0;                   // without rows
    virtual RecordRows GetForm(DataRowID, int) { return {}; }           // where there are any; a new one without rows
    // A new entry; what it does not say stays as in that version of the changed one, which must be the newest.
    virtual DataRowID SaveDoseChange(const Recordset &entry, DataRowID changed, int version) = 0;
    virtual Recordset GetDosageHistory(DataRowID) { return {}; }        // all dosages of the drug that may be read; also of one that was deleted
    virtual Recordset GetFormsOfPrescription(DataRowID) { return {}; }  // of its origin: lines, the newest first
    void WriteRecord(const RecordRows &record, TfrmDataRowPreViewRich &preview, bool inView);       // the view tells more
    bool WasTakenWhenNecessary(DataRowID entry, const QString &dosage);         // when its form said this dosage
    virtual Recordset GetWarnings(PatientID patient, CaseBookID caseBook) = 0;       // for PatientCautions, as the next one
    virtual Recordset GetAttentions(PatientID patient, CaseBookID caseBook) = 0;
    static bool MayLeaveTwice(const QString &drugs);
    static bool MayLeaveTwice(const Sent &sent);        // it is about to be sent: asks when the pharmacy has got its drug in another one since
    static QString HasMovedOn(const QString &drug, const PrescEntry &now);      // since the list was read
    void PrintPrescriptions(const QString &reportItem, bool currentOnly);
    void OpenGraph() { OpenFrame(graphKind_, graphState_, DataRowID(-1), graphParameter_); }

    bool ProcessDataRow(DataRowID id) final;
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

protected:
    virtual bool SendRow(DataRowID id) = 0;             // for ProcessDataRow
    MedicationModule(QObject *container, const ModuleInfo &module, const RecordModuleInfo &info, MakeFrame doseChangeFrame);

    // In the constructor
    void OfferGraph(const char *action, const QString &hint, MakeFrame frame, TModuleClass kind, TViewState state, const QString &parameter);
    QString entryCaption, formCaption;
    int commentHelp = 0;                                // of the dialog that asks what the patient reads on his list
    const char *commentDataSet = "Comment";             // by which its printout knows that
    bool printsWithoutComment = true;                   // when that dialog is cancelled

    // Of a line in the casebook that is read: its heading, and its "Strength text"
    virtual std::pair<QString, QString> CaseBookTexts(const PrescFormLine &line, const std::vector<PrescPackage> &packages) const { return {}; }
    virtual void WriteDrug(const RecordRows &record, TfrmDataRowPreViewRich &preview) const;       // of an entry: form, strength and the like
    virtual void WriteDispensing(const PrescFormLine &line, TfrmDataRowPreViewRich &preview, bool inView);
    static QString DispensingText(const PrescFormLine &line, bool inView);

    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override { WriteRecord(record, preview, false); }
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;
    static QString PeriodText(const PrescEntry &entry, bool tellsExternal);
    static QList<std::pair<QString, QString>> Endings(const PrescEntry &entry);        // caption, and by whom
    Recordset PrintFields(const RecordRows &entries) const override;

private:
    std::optional<PrescEntry> Readable(DataRowID entry, int version = -1);           // none: another unit keeps it private
    bool MayLeaveUnopened(DataRowID id);
    void WriteForm(const RecordRows &form, TfrmDataRowPreViewRich &preview, bool inView);
    void WriteHistory(const PrescEntry &entry, TfrmDataRowPreViewRich &preview);
    void WriteFormEntry(const RecordRows &form, IDataRow &entry);

    const MakeFrame doseChangeFrame_;
    MakeFrame graphFrame_;
    TModuleClass graphKind_;
    TViewState graphState_;
    QString graphParameter_;
};
