#pragma once
#include "core/base/checkedlibrary.h"

class ReportMessage;

// The panel in which the form of a report plug-in lives. The form is made by somebody else's library but is a widget like all others: Tab,
// Alt and the focus work through it by themselves.
class TDllFormHost : public QWidget {
public:
    TDllFormHost();

    std::function<void(bool ready)> OnReadyChanged;
    std::function<void()> OnCloseRequest;

    void SetDllWindow(QWidget *form);
    QWidget *GetDllWindow() const { return form_; }

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void Receive(const ReportMessage &message);
    QWidgetList BuildTabList() const;                   // the fields in the order in which Tab visits them
    void FocusFirst();
    void FocusLast();

    QPointer<QWidget> form_;
};

// Windows that a plug-in has left open beside its form. One that does not want to close stays; its library stays too.
void CloseWindowsOf(const CheckedLibrary &library);
