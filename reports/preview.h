#pragma once
#include "framework/storedposform.h"
#include "reports/viewer.h"

// A report on screen, with zoom and page buttons.
class TZVPreview : public QWidget {
    Q_OBJECT

public:
    explicit TZVPreview(QWidget *parent = nullptr);
    void SetReport(TppProducer *report) { viewer_->SetReport(report); }
    bool KeyDown(int key, Qt::KeyboardModifiers modifiers);     // of the whole window

private:
    TppViewer *viewer_;
};

class TfrmPreviewContainer : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmPreviewContainer(QWidget *owner);
    TZVPreview *const ZVPreview1;

protected:
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
};
