#pragma once

// A drop-down list in which typed letters find a value, as they do in the lists of rows: when none begins with them, none stays chosen.
// For forms that can do without a choice, or ask for one.
class TypedChoice : public QComboBox {
public:
    explicit TypedChoice(QWidget *parent = nullptr);
    virtual bool Search(const QKeyEvent &key);          // false: the key is none of a search

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QString search_;
    QElapsedTimer searched_;
};
