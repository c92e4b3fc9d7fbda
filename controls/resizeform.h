#pragma once
#include "core/base/msgdialogs.h"

// A dialog whose size the user can change while it is open.
class TZVResizeForm : public QDialog {
    Q_OBJECT

public:
    explicit TZVResizeForm(QWidget *owner = nullptr) : QDialog(owner) { setSizeGripEnabled(true); }

    TModalResult ShowModal()                // a closed window is mrCancel
    {
        const int result = exec();
        return result ? TModalResult(result) : mrCancel;
    }
};
