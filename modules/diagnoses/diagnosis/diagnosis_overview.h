#pragma once
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"

class TfrmDiagnoseOverView : public RecordOverview<TZVDiagnoseData> {
    Q_OBJECT

public:
    explicit TfrmDiagnoseOverView(QWidget *parent);
    void Print() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void ShowRows(const RecordRows &rows) override;
    void Look(const Diagnosis &diagnosis, TZVTreeListRow &row) override;
    void UpdateButtons() override;
    DiscontinueForm Discontinuing(const RecordRows &record) override;
    void Sign() override;
    void Delete() override;
    void Repeat() override;

private:
    bool IsOnComplement() const;
    bool Refuse(const QString &why) const;      // what is done to the row in focus, when that is a complement

    QComboBox *cbxPrints;
};

class TfrmDiagnoseView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmDiagnoseView(QWidget *parent) : RecordView(parent, tr("View diagnosis")) { helpContext = 2004; }
};

// Contact diagnoses, chronic ones, or both below each other.
class TfrmDiagnoseMini : public RecordMini<TZVDiagnoseData> {
    Q_OBJECT

public:
    explicit TfrmDiagnoseMini(QWidget *parent) : RecordMini(parent, tr("Diagnosis")) {}
    QString GetCaption() const override { return tr("diagnose"); }

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TZVDiagnoseSettingsFrame : public RecordSettings<TZVDiagnoseSettings> {
    Q_OBJECT

public:
    explicit TZVDiagnoseSettingsFrame(QWidget *parent);
};
