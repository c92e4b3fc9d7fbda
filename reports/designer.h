#pragma once
#include "framework/storedposform.h"
#include "reports/report.h"

class DesignCanvas;
class PropertyList;

// Where system administrators change the template of a report. It works on the report itself; whoever opened it decides whether the
// result is stored.
class TppDesigner : public TZVStoredPosForm {
    Q_OBJECT

public:
    // Forms are filled in by the user: their designer offers the fillable components in place of the plain memo.
    TppDesigner(TppReport &report, const QString &caption, bool withFillable);

    // What the pop-up menu of a component offers, each with its name.
    QMenu *MakeMenu(TppComponent *component);

    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *MakePalette(bool withFillable);
    void AddActions();
    void Place(std::function<TppComponent *()> make, bool atOnce);
    TppComponent *Make(const QString &className) const;
    void TakeTyped();
    void Noted();                                       // a change is done: it can be undone
    void Restore(int step);
    void ShowSelection();
    void ShowPages(TppComponent *owner);
    void Copy();
    void Paste();
    void Delete();
    void Stack(bool front);
    void SetStyle(TppTextual::FontStyle style);
    void Preview();
    void EditTabOrder();
    void EditCheckBox(TmyDBCheckBox *box);

    TppReport &report_;
    DesignCanvas *canvas_;
    PropertyList *properties_;
    QTabBar *tbsPages_;
    QLineEdit *edtMain_;                                // the text or field of the selected component
    QTreeWidget *treePalette_;
    QAction *undo_ = nullptr, *redo_ = nullptr;
    QList<QByteArray> history_;
    int step_ = 0;
};
