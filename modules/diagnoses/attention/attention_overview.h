#pragma once
#include "modules/diagnoses/attention/attention_data.h"
#include "frames/wholetextmini.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmAttentionOverView : public RecordOverview<TZVAttentionData> {
    Q_OBJECT

public:
    explicit TfrmAttentionOverView(QWidget *parent);

protected:
    DiscontinueForm Discontinuing(const RecordRows &record) override;
};

class TfrmAttentionView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmAttentionView(QWidget *parent) : RecordView(parent, tr("View attention")) { helpContext = 9004; }
};

// A group for each type.
class TfrmAttentionMini : public RecordMini<TZVAttentionData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmAttentionMini(QWidget *parent) : RecordMini(parent, tr("Attentions")) {}
    bool Warns() const override { return true; }

protected:
    QList<MiniGroup> Load(int limit) override;
};
