#pragma once
#include "controls/lists/treelist.h"
#include "frames/framediagnosis.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/record/recordedit.h"

// An entry of a diagnosis register: a diagnosis, or a folder of them. The server's lists have not all of these fields.
struct RegisterFields {
    int itemID = 0;                             // 0: a folder, or the line that says that nothing was found
    int folderID = 0, listID = 0;
    QString code, name, sex, forceLink;
};
struct RegisterEntry : RegisterFields {
    static constexpr auto Fields()
    {
        using F = RegisterFields;
        return std::tuple{Field{"DiaItemID", &F::itemID}, Field{"LinkDiaItemID", &F::itemID}, Field{"DiaFolderID", &F::folderID}, Field{"DiaListID", &F::listID},
                          Field{"Code", &F::code}, Field{"Name", &F::name}, Field{"Sex", &F::sex}, Field{"ForceLink", &F::forceLink}};
    }
};

struct ChosenDiagnosis : Diagnosis {
    bool isContact = false;                     // a chronic one is stored as contact diagnosis too
    QString forceLink;                          // A and L: it needs a complement. L: one of its own only
    QString itemCode;                           // of the entry in the register; another code is none of it

    static constexpr auto Fields()
    {
        using C = ChosenDiagnosis;
        return std::tuple_cat(Diagnosis::Fields(), std::tuple{Field{"RegAsVisit", &C::isContact}, Field{"ForceLink", &C::forceLink}, Field{"ItemCode", &C::itemCode}});
    }
};

// Left the registers, right what was chosen from them.
class TfrmDiagnoseNew : public RecordEdit<TZVDiagnoseData, ChosenDiagnosis> {
    Q_OBJECT

public:
    explicit TfrmDiagnoseNew(QWidget *parent);
    ~TfrmDiagnoseNew() override;

    void InitFrame() override;
    bool Save() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;
    void ShowInList(TZVTreeListRow &row) const override;
    void ShowRecord() override;
    void StoreInputs() override;
    void UpdateButtons() override;
    void AddCopy(const RecordRows &source) override;
    bool MayBeSaved() override;
    DataRowID StoreRows() override;
    void Announce(DataRowID) override {}        // StoreRows has done it
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // The registers
    enum Page { Find, Register, Complements };
    QWidget *MakeSources();
    TZVTreeList *MakeTree(const char *name);
    void LoadDiagnoseLists();
    void LoadListFolders();
    void AddFolderNodes(TZVTreeList *tree, TZVTreeListRow *parent, const Recordset &folders);
    void AddItemNodes(TZVTreeList *tree, TZVTreeListRow *parent, const Recordset &items);
    void LoadComplementTree();
    void FindDiagnoses();
    const RegisterEntry *Source() const;        // in focus on the page that is shown
    void UpdateSourcePage();
    void UpdateSource();
    bool CheckSex(const QString &sex) const;
    void AddChosenDiagnosis(bool asComplement);

    // The chosen diagnoses
    QWidget *MakeChosen();
    QString ForceLinkOf(int itemID) const;
    Recordset ComplementsOf(DataRowID diagnosis) const;         // its own rows alone, to read and to write
    std::optional<Recordset> ShownComplement() const;          // at its row; none: the diagnosis itself is shown
    void Add(const ChosenDiagnosis &diagnosis);
    void AddComplement(const Complement &complement);
    void Remove();
    bool CheckYear();
    DataRowID SaveChosenDiagnosis(const Recordset &chosen, bool asChronic);

    TZVDiagnoseSettings settings_;
    QList<TPatDiaRec> known_;                   // as they were stored or picked
    int preselectedList_ = -1, complementsOf_ = 0, lastNewID_ = 0;
    QTimer ListTimer;
    std::unique_ptr<RowModel<RegisterEntry>> found_;
    QComboBox *cbDiagnoseLists;
    QTabWidget *pgcDiagnose;
    QLineEdit *edtDiaSeek, *edtmSince;
    QCheckBox *cbxFulltextSearch, *cbxMain, *cbxSecondary, *cbxChronic, *cbxVisit;
    TZVTreeList *cxDiaSeek, *cxtlDiaFolders, *cxDiaLincs, *cxtlChoosen;
    QPlainTextEdit *memDiagnoseFullName, *memDiagnose, *memComment;
    QPushButton *btnDiaSeek, *btnAdd, *btnLink, *btnRemove;
    QLabel *lblDiagnoseList;
};
