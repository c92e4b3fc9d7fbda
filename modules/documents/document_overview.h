#pragma once
#include "modules/documents/document_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"

// A document as the lists have it.
struct ListedDocument : DataRow {
    QString name, comment, direction, type, addressName, personName;
    DataRowID parent;
    TermID heading;
    DateTime watchFrom, doneBefore;

    QString AddressText() const;        // "To: City Clinic, Jane Smyth"

    static constexpr auto Fields()
    {
        using D = ListedDocument;
        return std::tuple{
            Field{"DocName", &D::name}, Field{"Comment", &D::comment}, Field{"Direction", &D::direction}, Field{"Type", &D::type},
            Field{"AddressName", &D::addressName}, Field{"PersonName", &D::personName}, Field{"ParentDataRowID", &D::parent},
            Field{"HeadingID", &D::heading}, Field{"WatchFrom", &D::watchFrom}, Field{"DoneBefore", &D::doneBefore}};
    }
};

// The places of documents that are sorted by unit: a list for each unit, the session's own first.
std::vector<std::vector<int>> PlacesByUnit(const std::vector<ListedDocument> &documents);
TZVTreeListRow *AddUnitRow(TZVTreeList &list, UnitID unit);

class TfrmDocumentOverView : public OfModule<TZVDocumentData, RecordOverviewBase> {
    Q_OBJECT

public:
    explicit TfrmDocumentOverView(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void ShowRows(const RecordRows &rows) override;
    const ListedDocument *RecordOf(const TZVTreeListRow *row) const override;
    const ListedDocument *CurrentRow() const override { return RecordOf(TreeList->GetFocusedRow()); }
    bool TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const override { return &row == &chosen; }     // not of what is attached
    QString CaptionOf(const DataRow &row) const override;
    QList<DataRow> ChosenRows() const override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { Open(mcView, vsView); }
    RowKey KeyOf(const TZVTreeListRow &row) const override { return row.GetTag() || !RecordOf(&row) ? RowKey() : RowKey(RecordOf(&row)->id); }

private:
    void SetupTools();
    void SetupPanel();
    void SetupColumns();
    bool Passes(const ListedDocument &document) const;
    void AddDocumentRow(TZVTreeListRow *group, int place, bool indented);
    void AddAttachmentRows(Recordset attachments, TZVTreeListRow *row);
    void LoadAttachments(TZVTreeListRow *row);
    void ShowDates();
    bool IsOnAttachment() const;
    bool IsByDate() const;
    int NameColumn() const { return IsByDate() ? 2 : 0; }
    int DateColumn() const { return IsByDate() ? 0 : 2; }

    void Open(TModuleClass kind, TViewState state);
    void New();
    void NewCopy();
    void ChangeHeading(TermID heading);
    void Link();
    void Track();
    void MultiView();

    QButtonGroup *const views_ = new QButtonGroup(this);
    QRadioButton *rdoDescending = nullptr, *rdoAscending = nullptr;
    QCheckBox *cbxHideOut = nullptr, *cbxHideIncoming = nullptr, *cbxHideNoDir = nullptr;
    TZVDropDownMonthCalendar *CalFrom = nullptr, *CalTo = nullptr;
    QMenu *const PopupNew = new QMenu(this), *const PopMHeading = new QMenu(this);
    QList<QAction *> linkedItems_;      // of PopupNew: what needs a document to stand below

    std::vector<ListedDocument> documents_;
    DateTime from_, to_;                // of the filter; empty: no limit
    DateTime earliest_ = Today(), latest_ = Today();
    DataRowID previewed_;
    int nodesToExpand_ = 0;
};

class TfrmDocumentMini : public RecordMini<TZVDocumentData> {
    Q_OBJECT

public:
    explicit TfrmDocumentMini(QWidget *parent) : RecordMini(parent, tr("Documents")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
