#pragma once
#include "frames/listof.h"
#include "framework/ofmodule.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/planner_data.h"

class TZVDropDownMonthCalendar;

// A row of the reception: one appointment with all who take part.
struct ReceptionRow : ListedAppointment {
    QString description, participants, reason;
    bool isHidden = false;
};

// The day as the desk sees it. Choices in the slide panel count from the next "Update".
class TfrmplannerReception : public OfModule<TZVplannerData, ListOf<ReceptionRow>>, public IPlannerFrame {
    Q_OBJECT

public:
    explicit TfrmplannerReception(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    QString GetViewName() const override { return "Rec_Ov"; }
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    Selected GetSelectedAppointment() override;

private:
    // All, or those that are ticked in a list.
    struct Choice {
        Choice(const char *all, const QString &allCaption, const char *some, const QString &someCaption, const char *list);
        QListWidgetItem *Add(const QString &name, int id) const;
        QList<int> Ticked() const;
        void Tick(const QList<int> &ids) const;

        QRadioButton *const all, *const some;
        QListWidget *const list;
    };

    static QList<Column<ReceptionRow>> Columns();
    std::vector<ReceptionRow> Load() override;
    void Preview(const ReceptionRow &row) override { Module().ShowAppointmentPreview(*PreView, row.id); }
    void Open(const ReceptionRow &row) override;
    void UpdateButtons() override;

    Recordset GetReceptionList() const;         // closed when a chosen list has no tick
    QList<UnitID> ChosenUnits() const;
    void FillUnitList();
    void FillUserList();
    void FillTimeTypeList();
    void ChangeAll(const std::vector<ReceptionRow> &rows, bool (ReceptionRow::*isSame)() const, const std::function<void(const ReceptionRow &)> &change);
    void ToggleArrived(const std::vector<ReceptionRow> &rows);
    void Cancel(const ReceptionRow &selected);
    void Remove();
    void OpenPatient(const ReceptionRow &row);
    void RunMacro(const ReceptionRow &row);

    QRadioButton *const rdoTime, *const rdoStatus;
    TZVDropDownMonthCalendar *const drMonthCalendar;
    const Choice types_, units_, users_;
    QCheckBox *const cBoxShowOnlyWithPat;
};
