#pragma once
#include "formats/xml/drawitem.h"
#include "modules/drawing_dictation/drawing/drawsettings.h"

// What the canvases of one editor or view share. New objects begin with it; one that the user selects writes its own values here.
struct TDrawGraphicSettings : DrawStyle {
    int tool = dtSelect;
    int symbolID = 0, symbolRotate = 0, needleArrowDirection = 0;
    bool freeNeedle = false, largeNeedles = false;
    QCursor symbolCursor;
};

// An object as it is stored.
struct DrawItemRow {
    QString itemXML, displayStr, comment;
    int symbolID = 0;
};

// One object on an image. All places are pixels of that image.
class TDrawGraphic {
public:
    enum ShapeKind { Polyline, Rectangle, Ellipse, Line, Text, Picture, TwoPictures };
    using Item = DrawItemXML::TXMLDrawItem;
    virtual ~TDrawGraphic() = default;

    int itemType = -1;
    ShapeKind shapeKind = Picture;
    bool selected = false;
    QRgb color = 0;
    int penWidth = 0;
    QPainterPath path;                  // what is painted, hit and tracked
    QPointF startPoint, endPoint;       // of a turned rectangle or ellipse: the corners of the upright one
    double rotation = 0;                // of those two, in degrees to the right

    virtual std::unique_ptr<TDrawGraphic> Clone() const = 0;
    virtual void Paint(QPainter &painter) const = 0;
    virtual bool HitTest(QPointF point) { return path.contains(point); }
    virtual QRectF Extent() const;                              // nothing is painted outside of it
    void MoveLastPoint(QPointF point);                          // while a pen or area is being drawn
    virtual const QPainterPath &TrackedPath() const { return path; }
    virtual void ApplyPath(const QPainterPath &outline, double angle);
    virtual void StoreSettings(TDrawGraphicSettings &settings) const;
    virtual void Deselect() { selected = false; }
    virtual DrawItemRow SaveToXML() const;

    static QPainterPath Outline(ShapeKind kind, QPointF start, QPointF end);        // of an upright rectangle, an ellipse or a line

protected:
    TDrawGraphic() = default;
    TDrawGraphic(int type, QPointF point, const TDrawGraphicSettings &settings);
    TDrawGraphic(int type, const Item &item);

    virtual void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const = 0;
    virtual QString Details() const { return {}; }
    int drawVersion_ = 1;

private:
    QString GetPointsB64() const;
};

// An object with a comment and a dialog.
class TDrawGraphicEx : public TDrawGraphic {
public:
    QString comment;

    virtual bool ShowProperties(QWidget *owner, bool readOnly) { return false; }        // true: the user has taken new values
    DrawItemRow SaveToXML() const override;

protected:
    using TDrawGraphic::TDrawGraphic;
};

class TDrawPen : public TDrawGraphic {
public:
    TDrawPen(QPointF point, const TDrawGraphicSettings &settings);
    explicit TDrawPen(const Item &item);

    int penStyle = 0;

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawPen>(*this); }
    void Paint(QPainter &painter) const override;
    bool HitTest(QPointF point) override;
    void StoreSettings(TDrawGraphicSettings &settings) const override;

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
};

class TDrawArea : public TDrawGraphicEx {
public:
    TDrawArea(QPointF point, const TDrawGraphicSettings &settings);
    explicit TDrawArea(const Item &item);

    int pattern = -1;                                   // solid
    int painMin = -1, painMax = -1, painKind = 0;       // 0 to 10; -1: not given

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawArea>(*this); }
    void Paint(QPainter &painter) const override;
    void StoreSettings(TDrawGraphicSettings &settings) const override;
    bool ShowProperties(QWidget *owner, bool readOnly) override;

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QString Details() const override;
};

class TDrawText : public TDrawGraphicEx {
public:
    TDrawText(QPointF point, const TDrawGraphicSettings &settings);
    explicit TDrawText(const Item &item);

    QString text, fontName;
    int fontSize = 0, fontStyle = 0;    // the size is in pixels, whatever the list calls it
    bool editing = false;

    void Measure();                     // after a change of text or font
    void HandleKey(int key, const QString &typed);
    void PaintText(QPainter &painter, QPointF at, const QColor &ink) const;
    double Baseline() const;
    QRectF Caret() const;

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawText>(*this); }
    void Paint(QPainter &painter) const override { PaintText(painter, startPoint, QColor::fromRgba(color)); }
    void StoreSettings(TDrawGraphicSettings &settings) const override;
    void Deselect() override { selected = editing = false; }

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QFont Font() const;
    qsizetype caret_ = 0;
};

// What cannot be shown here: it is stored again as it came, at its place among the others.
class UnreadGraphic : public TDrawGraphic {
public:
    explicit UnreadGraphic(DrawItemRow row) : row_(std::move(row)) {}

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<UnreadGraphic>(*this); }
    void Paint(QPainter &) const override {}
    DrawItemRow SaveToXML() const override { return row_; }

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &) const override {}
    DrawItemRow row_;
};

QTransform TurnAbout(QPointF centre, double degrees);
