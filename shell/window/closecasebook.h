#pragma once
#include "framework/storedposform.h"

class TZVFramesetContainer;

// Asks which of a patient's open casebooks to close: mrYes all, mrNo the ticked ones.
class TfrmVerifyMultiClose : public TZVStoredPosForm {
    Q_OBJECT

public:
    // The indexes are those of the patient's containers in the list of all.
    TfrmVerifyMultiClose(QWidget *owner, const QList<TZVFramesetContainer *> &containers, const QList<int> &indexes, int active);
    QList<int> GetSelectedContainers() const;

private:
    QListWidget *const chkCaseBook;
};
