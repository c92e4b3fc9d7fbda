#pragma once
#include "controls/lists/rowmodel.h"
#include "core/facade/docwatch.h"
#include "frames/listframe.h"
#include "modules/record/datarow.h"
#include "modules/worklists/common.h"

class TfrmDataRowPreViewRich;

// What only the status list has.
struct DocumentStatus {
    UserID ownerID;
    QString priority;
    int rowType = 0;
};

struct TrackedDocument : DataRow, PatientOfRow, DocumentStatus {
    QString name, direction, type, addressName, personName;
    UserID tracker;
    DateTime watchFrom, doneBefore;

    static constexpr auto CommonFields()
    {
        return std::tuple_cat(DataRow::CommonFields(), PatientFields(),
                              std::tuple{Field{"OwnedByUserID", &DocumentStatus::ownerID}, Field{"VPrio", &DocumentStatus::priority},
                                         Field{"RowType", &DocumentStatus::rowType}});
    }
    static constexpr auto Fields()
    {
        using D = TrackedDocument;
        return std::tuple{Field{"DocName", &D::name}, Field{"Direction", &D::direction}, Field{"Type", &D::type}, Field{"AddressName", &D::addressName},
                          Field{"PersonName", &D::personName}, Field{"UserID", &D::tracker}, Field{"WatchFrom", &D::watchFrom}, Field{"DoneBefore", &D::doneBefore}};
    }
};

struct TZVDocWatchSettings {
    bool sortOrder = false;             // of the status view: newest first
    int viewOrder = 0;

    static constexpr auto Fields() { return std::tuple{Field{"SortOrder", &TZVDocWatchSettings::sortOrder}, Field{"ViewOrder", &TZVDocWatchSettings::viewOrder}}; }
};

// Documents that are tracked, that wait for the user's signature, or whose evaluation, confirmation or answer is outstanding.
class TfrmDocWatchOverView : public ListFrame {
    Q_OBJECT

public:
    explicit TfrmDocWatchOverView(QWidget *parent);

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Notify(int message, TModuleID sender, int value) override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { Open(mcView); }

private:
    enum ViewOrder { Watch, ToSign, Status };
    ViewOrder ShownView() const { return ViewOrder(views_.checkedId()); }
    bool TakeView(const TZVModuleParamCommand &command);
    void ShowView();
    QList<Column<TrackedDocument>> Columns();
    QString GroupOf(const TrackedDocument &document) const;
    std::vector<TrackedDocument> LoadTracked();
    std::vector<TrackedDocument> LoadToSign();
    std::vector<TrackedDocument> LoadStatus();
    void Open(TModuleClass kind);
    void btnSignClick();
    void btnWatchClick();

    QButtonGroup views_;
    RowModel<TrackedDocument> Rows;
    QComboBox *const cmbUser, *const cmbSignFor, *const cmbResponsible;
    QSpinBox *const spinHits;
    QPushButton *const btnUpdate;
    QLabel *const lblMoreRows;
    QRadioButton *const rdoDescending, *const rdoSDesc, *const rdoSAsc;
    std::array<QWidget *, 3> options_;
    bool viewByCommand_ = false;        // it is not the user's choice for the next time
};
