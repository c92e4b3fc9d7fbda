#pragma once
#include "modules/drawing_dictation/drawing/drawgraphic.h"

class TDrawSymbol : public TDrawGraphicEx {
public:
    TDrawSymbol(QPointF point, const TDrawGraphicSettings &settings);
    TDrawSymbol(const Item &item, int symbol);

    int symbolID = 0, rotate = 0;
    QString value;

    void LoadPicture();                 // after a change of symbol or rotation; tells the user when it cannot

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawSymbol>(*this); }
    void Paint(QPainter &painter) const override;
    void StoreSettings(TDrawGraphicSettings &settings) const override;
    bool ShowProperties(QWidget *owner, bool readOnly) override;
    DrawItemRow SaveToXML() const override;

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QString Details() const override { return value; }
    QImage bitmap_;
    bool bw_ = false, transparent_ = false;
};

struct UltraValues {
    int frequency = 0, pulse = 0, minutes = 0;
};

class TDrawUltra : public TDrawGraphicEx, public UltraValues {
public:
    TDrawUltra(QPointF point, const TDrawGraphicSettings &settings);
    explicit TDrawUltra(const Item &item);

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawUltra>(*this); }
    void Paint(QPainter &painter) const override;
    void StoreSettings(TDrawGraphicSettings &) const override {}
    bool ShowProperties(QWidget *owner, bool readOnly) override;

private:
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QString Details() const override;
};

struct TensValues {
    int frequency = 0, pulse = 0, intensity = 0, mode = 0, minutes = 0;
};

// Two electrodes. The one that was hit last is the one that moves.
class TDrawTens : public TDrawGraphicEx, public TensValues {
public:
    TDrawTens(QPointF point, const TDrawGraphicSettings &settings);
    explicit TDrawTens(const Item &item);

    QPointF Second() const { return second_; }          // its top-left corner

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawTens>(*this); }
    void Paint(QPainter &painter) const override;
    bool HitTest(QPointF point) override { return path.contains(point) || path2_.contains(point); }
    void Grab(QPointF point);
    QRectF Extent() const override;
    const QPainterPath &TrackedPath() const override { return secondGrabbed_ ? path2_ : path; }
    void ApplyPath(const QPainterPath &outline, double angle) override;
    void StoreSettings(TDrawGraphicSettings &) const override {}
    bool ShowProperties(QWidget *owner, bool readOnly) override;

private:
    void Place();
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QString Details() const override;
    QPointF second_;
    QPainterPath path2_;
    bool secondGrabbed_ = false;
};

struct AcupuncturePoint {
    QString meridian;
    int point = 0;
    QPointF place;
};
using AcupuncturePoints = QList<AcupuncturePoint>;
AcupuncturePoints ReadAcupuncturePoints(const QString &imageData);

struct NeedleValues {
    double cun = 0;
    int placement = 0, stimuli = nsNone, minutes = 0, manualCount = 0, hertzLow = 0, hertzHigh = 0, milliAmpere = 0;
    bool combineHertz = false;
};

// Tied to a point of the image's map, or free. Its start point is the corner of the large picture, except for a small tied one.
class TDrawNeedle : public TDrawGraphicEx, public NeedleValues {
public:
    TDrawNeedle(QPointF tip, const TDrawGraphicSettings &settings, const AcupuncturePoints &points);
    TDrawNeedle(const Item &item, bool large, const AcupuncturePoints &points);

    QString meridian = "Free";
    int point = 0;

    bool IsFree() const { return free_; }
    int ArrowDirection() const { return direction_; }
    QPointF Tip() const;
    // The tip stays where it is, or goes to the nearest point when the needle is tied.
    void SetFree(bool free);
    void SetArrowDirection(int direction);
    void SetLarge(bool large);
    void TieTo(const QString &name, int number);

    void FindNearestPoint(QPointF tip);     // names the needle after it, and leaves it where it is
    void PositionAtPoint();
    QString Label() const;                  // "LI 4"
    QCursor MakeCursor() const;
    static QImage Glyph(int direction);

    std::unique_ptr<TDrawGraphic> Clone() const override { return std::make_unique<TDrawNeedle>(*this); }
    void Paint(QPainter &painter) const override;
    void ApplyPath(const QPainterPath &outline, double angle) override;
    void StoreSettings(TDrawGraphicSettings &settings) const override;
    bool ShowProperties(QWidget *owner, bool readOnly) override;

private:
    void MoveTip(QPointF tip);
    QImage Labelled(QRgb fill, QRgb ink, const QString &sign) const;
    void WriteKind(const DrawItemXML::TXMLGraphic &graphic) const override;
    QString Details() const override;
    AcupuncturePoints points_;
    int direction_ = 0;
    bool free_ = false, large_ = false;
};
