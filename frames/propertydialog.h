#pragma once
#include "framework/storedposform.h"

// Shows what is known of something, name by name. The caller gives it its title.
class TfrmProperty : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmProperty(QWidget *owner = nullptr);
    void SetProperties(const QStringList &lines);       // "Title=Läkare"; without "=" a name alone

private:
    QTreeWidget *lvProperties_;
};
