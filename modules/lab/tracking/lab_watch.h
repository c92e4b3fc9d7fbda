#pragma once
#include "modules/lab/lab_data.h"
#include "modules/record/recordoverview.h"

class TZVDropDownMonthCalendar;

// An order or a result of any of the unit's patients.
struct TrackedLabRow : DataRow {
    QString patientName, codeNumber, codeNumberType, addressName, priority;
    DateTime birthDate;
    AddressID addressID;

    // What the two lists work out
    QString group, laboratory;
    DateTime date;
    int days = 0;                       // that an order has waited; below 0 those until it is wanted
    int sortKey = 0;
    bool pathological = false;
    std::array<int, 4> choices{};       // what it is in each filter of its list

    static constexpr auto Fields()
    {
        using R = TrackedLabRow;
        return std::tuple{Field{"PatientName", &R::patientName}, Field{"CodeNumber", &R::codeNumber}, Field{"CodeNumberType", &R::codeNumberType},
                          Field{"BirthDate", &R::birthDate}, Field{"AddressID", &R::addressID}, Field{"AddressName", &R::addressName},
                          Field{"Priority", &R::priority}};
    }
};

// What the two tracking lists of "My work" share. A choice in the panel counts from the next "Update" or reload.
class LabWatchList : public RecordOverview<TZVLabData, TrackedLabRow> {
    Q_OBJECT

public:
    void InitFrame() override;

protected:
    LabWatchList(QWidget *parent, const QString &caption, const QList<Column<TrackedLabRow>> &afterDate = {});

    QComboBox *const cmbLab, *const cmbJType;
    QComboBox *AddUserFilter(const char *name);         // its rows have user ids in their next choice
    QPushButton *UpdateButton();
    void ShowFiltered(std::vector<TrackedLabRow> rows, bool onlyPathological = false);
    bool IsDescending() const { return order == newestFirst; }
    void OpenRow(TModuleClass kind, const QString &parameters = {});

    bool IsInCaseBook(const DataRow &) const override { return true; }          // "My work" has none of its own
    void View() override { OpenRow(mcView); }
    virtual void EditRow() = 0;

private:
    QList<QComboBox *> filters_;
};

// Orders that still wait for their complete answer.
class TfrmLabOrderWatch : public LabWatchList {
    Q_OBJECT

public:
    explicit TfrmLabOrderWatch(QWidget *parent);
    void InitFrame() override;
    void SaveUserSettings(TRegItem *node) override;

private:
    void Fill() override;
    void Look(const TrackedLabRow &order, TZVTreeListRow &row) override;
    void EditRow() override { OpenRow(mcEdit); }
    void RemoveFromWatch();

    QSpinBox *const SpinEditThreshold;
};

// The results of a period, those that nobody has signed first.
class TfrmLabResultWatch : public LabWatchList {
    Q_OBJECT

public:
    explicit TfrmLabResultWatch(QWidget *parent);
    void InitFrame() override;
    void SaveUserSettings(TRegItem *node) override;

private:
    void Fill() override;
    void Look(const TrackedLabRow &result, TZVTreeListRow &row) override;
    void EditRow() override { OpenRow(mcEdit, TZVLabData::results + QString(":FromWatch|True")); }

    TZVDropDownMonthCalendar *const CalFrom, *const CalTo;
    QCheckBox *const cbOnlyPathological;
};
