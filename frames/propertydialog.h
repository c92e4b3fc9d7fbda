#pragma once
#include "framework/storedposform.h"

// Shows a list of names with their values. The caller sets the title.
class TfrmProperty : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmProperty(QWidget *owner = nullptr);
    void SetProperties(const QStringList &lines);       // "Title=Läkare"; without "=" a name alone

private:
    QTreeWidget *lvProperties_;
};
