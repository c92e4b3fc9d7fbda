#include "modules/cases_groups/procedures/measure_data.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/msgdialogs.h"
#include "core/facade/group.h"
#include "core/session/toolbuttons.h"

TZVMeasureData::TZVMeasureData(QObject *container)
    : RecordModule(container, module, {.name = "Measure", .classID = measureClassID, .icon = "tools", .caption = tr("Procedure"),
                                       .viewFrame = Make<TfrmMeasureView>})
{
}

void TZVMeasureData::Preview(const Measure &record, TfrmDataRowPreViewRich &preview)
{
    AddUnlessEmpty(preview, tr("Code:"), record.code);
    preview.AddTextRow(tr("Name:"), record.name);
    AddUnlessEmpty(preview, tr("Comment:"), record.comment);
}

void TZVMeasureData::Entry(const Measure &record, IDataRow &entry)
{
    entry.AddText(Info().caption, false, (record.code + ' ' + record.name).trimmed());
    if (!record.comment.isEmpty())
        entry.AddText(tr("Comment"), true, record.comment);
}

TfrmMeasureView::TfrmMeasureView(QWidget *parent) : RecordView(parent, tr("View procedure"))
{
    findChild<QAction *>("btnEdit")->setVisible(false);
    QAction *const remove = ui::action("btnDelete", tr("&Delete"), "delete");
    SetToolTag(remove, ttEdit);
    ui::AddTool(ToolBar(), remove);
    on(remove, &QAction::triggered, this, &TfrmMeasureView::Delete);
}

void TfrmMeasureView::InitFrame()
{
    RecordView::InitFrame();
    SetCanPrint(false);             // it stands in the printed casebook
}

void TfrmMeasureView::Delete()
{
    if (MessageDlgHelp(tr("Do you want to delete selected registration?"), mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    const auto deletes = Module().AskToDelete({{dataRowID, {}}});
    if (!deletes)
        return;
    deletes(dataRowID, frmNotatInfo1->GetVersion());
    PostDataRowDeleted(dataRowID);
    CloseFrame();
}

#include "moc_measure_data.cpp"
