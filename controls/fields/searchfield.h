#pragma once
#include "controls/fields/typedfield.h"

// Makes a field the search of a form that takes several things from what is found. Who takes one says setModified(false): what is typed next is looked
// for anew, also when the user comes back to the field.
class SearchField : public TypedField {
    Q_OBJECT

public:
    explicit SearchField(QLineEdit *field);
    bool IsText() const override;                       // half typed

    // Who mistyped a name, and does not look up, believes that it stands on the form: he is asked before it is stored or given out.
    static bool MayBeLeft(QWidget *form);               // also where nothing is typed
    static bool IsLeftOnPurpose();                      // the question
};
