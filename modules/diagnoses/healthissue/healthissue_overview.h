#pragma once
#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "frames/wholetextmini.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmHealthIssuesOverView : public RecordOverview<TZVHealthIssuesData> {
    Q_OBJECT

public:
    explicit TfrmHealthIssuesOverView(QWidget *parent);

protected:
    DiscontinueForm Discontinuing(const RecordRows &record) override;
};

class TfrmHealthIssuesView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmHealthIssuesView(QWidget *parent) : RecordView(parent, tr("View Health issue")) { helpContext = 22004; }
};

// The newest ones of the patient, in "My work" of the unit.
class TfrmHealthIssuesMini : public RecordMini<TZVHealthIssuesData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmHealthIssuesMini(QWidget *parent) : RecordMini(parent, tr("Health issue")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
