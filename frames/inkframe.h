#pragma once

struct TZVInkSettings {
    bool inkEnabled = false;
    QColor inkColor = Qt::black;
    int inkWidth = 1;
    QColor maskColor = Qt::yellow;
    int maskWidth = 10;
};

// The sixteen colours that a pen is offered in, with the given one chosen. An entry's data is its colour.
void OfferPenColors(QComboBox *list, const QColor &chosen);

// What is drawn over an image, and the tools for it. The image itself is never changed. Each editing adds a layer; places are
// pixels of the image as it stands now.
class TFrameInk : public QToolBar {
    Q_OBJECT

public:
    TFrameInk(const TZVInkSettings &settings, bool editable, QWidget *parent = nullptr);

    bool LoadDrawDoc(const QString &text);              // false: ink of a form that is not ours; nothing was taken
    QString BuildDrawDoc(double zoom, QPoint scrolled) const;       // empty without strokes
    void HideLayerList() { layerList_->setVisible(false); }

    bool IsEditable() const { return editable_; }
    bool HasStrokes() const { return !strokes_.isEmpty(); }
    void Draw(QPainter &painter, const QRectF &part) const;         // the layers that are ticked

    void PenDown(QPointF at);
    void PenMove(QPointF at);
    void PenUp();
    void CancelStroke();

    void DeleteAllStrokes();
    void RotateInk(int angle, QSize image);             // clockwise; the size is that before
    void ToggleFlip(QSize image);
    void CropInk(const QRect &kept);

signals:
    void Changed();                     // what would be stored
    void Redraw();

private:
    struct Stroke {
        int id = 0;
        QColor color;
        float width = 0;
        bool isMarker = false;
        QPolygonF points;               // a crop can part a stroke: the pieces have one id
    };
    struct TZVInkLayer {
        QString date, unit, user;
        QList<int> strokeIDs;
        QAction *shown = nullptr;
    };
    void AddLayer(TZVInkLayer layer, const QString &caption);
    QSet<int> HiddenStrokes() const;
    void Erase(const QLineF &way);
    void Transform(const QTransform &transform);

    const TZVInkSettings settings_;
    const bool editable_;
    QAction *BitBtnMask, *BitBtnDelete, *layerList_;
    QComboBox *const cxColorSelect;
    QSpinBox *const cxSpinWidth;
    QToolButton *const cxPopupLayers;
    QMenu *const CheckListLayers;

    QList<Stroke> strokes_;
    QList<TZVInkLayer> layers_;         // the first takes what is drawn
    std::optional<Stroke> drawn_;       // the pen is down
    int nextID_ = 1, rotation_ = 0;
    bool flipped_ = false;
};
