#pragma once
#include "modules/drawing_dictation/drawing/draw_edit.h"
#include "modules/drawing_dictation/drawing/drawcanvas.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"

// What the mouse does on an image, in its pixels.
inline void MouseOn(TFrameDrawImage &canvas, QEvent::Type type, QPoint at, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
{
    QMouseEvent event(type, at, canvas.Image->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : button, {}, keys);
    QApplication::sendEvent(canvas.Image, &event);
}

// Down at the first place, through the others, and up.
inline void Stroke(TFrameDrawImage &canvas, const QList<QPoint> &places, Qt::KeyboardModifiers keys = {})
{
    MouseOn(canvas, QEvent::MouseButtonPress, places.first(), keys);
    for (const QPoint place : places.mid(1))
        MouseOn(canvas, QEvent::MouseMove, place, keys);
    MouseOn(canvas, QEvent::MouseButtonRelease, places.last(), keys);
}

// Karl Persson's casebook with the drawings.
class DrawDesk : public CaseBooks {
public:
    explicit DrawDesk(const QString &login = "anna") : CaseBooks({}, login) { RegisterModuleDataClass<TZVDrawData>(); }

    TfrmDrawEdit *Edit(int id) { return Open<TfrmDrawEdit>(QString("miDraw;mcEdit;vsEdit:%1:").arg(id)); }
    TfrmDrawEdit *New(const QString &image = {})
    {
        auto *const editor = Open<TfrmDrawEdit>("miDraw;mcNew;vsNew:-1:");
        if (auto *const list = editor->findChild<QListWidget *>("lstImages"); !image.isEmpty()) {
            list->setCurrentItem(list->findItems(image, Qt::MatchExactly).value(0));
            Trigger(*editor, "btnAdd");
        }
        return editor;
    }
    int NewestID() { return clinic.Value("SELECT MAX(DataRowID) FROM Drawing").toInt(); }
};
