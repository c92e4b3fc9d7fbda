#pragma once
#include "controls/lists/treelist.h"
#include "core/session/party.h"
#include "framework/storedposform.h"

class TZVImgFrame;
class TZVPreViewSlide;

// One image in a window of its own.
class TZVDocMultiView : public QDialog {
    Q_OBJECT

public:
    TZVDocMultiView(QWidget *owner, const QString &caption, const QByteArray &image);
};

// "View images": the attachments of the patient's documents, to be looked at side by side.
class TZVDocMulti : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVDocMulti(QWidget *owner, const TZVParty &party, const QList<DataRowID> &ticked);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void FillList(const TZVParty &party, const QList<DataRowID> &ticked);
    void UpdateOpen();
    void ShowAttachmentPreview();
    void Open();
    void OpenImageWindow(const TZVTreeListRow &row);

    TZVTreeList *const TreeList;
    QWidget *const pnlInfo;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QPushButton *const btnOpen;
    QCheckBox *const cbxTile;
    QList<TZVDocMultiView *> windows_;
    QImage preview_;
};
