#pragma once
#include "core/base/recordset.h"
#include "modules/measurements/overtime.h"

// Lab results, measurements, growth and the keywords of notes: a row for each row of the ticked templates, a column for each date.
class TfrmTimeSerieOverView : public OverTimeFrame {
    Q_OBJECT

public:
    explicit TfrmTimeSerieOverView(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void FillTemplateList(const QList<int> &prechosen) override;
    ValueTable BuildTable() override;
    void UpdateToolBar() override;
    QWidget *MakePreview(const ValueTable::Value &value) override;

private:
    struct Item {
        ValueTable::Value shown;
        QString name, unit, range;
        int type = 0;
        DateTime moment = {};           // since when it is the newest: the laboratory may have said more of that day
        int place = 0;                  // among the laboratory's answers for one moment: the highest is shown, below 0 is replaced
        bool isPreliminary = false;     // or not verified yet
        bool isWithdrawn = false;
        QString takenBack = {};         // what it withdraws
        bool isPrivate = false;         // to the patient
        QString specimen = {}, sample = {};     // what was taken, where the name does not tell it; and from where
        int column = -1;

        bool IsReplaced() const { return place < 0; }           // by a later answer of the laboratory
        bool IsComment() const { return shown.hasComment && shown.text.isEmpty() && !shown.hasMore; }
        QString Text(bool onPaper = false) const;       // for where neither colour nor preview tells more
    };
    Item ReadItem(const Recordset &values, int row) const;
    void AddAdHocRows(int group, ValueTable &table, std::vector<Item> &items) const;
    TModuleID ModuleOf(const ValueTable::Value &value) const;
    QString HintOf(const ValueTable::Value &value) const;
    void OpenGraph();

    QComboBox *const cmbColMode, *const cmbPrintOuts;
    QString fromLab_, fromMeasurements_;
    QHash<int, QStringList> rowContents_;
    QHash<int, QSet<QString>> ownUnits_;            // in which the clinic measures what stands in the row
    std::vector<Item> items_;
};
