#pragma once
#include "core/base/record.h"
#include "frames/listof.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

class TZVSortList;

struct ListedPlace {
    QString id, description, priority, patientName, codeNumber, codeNumberType;
    TermID category;
    DateTime waitedSince, bookFrom, bookBefore, called, birthDate;
    int version = 0, patientCount = 0, dataRowCount = 0;
    bool deceased = false;
    int descriptionRank = 0;            // its place in the alphabet, worked out once for all sorting

    bool IsOverdue() const { return !bookBefore.IsEmpty() && bookBefore < Today(); }

    static constexpr auto Fields()
    {
        using P = ListedPlace;
        return std::tuple{Field{"TmWItemID", &P::id}, Field{"TmWItemVersion", &P::version}, Field{"Description", &P::description}, Field{"Priority", &P::priority},
                          Field{"CategoryID", &P::category}, Field{"WaitedSince", &P::waitedSince}, Field{"BookFrom", &P::bookFrom},
                          Field{"BookBefore", &P::bookBefore}, Field{"Called", &P::called}, Field{"PatientCount", &P::patientCount},
                          Field{"DataRowCount", &P::dataRowCount}, Field{"PatientName", &P::patientName}, Field{"CodeNumber", &P::codeNumber},
                          Field{"CodeNumberType", &P::codeNumberType}, Field{"BirthDate", &P::birthDate}, Field{"Deceased", &P::deceased}};
    }
};

// One waiting list of the unit. Its places are read once; filters and order work on what was read.
class TfrmplannerWaitingList : public OfModule<TZVplannerData, ListOf<ListedPlace>> {
    Q_OBJECT

public:
    explicit TfrmplannerWaitingList(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    QString GetViewName() const override { return "UsWait_Ov"; }
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    std::optional<bool> CanCopy() override { return CanCopyRow(Current()); }
    std::optional<bool> CanPaste() override;
    void ClipboardCopy() override;
    void FillTransferData(const Exchange &document) override;
    bool PasteDataRows(const Exchange &) override;

private:
    static QList<Column<ListedPlace>> Columns();
    std::vector<ListedPlace> Load() override;
    void UpdatePreView() override;
    void Preview(const ListedPlace &place) override { Module().ShowWaitingItemPreview(*PreView, place.id, true); }
    void Open(const ListedPlace &place) override;
    void DeleteRows(const std::vector<ListedPlace> &places) override;
    bool PrintCard(const ListedPlace &place, bool direct) override;
    void PrintList() override;
    void UpdateButtons() override;

    int ListID() const { return cmbWaitinglist->currentData().toInt(); }
    QString GetSelectedItemID() const { return Current() ? Current()->id : QString(); }
    void SelectWaitList(int list);
    void FillCategories();
    void ReadPlaces();
    void RefreshList();
    void OpenPlace(RowCommand command, TModuleClass kind, TViewState state, const QString &place);
    void StringReceived(const QString &text);

    QComboBox *const cmbWaitinglist, *const cmbCategory, *const cmbPriority;
    QCheckBox *const chkShowCalled;
    TZVSortList *const ZVSortList1;
    std::optional<std::vector<ListedPlace>> places_;
    QString previewed_;
    int initialList_ = 0;
};
