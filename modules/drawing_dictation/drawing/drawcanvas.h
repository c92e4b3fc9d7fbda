#pragma once
#include "modules/drawing_dictation/drawing/drawpictures.h"
#include "modules/drawing_dictation/drawing/drawtracker.h"

class TZVDrawMagnifier;

// One background image with its objects: it shows them and, unless it is for viewing only, lets mouse and keys change them.
class TFrameDrawImage : public QScrollArea {
    Q_OBJECT

public:
    // The image is a row of IDraw::GetImage. Throws Error when it cannot be shown.
    TFrameDrawImage(const Recordset &image, std::shared_ptr<TDrawGraphicSettings> settings, bool viewOnly);
    ~TFrameDrawImage() override;

    const int imageID, imageType;
    const QString imageName;
    QWidget *const Image;
    QMenu *const PopupItem;

    // Those of this image, of a drawing or a template. Answers why the first of them could not be read; they are kept all the same.
    QString LoadItems(Recordset items);
    void SaveItems(Recordset &items) const;
    void SaveThumbnail(Recordset &images) const;
    QImage Composition() const;

    const std::vector<std::unique_ptr<TDrawGraphic>> &Items() const { return items_; }     // the last one lies on top
    const AcupuncturePoints &Points() const { return points_; }
    TDrawGraphic *Current() const { return current_; }
    template<class Kind> Kind *Selected() const { return current_ && current_->selected ? dynamic_cast<Kind *>(current_) : nullptr; }
    void AddGraphic(std::unique_ptr<TDrawGraphic> graphic);     // and selects it
    void CurrentChanged();                                      // after somebody else has changed it
    void DeselectAll();
    void ToolChanged();                                         // or what its cursor shows
    void ResizeNeedles();
    void ShowProperties();
    void ShowMagnifier(int zoom, int size);
    void CloseMagnifier();

signals:
    void Change();
    void SelectToolWanted();            // by the right button, or by a tool that is of no use on this image
    void Select();                      // the settings hold the values of the object that the user has selected
    void SelectionState(bool hasProperties);
    void NeedleAt(const TDrawNeedle &needle);       // the one that is dragged, or is about to be placed

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    std::unique_ptr<TDrawGraphic> Read(const DrawItemRow &row) const;
    std::unique_ptr<TDrawGraphic> Create(QPointF point) const;
    void MakeMenu();
    void SetCurrent(TDrawGraphic *graphic);
    TDrawGraphic *GraphicAt(QPointF point) const;
    TDrawText *TypedText() const;
    int CurrentIndex() const;
    void MoveCurrentTo(int index);
    void RemoveCurrent();
    void Undo();

    bool Handle(QEvent &event);
    void MouseDown(const QMouseEvent &event);
    void MouseMove(QPointF point);
    void MouseUp();
    void HoverAt(QPointF point);
    bool TakesKey(const QKeyEvent &key) const;
    void KeyDown(int key, const QString &typed, bool ctrl);
    void ShowMenu(const QContextMenuEvent &event);

    void Paint(const QRect &area);
    void PaintItems(QPainter &painter, const QRect &area, int from, int to) const;

    const std::shared_ptr<TDrawGraphicSettings> settings_;
    const bool viewOnly_;
    QImage background_;
    AcupuncturePoints points_;
    std::vector<std::unique_ptr<TDrawGraphic>> items_;
    TDrawGraphic *current_ = nullptr;
    std::unique_ptr<TDrawGraphic> undo_;            // the current object as it was when it was selected
    std::optional<TDrawNeedle> toolNeedle_;
    TDrawTracker tracker_;
    bool mouseIsDown_ = false, newItem_ = false, caretOn_ = true;
    std::optional<QPointF> pressedAt_;              // until the mouse has left that place
    QTimer caret_;
    QPointer<TZVDrawMagnifier> magnifier_;
    // During a gesture only one object changes: what lies below and above it is painted once.
    struct Layers {
        QRect area;
        QImage below, above;
    } layers_;
};

// A small window over the image that shows what lies under it enlarged.
class TZVDrawMagnifier : public QDialog {
    Q_OBJECT

public:
    TZVDrawMagnifier(QWidget *image, QImage source, int zoom, int size);
    QRectF ShownPart() const;

protected:
    void paintEvent(QPaintEvent *event) override;
    void moveEvent(QMoveEvent *) override { update(); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override { menu_->popup(event->globalPos()); }

private:
    QMenu *const menu_ = new QMenu(this);
    const QImage source_;
    int zoom_;
    QPoint held_;
};
