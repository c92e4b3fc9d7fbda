#pragma once
#include "frames/slideframe.h"
#include "modules/drawing_dictation/drawing/draw_data.h"

class RichWriter;
class TFrameDrawImage;
class TfrmNotatInfo;
class TZVTreeList;
struct TDrawGraphicSettings;

// One drawing, version by version: a summary, and a page for each image.
class TfrmDrawView : public OfModule<TZVDrawData, TZVSlideFrame> {
    Q_OBJECT

public:
    explicit TfrmDrawView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowSigned(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void DataRowDeleted(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void WorkForChanged() override { UpdateButtons(); }
    void UpdateRichView(TModuleID sender) override;
    QString GetViewName() const override { return "View"; }

    TFrameDrawImage *Canvas() const;        // none for the summary, and for an image that cannot be opened

private:
    void ShowVersion(int version);
    void AddImagePage(int imageID);
    void AddThumbnails(RichWriter writer) const;
    void ShowPage();
    void UpdateButtons();

    TfrmDataRowPreViewRich *const PreView;
    TfrmNotatInfo *const frmNotatInfo1;
    TZVTreeList *const cxTLDraw;
    QCheckBox *const cxCheckLargeNeedles;
    QStackedWidget *const pages_ = new QStackedWidget;      // in the order of the tree's rows
    const std::shared_ptr<TDrawGraphicSettings> settings_;
    RecordRows drawing_;
};
