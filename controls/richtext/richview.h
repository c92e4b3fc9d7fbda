#pragma once
#include "controls/richtext/richdocument.h"

// Shows rich text, with links and embedded controls. It is read, selected and copied from; the editor of notes derives from it.
class TRichView : public QTextEdit {
    Q_OBJECT

public:
    explicit TRichView(QWidget *parent = nullptr, RichStyleSheet *sheet = &TdmRichViewStyle::RVStyle());

    RichDocument &Document() const { return *document_; }
    RichWriter Writer() const { return document_->Writer(); }
    void Clear();                               // and deletes the embedded controls
    void SetCrossedOut(bool on);                // two lines over the text of what is deleted
    void Format() { document_->Format(); }      // after changed styles
    int HeightFor(int width) const;             // of the whole text with its margins

signals:
    void Jump(int tag, const QString &jumpText);    // a link was clicked

protected:
    void mouseMoveEvent(QMouseEvent *e) override;
    void mousePressEvent(QMouseEvent *e) override;
    void mouseReleaseEvent(QMouseEvent *e) override;
    void keyPressEvent(QKeyEvent *e) override;
    bool focusNextPrevChild(bool forward) override;
    void paintEvent(QPaintEvent *e) override;
    bool eventFilter(QObject *object, QEvent *e) override;
    QMimeData *createMimeDataFromSelection() const override;

private:
    QTextCharFormat LinkAt(QPoint place) const;
    void PlaceControls();
    RichDocument *document_;
    QTextCharFormat pressed_;
    QPoint pressedAt_;
    QList<QPointer<QWidget>> controls_;
    bool crossedOut_ = false;
};
