#pragma once
#include "frames/listof.h"
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/national_billing/talon/talon_report.h"

class TZVDropDownMonthCalendar;

// What the list of a patient and that of the unit share.
class TalonList : public OfModule<TZVTalonData, ListOf<ListedTalon>> {
    Q_OBJECT

protected:
    TalonList(QWidget *parent, bool ofUnit);
    void Preview(const ListedTalon &talon) override { TZVTalonData::BuildTalonPreview(*PreView, talon.id); }
    void DeleteRows(const std::vector<ListedTalon> &talons) override;

private:
    static QList<Column<ListedTalon>> Columns(bool ofUnit);
};

class TfrmTalonOverView : public TalonList {
    Q_OBJECT

public:
    explicit TfrmTalonOverView(QWidget *parent);

protected:
    std::vector<ListedTalon> Load() override { return TZVTalonData::TalonsOf(GetParty()->GetPatient().patientID); }
};

// In "My work": the Talons of the unit, which are closed and reported from here.
class TfrmTalonOverViewUser : public TalonList {
    Q_OBJECT

public:
    explicit TfrmTalonOverViewUser(QWidget *parent);

protected:
    std::vector<ListedTalon> Load() override;
    void UpdateButtons() override;

private:
    void Mark(bool all);                // those of the focused row's group, or none
    void CloseTalons();
    void SendTalons();

    QRadioButton *rdoAscending, *rdoViewSent;
    TZVDropDownMonthCalendar *DateFrom, *DateTo;
    TalonReport report_;
};

class TfrmTalonView : public ViewFrame {
    Q_OBJECT

public:
    explicit TfrmTalonView(QWidget *parent);

protected:
    Recordset ShowRow(int version) override;
    void Edit() override;

private:
    Recordset shown_;
};

class TfrmTalonMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmTalonMini(QWidget *parent) : GridMini(parent, tr("Talon")) { ReloadAlsoOn(amPrivateUpdate); }

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TfrmTalonMiniUser : public TfrmTalonMini {
    Q_OBJECT

public:
    using TfrmTalonMini::TfrmTalonMini;

protected:
    QList<MiniGroup> Load(int limit) override;
};
