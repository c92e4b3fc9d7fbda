#include "frames/addresses/codesgrid.h"
#include "controls/fields/termeditors.h"
#include "controls/paint.h"
#include "core/base/guarded.h"
#include "core/session/framedata.h"

TZVCodesGrid::TZVCodesGrid(const char *name) : QTableWidget(0, 2), editor_(new TZVTermEditor(this))
{
    setObjectName(name);
    setHorizontalHeaderLabels({tr("Code"), tr("Value")});
    verticalHeader()->hide();
    horizontalHeader()->setStretchLastSection(true);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->resizeSection(0, 200);
    setEditTriggers(AllEditTriggers);
    editor_->SetOnGetValues([this](const QModelIndex &cell) {
        CellInput input = FrameData()->GetTerm(SystemOf(cell.row()));
        input.kind = input.kind == CellInput::ReadOnly ? CellInput::Text : input.kind;      // a system that asks for nothing special
        input.maxLength = 50;
        return input;
    });
    connect(editor_, &TZVTermEditor::Change, this, &TZVCodesGrid::Change);
}

TermID TZVCodesGrid::SystemOf(int row) const
{
    return TermID(item(row, 0)->data(Qt::UserRole).toInt());
}

void TZVCodesGrid::Load(Recordset systems, const Recordset &codes)
{
    codes_ = codes;
    setRowCount(0);
    setRowCount(systems.RecordCount());
    setEnabled(!systems.IsEmpty());
    for (systems.First(); !systems.Eof(); systems.Next()) {
        const QString name = systems.Text("TermName"), description = systems.Text("Description");
        auto *const system = new QTableWidgetItem(name);
        system->setFlags(Qt::ItemIsEnabled);
        system->setData(Qt::UserRole, systems.Int("TermID"));
        system->setToolTip(HintText(description.isEmpty() ? name : name + '\n' + description));
        setItem(systems.RecNo() - 1, 0, system);
        setItem(systems.RecNo() - 1, 1, new QTableWidgetItem(codes_.Locate("TermID", systems.Value("TermID")) ? codes_.Text("Code") : QString()));
    }
}

bool TZVCodesGrid::SetCode(const QString &system, const QString &code)
{
    for (int row = 0; row < rowCount(); ++row)
        if (item(row, 0)->text() == system && item(row, 1)->text() != code)
            return item(row, 1)->setText(code), true;
    return false;
}

Recordset &TZVCodesGrid::Store(const char *ownerField, int owner)
{
    CommitOpenCells(this);
    for (int row = 0; row < rowCount(); ++row) {
        const QString code = item(row, 1)->text();
        const bool known = codes_.Locate("TermID", SystemOf(row));
        if (code.trimmed().isEmpty()) {
            if (known)
                codes_.Delete();
        } else if (!known || codes_.Text("Code") != code) {
            if (!known) {
                codes_.Append();
                codes_.Set("TermID", SystemOf(row));
            }
            codes_.Set(ownerField, owner);
            codes_.Set("Code", code);
            codes_.Post();
        }
    }
    return codes_;
}

#include "moc_codesgrid.cpp"
