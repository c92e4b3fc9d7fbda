#pragma once
#include "frames/listof.h"
#include "framework/storedposform.h"
#include "modules/child_health/childcare/centres.h"
#include "modules/child_health/childcare/childcare_data.h"

class TZVDropDownMonthCalendar;

// What the user chose last in the overview.
struct TZVChildCareSettings {
    AddressID centre;
    int responsible = 0;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"ChildCareCenterOverview", &TZVChildCareSettings::centre}, Field{"ResponsibleOverview", &TZVChildCareSettings::responsible}};
    }
};

// "My work": the children of one centre on a day.
class TfrmChildCareOverViewUser : public OfModule<TZVChildCareData, ListOf<CentreChild>> {
    Q_OBJECT

public:
    explicit TfrmChildCareOverViewUser(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    std::vector<CentreChild> Load() override;
    void Preview(const CentreChild &child) override { Module().ShowRecord(*PreView, centreRegistrationKind, child.id, true); }
    void DeleteRows(const std::vector<CentreChild> &children) override;

private:
    static QList<Column<CentreChild>> Columns();
    Recordset ShownChildren() const;
    void ShowCentres(const TZVChildCareSettings &chosen);
    TZVChildCareSettings Choice() const { return {ChosenAddress(cbSelectUnit), ChosenNumber(cbSelectCareliable)}; }
    void PrintCaseBook();
    void Export();
    void ChangeResponsibles();

    QComboBox *const cbSelectUnit, *const cbSelectCareliable;
    TZVDropDownMonthCalendar *const ddSelectDate, *const ddFromBirthDate, *const ddToBirthDate;
    bool centresMayDiffer_ = false;
    ShownSettings settings_;
};

// Gives children of a centre another responsible.
class TZVResponsible : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVResponsible(QWidget *owner, int responsible, AddressID centre);

private:
    void ShowResponsibles(int chosen);
    void ShowChildren();
    bool Store();

    QComboBox *const cbSelectUnit, *const cbSelectCareliable, *const cbSelectCareliableTo;
    TZVTreeList *const TreeList;
    RowModel<CentreChild> children_;
};
