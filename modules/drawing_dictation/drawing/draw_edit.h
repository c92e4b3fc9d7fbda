#pragma once
#include "modules/drawing_dictation/drawing/draw_data.h"
#include "modules/drawing_dictation/drawing/drawdialogs.h"
#include "modules/record/recordedit.h"

class DrawToolPanel;
class TFrameDrawImage;

// The first tab names the drawing and offers images; each further one is an image to draw on.
class TfrmDrawEdit : public RecordEdit<TZVDrawData> {
    Q_OBJECT

public:
    explicit TfrmDrawEdit(QWidget *parent);

    void InitFrame() override;
    bool Save() override;
    QString GetViewName() const override { return "Edit"; }
    void SaveUserSettings(TRegItem *settings) override;

    TFrameDrawImage *Canvas() const;                // none on the first tab
    void SaveImageAs(const QString &fileName);      // the one in front, in the format that the name ends with

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;
    DataRowID StoreRows() override;
    void UpdateButtons() override;

private:
    QList<TFrameDrawImage *> Canvases() const;
    QList<int> UsedImageIDs() const;
    bool OpenImage(int imageID, const Recordset &items);
    void OpenImages(const TFrameDrawSelectImage::Choice &choice);
    void ImagesOpened();
    void AddImage();
    void CloseImage();
    void SaveAs();
    void EditTemplates();
    void AddTemplate(const QString &name, const QString &comment);
    void WriteCanvases(Recordset &images, Recordset &items) const;
    void PageChanged();

    QTabWidget *const cxPageContainer = new QTabWidget;
    DrawToolPanel *const tools_;
    TFrameDrawSelectImage *FrameSelectImage;
    QList<int> unopened_;               // stored images that cannot be shown; they stay as they are, with all that lies on them
    Drawing opened_;
    bool isShown_ = false, waitsForTemplateName_ = false;
};
