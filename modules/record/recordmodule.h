#pragma once
#include "core/session/ask.h"
#include "core/session/datarows.h"
#include "framework/modulemenus.h"
#include "framework/ofmodule.h"
#include "modules/record/datarow.h"
#include "shell/printing/reportmanager.h"

class TfrmDataRowPreViewRich;

// .edit = Make<TfrmWarningEdit>
template<class Frame> QWidget *Make(QWidget *parent) { return new Frame(parent); }
using MakeFrame = QWidget *(*)(QWidget *parent);

// The operations of an interface that is the module's own. RecordsOf makes them (ownrecords.h).
struct OwnRecords {
    std::function<RecordRows()> none;                   // its fields
    std::function<RecordRows(const TZVParty &)> all;    // of the patient
    std::function<RecordRows(DataRowID, int)> one;
    std::function<DataRowID(const RecordRows &)> save;
    std::function<void(DataRowID, int)> sign;
};

// What a record module tells of itself. A kind of frame that is not named does not exist: without an editor there is no "New",
// without an overview no entry under "Overviews" and none in the navigator.
struct RecordModuleInfo {
    const char *name = "";              // what the names below are made of, unless they are given
    const char *classID = "";           // of its records on the server, or
    OwnRecords records;
    const char *icon = "";
    const char *dataSet = name;         // by which printouts know its records
    QString newAction = QString("act07New") + name, overviewAction = QString("act07View") + name;
    QString card = name + QString("_Card1"), list = name + QString("_List1");       // its printouts
    QString caption;                    // of the module and of a record: "Warning"
    QString newHint, overview, overviewHint;
    QString newMenu, overviewMenu;      // captions of sub-menus of its own, for a module with several entries
    std::optional<MenuCategory> category;               // a sub-menu that it shares with other modules
    MakeFrame overviewFrame = nullptr, editFrame = nullptr, viewFrame = nullptr, miniFrame = nullptr, settingsFrame = nullptr;
    MakeFrame newFrame = editFrame;
};

// The data class of a module whose records belong to a casebook: identity, actions, menus and frames, and its records on the server.
// Modules derive from RecordModule<R> below.
class RecordModuleBase : public TZVdaModule {
    Q_OBJECT

public:
    RecordModuleBase(QObject *container, const ModuleInfo &module, const RecordModuleInfo &info);

    const RecordModuleInfo &Info() const { return info_; }
    QList<DataRowID> RepeatList;                            // records that the next new one begins with

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void AttachModuleBar(TZVImageViewList *bar) override;
    void Notify(int message, TModuleID sender, int value) override;
    void GetDataRowPreview(IDataRow &row) override;

    // The records
    virtual RecordRows NewRow();                            // one new record of the party
    virtual RecordRows GetRows();                           // all of the patient, newest first
    virtual RecordRows GetRow(DataRowID id, int version = -1);              // -1: the newest version
    virtual DataRowID SaveRows(const RecordRows &rows);     // new, changed and deleted ones; the answer is the first of them
    virtual void SignRow(DataRowID id, int version);
    // How to delete these records, which the user knows by their captions; nothing when he has thought better of it. What was sent about another patient
    // must reach that patient, and the second copy of a result must not come back: so he is asked of each message whether it stood at the wrong one. The
    // server refuses a version that is no longer the newest: a list deletes the one that it shows.
    std::function<void(DataRowID id, int version)> AskToDelete(const QList<std::pair<DataRowID, QString>> &records);
    virtual void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate);

    // What the server answers about the party's patient in its casebook: OfPatient(&IWarning::GetLatestWarnings, limit)
    template<class I, class Answer, class... P>
    Answer OfPatient(Answer (I::*operation)(const Ticket &, PatientID, CaseBookID, P...), std::type_identity_t<P>... more) const
    {
        return AskOfPatient(*GetParty(), operation, std::forward<P>(more)...);
    }
    void WriteHead(Recordset &row) const;                   // patient, owner, unit and date of a new record
    // A stored record into the current row of a new one, when it is repeated or pasted: the module's own fields and the rows below.
    virtual void CopyRecord(RecordRows &to, const RecordRows &from) const;
    void CheckPatient(const Recordset &record) const;       // throws for a record of another patient than the party's

    // Fills the preview with one version of a record and answers its row.
    RecordRows FillPreview(TfrmDataRowPreViewRich &preview, DataRowID id, int version = -1);
    // True only when it was printed. Without a report item it is the module's card, or list.
    bool PrintCard(const RecordRows &record, bool direct = false, const QString &reportItem = {});
    bool PrintList(const RecordRows &rows, const QString &reportItem = {});

protected:
    virtual void DeleteRow(DataRowID id, int version);      // saves what GetRow gives, with its rows deleted

    // A button beside the patient's name that shows as long as there are current records: in the constructor. Without an action of its
    // own it is that of the overview.
    void OfferBarButton(const QString &actionName = {});
    virtual bool HasCurrentRecords() { return false; }

    virtual void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) = 0;
    virtual void WriteEntry(const RecordRows &record, IDataRow &entry) = 0;
    // What printouts know of each record besides its owner, day, unit and the like: the module's own fields, or a PrintTable (below).
    virtual Recordset PrintFields(const RecordRows &records) const;
    virtual void AddPrintData(TZVReportManager &manager, const RecordRows &records) {}      // rows below the records
    // For the print dialog of a list: sorts and filters what is about to be printed.
    virtual std::unique_ptr<QWidget> PrintOptions(Recordset &printed) { return nullptr; }

    static void AddUnlessEmpty(TfrmDataRowPreViewRich &preview, const QString &label, const QString &text);
    QString DiscontinuedText(const DataRow &row) const;     // "2024-06-15 by Berg, Anna"

    TZVAction *newAction = nullptr, *overviewAction = nullptr;
    QMenu *newMenu = nullptr, *overviewMenu = nullptr;      // where they stand; further entries go there too

private:
    QMenu *AddToMenu(QMenu *menu, const QString &subMenu, QAction *action);
    bool PrintRows(const RecordRows &rows, const QString &reportItem, bool isCard, bool direct);

    const RecordModuleInfo info_;
    TZVDRFacade facade_;
    TZVAction *barAction_ = nullptr;
};

template<class R> class RecordModule : public RecordModuleBase {
public:
    using Record = R;
    using RecordModuleBase::RecordModuleBase;

    // An override adds what stands in the rows below.
    virtual std::vector<R> Read(const RecordRows &rows) const { return FromRows<R>(rows); }

protected:
    // Writes the rows of the preview, whose head is there already.
    virtual void Preview(const R &record, TfrmDataRowPreViewRich &preview) = 0;
    // Writes the record's entry in the casebook that is read.
    virtual void Entry(const R &record, IDataRow &entry) { entry.AddText(Info().caption, false, {}); }

    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override { Preview(Read(record).front(), preview); }
    void WriteEntry(const RecordRows &record, IDataRow &entry) override { Entry(Read(record).front(), entry); }
};

// Fields of a printout that are not simply those of the record:
//     return PrintTable<Vaccination>(Read(rows), {{"Vaccine", FieldType::String, 50, [](const Vaccination &v) { return v.name; }}, ...});
template<class R> struct PrintField {
    const char *name;
    FieldType type;
    int size;
    std::function<QVariant(const R &)> value;
};

template<class R> Recordset PrintTable(const std::vector<R> &records, const QList<PrintField<R>> &fields)
{
    QList<FieldDef> defs;
    for (const PrintField<R> &field : fields)
        defs << FieldDef{QString::fromLatin1(field.name), field.type, field.size};
    Recordset rows(defs);
    for (const R &record : records) {
        QVariantList values;
        for (const PrintField<R> &field : fields)
            values << field.value(record);
        rows.AddRow(values);
    }
    return rows;
}
