#include "modules/cases_groups/procedures/measure_data.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/group.h"

TZVMeasureData::TZVMeasureData(QObject *container)
    : RecordModule(container, module, {.name = "Measure", .classID = measureClassID, .icon = "tools", .caption = tr("Procedure")})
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

#include "moc_measure_data.cpp"
