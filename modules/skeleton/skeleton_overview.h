#pragma once
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"
#include "modules/skeleton/skeleton_data.h"

class TfrmXXXXOverView : public RecordOverview<TZVXXXXData> {
    Q_OBJECT

public:
    explicit TfrmXXXXOverView(QWidget *parent);
};

class TfrmXXXXView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmXXXXView(QWidget *parent) : RecordView(parent, tr("View xxyxx")) {}
};

class TfrmXXXXMini : public RecordMini<TZVXXXXData> {
    Q_OBJECT

public:
    explicit TfrmXXXXMini(QWidget *parent) : RecordMini(parent, tr("xxyxx")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};

struct XXXXSettings {
    static constexpr auto Fields() { return std::tuple{}; }
};

class TZVXXXXSettingsFrame : public RecordSettings<XXXXSettings> {
    Q_OBJECT

public:
    explicit TZVXXXXSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("xxyxx")) {}
};
