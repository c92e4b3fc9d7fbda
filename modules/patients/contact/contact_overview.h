#pragma once
#include "modules/patients/contact/contact_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"

class TfrmKontaktOverView : public RecordOverview<TZVKontaktData> {
    Q_OBJECT

public:
    explicit TfrmKontaktOverView(QWidget *parent);
};

class TfrmKontaktView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmKontaktView(QWidget *parent) : RecordView(parent, tr("View contact")) { helpContext = 6003; }
};

class TfrmKontaktMini : public RecordMini<TZVKontaktData> {
    Q_OBJECT

public:
    explicit TfrmKontaktMini(QWidget *parent) : RecordMini(parent, tr("Contacts")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TZVKontaktSettingsFrame : public RecordSettings<TZVContactSettings> {
    Q_OBJECT

public:
    explicit TZVKontaktSettingsFrame(QWidget *parent);
};
