#pragma once
#include "controls/richtext/richpreview.h"
#include "controls/versioninfo.h"
#include "frames/editframebase.h"
#include "frames/rowcommand.h"

// Shows a row that is no data row, where that is not done by its editor: Close, Edit, a preview and, where it has them, its versions.
class ViewFrame : public TZVSlideFrame {
    Q_OBJECT

public:
    void InitFrame() override;
    void Refresh() override { ShowVersion(-1); }
    void WorkForChanged() override { UpdateButtons(); }
    void UpdateRichView(TModuleID sender) override;

protected:
    ViewFrame(QWidget *parent, const QString &caption, const RowCommand &command = {});      // the command is that of the editor

    void OfferVersions(std::function<Recordset()> all);         // in the constructor; only the newest can be edited
    RowOwner owner = RowOwner::Patient;                 // a casebook refuses the others

    virtual Recordset ShowRow(int version) = 0;         // of the key, into PreView; -1: the newest. Without a row the frame closes
    virtual void UpdateButtons();                       // an override calls this first
    virtual void Edit();
    void ShowVersion(int version);

    RowCommand rowCommand;
    RowKey key;
    TfrmPreViewRich *const PreView;
    TfrmVersionInfo *const VersionInfo;
};
