#pragma once
#include "core/base/record.h"
#include "frames/listof.h"
#include "frames/minis.h"
#include "framework/ofmodule.h"
#include "modules/school_health/absence/absence_data.h"

struct PupilAbsence {
    int id = 0, version = 0, said = 0;               // without an attendance it is imported
    DateTime start, end;
    std::optional<int> hours;
    QString cause, reportedBy, comment;

    static constexpr auto Fields()
    {
        using A = PupilAbsence;
        return std::tuple{Field{"SchoolAbsenceID", &A::id}, Field{"RowVersion", &A::version}, Field{"SAID", &A::said}, Field{"StartDate", &A::start}, Field{"EndDate", &A::end},
                          Field{"Hours", &A::hours}, Field{"CauseText", &A::cause}, Field{"ReportedByText", &A::reportedBy}, Field{"Comment", &A::comment}};
    }
};

// The patient's absence in one school year.
class TfrmPupilAbsencePatientOverView : public OfModule<TZVAbsenceData, ListOf<PupilAbsence>> {
    Q_OBJECT

public:
    explicit TfrmPupilAbsencePatientOverView(QWidget *parent);
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

private:
    static QList<Column<PupilAbsence>> Columns();
    Recordset AbsencesOfYear();
    std::vector<PupilAbsence> Load() override;
    void Preview(const PupilAbsence &absence) override { TZVAbsenceData::FillPreview(*PreView, absence.id, tr("SchoolYear:")); }
    void UpdateButtons() override;
    void DeleteRows(const std::vector<PupilAbsence> &absences) override;
    bool PrintCard(const PupilAbsence &absence, bool) override { return Module().PrintPupilAbsence("Absence_Card1_PatAdm", Ask(&IAbsence::GetAbsence, absence.id)); }
    void PrintList() override
    {
        const auto told = ReadForPaper();
        Module().PrintPupilAbsence("Absence_List1_PatAdm", AbsencesOfYear());
    }

    QComboBox *const cboSchoolYear;
    QRadioButton *const btnDateDesc;
    QString year_;
};

// Every absence of the patient, those that hold today marked.
class TfrmAbsenceMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmAbsenceMini(QWidget *parent);

private:
    QList<MiniGroup> Load(int limit) override;
};

class TfrmAbsenceMiniYear : public GridMini {
    Q_OBJECT

public:
    explicit TfrmAbsenceMiniYear(QWidget *parent);

private:
    QList<MiniGroup> Load(int limit) override;
};
