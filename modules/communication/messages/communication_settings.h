#pragma once
#include "modules/record/recordsettings.h"
#include "modules/record/sending.h"

class TZVCommunicationSettingsFrame : public RecordSettings<TZVCommunicationSettings> {
    Q_OBJECT

public:
    explicit TZVCommunicationSettingsFrame(QWidget *parent = nullptr);
    void LoadSettings() override;
};

// The headlines under which documents are filed; none is chosen.
void FillHeadings(QComboBox *list);
