#pragma once
#include "controls/lists/rowmodel.h"
#include "modules/planner/patient/bookingrows.h"

class TfrmPreViewRich;
class TZVParty;
class TZVplannerData;
class TZVPreViewSlide;

// One patient's appointments and places on waiting lists, for his casebook and beside the two editors.
class TPlannerPatientOverViewFrame : public QWidget {
    Q_OBJECT

public:
    enum Group { Current, Previous, Deleted };
    struct TItemInfo {
        QString id;                     // empty: nothing is selected
        int version = 0;                // of a waiting place
        int patientCount = 0;
        bool isWaiting = false, cancelled = false;
        Group group = Current;
        QString when;
        std::function<QString()> description;           // dates in it have the forms that hold when it is asked
        QString who, reason;
        ListedAppointment listed;       // of an appointment
        QColor color;
        bool isToday = false, hasLinks = false;
        int image = -1;
    };

    explicit TPlannerPatientOverViewFrame(QWidget *parent = nullptr);

    TZVTreeList *const ZVTreeList1;
    bool SortAscending = true, CurrentUnitOnly = false;

    void SetParty(TZVParty *party);     // takes its patient
    void SetDataModule(TZVplannerData *module) { module_ = module; }
    void SetPatientID(PatientID patient);
    void SetShowHistory(bool on);       // "Previous" and "Deleted"
    void SetPreviewVisible(bool on);
    bool IsPreviewOpen() const;
    void SetPreviewOpen(bool on);
    void TogglePreview() { SetPreviewOpen(!IsPreviewOpen()); }
    void UpdateRichView();

    void LoadData();                    // reads the open groups anew; selection and headings stay
    void RefreshData() { LoadData(); }
    void ClearList();
    TItemInfo GetSelectedItem() const;
    std::vector<TItemInfo> GetChosenItems() const;          // the ticked ones, else the selected one
    QString TextOf(const std::vector<TItemInfo> &items) const;      // for a question; names the other patients who are booked as well
    bool CanEditSelected() const { return rows_.Current() && rows_.Current()->group != Deleted; }
    bool ContainsItem(const QString &id) const;
    void DeleteItems();
    // Shows what was done, also before a refusal. What a colleague has changed meanwhile stays as it is, and then nothing is chosen any more: pressed
    // once more after the message, the button would take what the user has not read.
    void Change(const std::vector<TItemInfo> &items, const std::function<void(const TItemInfo &)> &change);

signals:
    void OnItemClick();                 // the selection may have changed
    void OnItemDblClick();
    void OnPreviewCommand(const QString &command);

private:
    static QList<Column<TItemInfo>> Columns();
    static QString Heading(Group group);
    static QString Heading(Group group, bool isWaiting);
    bool IsOpen(Group group) const;
    void LoadAppointments(std::vector<TItemInfo> &items, Group group) const;
    void LoadWaitItems(std::vector<TItemInfo> &items, Group group) const;
    void ShowPreview();

    QLabel *const lblOthers_;
    RowModel<TItemInfo> rows_;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    TZVParty *party_ = nullptr;
    TZVplannerData *module_ = nullptr;
    PatientID patient_;
    bool showHistory_ = false, loading_ = false;
};
