#pragma once
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"
#include "modules/sickleave/latvian/sickleavelv_data.h"

class TfrmSickLeaveLvOverView : public RecordOverview<TZVSickLeaveLvData> {
    Q_OBJECT

public:
    explicit TfrmSickLeaveLvOverView(QWidget *parent);
    void Print() override;

protected:
    void Fill() override;
    void UpdateButtons() override;

private:
    bool MayExtend(const SickLeaveSheet &sheet) const;
    void CloseSickLeave();

    QCheckBox *CheckLapaSort;
    QRadioButton *rdoLapaA, *rdoLapaB;
};

struct SheetOfPatient : SickLeaveSheet {
    DateTime created, birthDate;
    QString patientName, codeNumber, codeNumberType;

    static constexpr auto Fields()
    {
        using S = SheetOfPatient;
        return std::tuple_cat(SickLeaveSheet::Fields(),
                              std::tuple{Field{"Created", &S::created}, Field{"BirthDate", &S::birthDate}, Field{"PatientName", &S::patientName},
                                         Field{"CodeNumber", &S::codeNumber}, Field{"CodeNumberType", &S::codeNumberType}});
    }
};

// In "My work": the sheets that the user, or his unit, has written in some days.
class TfrmSickLeaveLvOverViewUser : public RecordOverview<TZVSickLeaveLvData, SheetOfPatient> {
    Q_OBJECT

public:
    explicit TfrmSickLeaveLvOverViewUser(QWidget *parent);
    void Print() override;

protected:
    RecordRows LoadRows() override;
    bool IsInCaseBook(const DataRow &) const override { return true; }
    void Look(const SheetOfPatient &sheet, TZVTreeListRow &row) override;
    void View() override;

private:
    void OpenSheetsCaseBook();

    TZVDropDownMonthCalendar *DateFrom, *DateTo;
    QRadioButton *rbShowByUnit;
};

class TfrmSickLeaveLvView : public OfModule<TZVSickLeaveLvData, RecordView> {
    Q_OBJECT

public:
    explicit TfrmSickLeaveLvView(QWidget *parent) : OfModule(parent, tr("View SickLeave (LV)")) { helpContext = 29004; }
    void Print() override;

protected:
    void ShowVersion(int version) override;
};

class TfrmSickLeaveLvMini : public RecordMini<TZVSickLeaveLvData> {
    Q_OBJECT

public:
    explicit TfrmSickLeaveLvMini(QWidget *parent) : RecordMini(parent, tr("SickLeave (LV)")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TZVSickLeaveLvSettingsFrame : public RecordSettings<TZVSickLeaveLvSettings> {
    Q_OBJECT

public:
    explicit TZVSickLeaveLvSettingsFrame(QWidget *parent);
};
