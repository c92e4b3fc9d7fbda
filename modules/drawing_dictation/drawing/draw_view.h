#pragma once
#include "modules/drawing_dictation/drawing/draw_data.h"
#include "modules/record/recordview.h"

class RichWriter;
class TFrameDrawImage;
class TZVTreeList;
struct TDrawGraphicSettings;

// One drawing, version by version: a summary, and a page for each image.
class TfrmDrawView : public OfModule<TZVDrawData, RecordView> {
    Q_OBJECT

public:
    explicit TfrmDrawView(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    QString GetViewName() const override { return "View"; }

    TFrameDrawImage *Canvas() const;        // none for the summary, and for an image that cannot be opened

private:
    void ShowVersion(int version) override;
    void AddImagePage(int imageID);
    void AddThumbnails(RichWriter writer) const;
    void ShowPage();

    TZVTreeList *const cxTLDraw;
    QCheckBox *const cxCheckLargeNeedles;
    QStackedWidget *const pages_;       // in the order of the tree's rows
    const std::shared_ptr<TDrawGraphicSettings> settings_;
    RecordRows drawing_;
};
