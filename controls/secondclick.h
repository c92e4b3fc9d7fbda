#pragma once

// Many users double-click on everything. The first click of two on Save has already put the list in the place of the editor, and the second
// would press whatever stands there now, "Delete" or the "Yes" of a question nobody has read. While this lives, such a second click is dropped.
class SecondClickGuard : public QObject {
public:
    SecondClickGuard() { qApp->installEventFilter(this); }

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QPointer<QWidget> before_, pressed_;
    bool isDropped_ = false;
};
