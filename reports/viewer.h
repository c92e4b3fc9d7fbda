#pragma once
#include "reports/producer.h"

// Shows the pages of a report or of a page file, one at a time.
class TppViewer : public QAbstractScrollArea {
    Q_OBJECT

public:
    enum TppZoomSettingType { zsWholePage, zsPageWidth, zs100Percent, zsPercentage };

    explicit TppViewer(QWidget *parent = nullptr);
    void SetReport(TppProducer *report);                // a started one; begins with its first page
    TppProducer *GetReport() const { return report_; }

    int GetPageNo() const { return pageNo_; }
    int GetPageCount() const { return pageCount_; }
    void FirstPage() { GotoPage(1); }
    void PriorPage() { GotoPage(pageNo_ - 1); }
    void NextPage() { GotoPage(pageNo_ + 1); }
    void LastPage() { GotoPage(pageCount_); }
    void GotoPage(int page);                            // outside of the report: nothing

    void SetZoomSetting(TppZoomSettingType setting);
    void ZoomIn();
    void ZoomOut();
    int GetCalculatedZoom() const { return qRound(zoom_ * 100); }       // in percent, also of a fitted page

    // Zoom, pages, and the arrows for scrolling; false for a key that means nothing here.
    bool KeyDown(int key, Qt::KeyboardModifiers modifiers);

signals:
    void Changed();                                     // the page or its size

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *) override { viewport()->update(); }
    void focusOutEvent(QFocusEvent *) override { viewport()->update(); }

private:
    void Zoom(int percent);
    void Fit();
    QSizeF PixelSize() const;                           // of the page as it is shown

    TppProducer *report_ = nullptr;
    Page page_;
    int pageNo_ = 0, pageCount_ = 0, percent_ = 100;
    TppZoomSettingType setting_ = zsPercentage;
    double zoom_ = 1;
    QPoint dragStart_;
};

// Zoom and page buttons for a viewer. The window around it adds its own behind them.
QToolBar *MakeViewerBar(TppViewer *viewer, const QString &pageHeightHint, const QString &pageWidthHint);
