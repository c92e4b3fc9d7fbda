#pragma once
#include "framework/storedposform.h"
#include "reports/component.h"

// The fillable components of a page of a form in the order in which they are filled in; their places get numbers when there are none yet.
QList<TppComponent *> FillableComponents(const TppComponent &page);

// The order of filling in.
class TZVTabOrder : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVTabOrder(QWidget *owner, const QList<TppComponent *> &components, const TppComponent *current);
    QList<TppComponent *> Order() const;
    std::function<void(TppComponent *)> onSelect;       // shows it in the designer

private:
    void Move(int by);
    QListWidget *ListBoxObjects_;
};

// How a check box reads its field.
class TfrmChkDlg : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmChkDlg(QWidget *owner);
    QComboBox *const cbxCheckStyle;                     // in the order of the styles
    QLineEdit *const edtBooleanTrue, *const edtBooleanFalse;
};

// The pattern that an input must match; true when the user has chosen one.
bool EditMask(QWidget *owner, QString &mask);
