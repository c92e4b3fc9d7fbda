#include "modules/patients/codes_page.h"
#include "controls/paint.h"
#include "controls/termeditors.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"

static TermID SystemOf(const QTableWidget *table, int row)
{
    return TermID(table->item(row, 0)->data(Qt::UserRole).toInt());
}

TAttrib_Code::TAttrib_Code(QWidget *parent) : TZVEditPropertyFrame(parent, tr("Code"), 104010), sgCode(new QTableWidget(0, 2)), editor_(new TZVTermEditor(sgCode))
{
    sgCode->setObjectName("sgCode");
    sgCode->setHorizontalHeaderLabels({tr("Code"), tr("Value")});
    sgCode->verticalHeader()->hide();
    sgCode->horizontalHeader()->setStretchLastSection(true);
    sgCode->horizontalHeader()->resizeSection(0, 200);
    sgCode->setEditTriggers(QAbstractItemView::AllEditTriggers);
    setLayout(ui::areas(sgCode));
    editor_->SetOnGetValues([this](const QModelIndex &cell) {
        CellInput input = FrameData()->GetTerm(SystemOf(sgCode, cell.row()));
        input.kind = input.kind == CellInput::ReadOnly ? CellInput::Text : input.kind;      // a system that asks for nothing special
        input.maxLength = 50;
        return input;
    });
    on(editor_, &TZVTermEditor::Change, this, [this] { Changed(); });
}

void TAttrib_Code::Load()
{
    codes_ = GetPatientCodeList(GetPatientID());
    Recordset systems = GetCodeTermList();
    sgCode->setRowCount(0);
    sgCode->setRowCount(systems.RecordCount());
    sgCode->setEnabled(!systems.IsEmpty());
    for (systems.First(); !systems.Eof(); systems.Next()) {
        const QString name = systems.Text("TermName"), description = systems.Text("Description");
        auto *const system = new QTableWidgetItem(name);
        system->setFlags(Qt::ItemIsEnabled);
        system->setData(Qt::UserRole, systems.Int("TermID"));
        system->setToolTip(HintText(description.isEmpty() ? name : name + '\n' + description));
        sgCode->setItem(systems.RecNo() - 1, 0, system);
        sgCode->setItem(systems.RecNo() - 1, 1, new QTableWidgetItem(codes_.Locate("TermID", systems.Value("TermID")) ? codes_.Text("Code") : QString()));
    }
}

void TAttrib_Code::Store()
{
    if (QWidget *const open = sgCode->indexWidget(sgCode->currentIndex()))
        emit editor_->commitData(open);
    for (int row = 0; row < sgCode->rowCount(); ++row) {
        const QString code = sgCode->item(row, 1)->text();
        const bool known = codes_.Locate("TermID", SystemOf(sgCode, row));
        if (code.trimmed().isEmpty()) {
            if (known)
                codes_.Delete();
        } else if (!known || codes_.Text("Code") != code) {
            if (!known) {
                codes_.Append();
                codes_.Set("TermID", SystemOf(sgCode, row));
                codes_.Set("PatientID", GetPatientID());
            }
            codes_.Set("Code", code);
            codes_.Post();
        }
    }
    SavePatientCodes(codes_);
    Module().PostPatientUpdate(puCodes);
}

void TAttrib_Code::TakePatientData(const PatientAttributes::TXMLPatient &patient)
{
    for (const PatientAttributes::TXMLCode code : patient.Code())
        for (int row = 0; row < sgCode->rowCount(); ++row)
            if (sgCode->item(row, 0)->text() == code.Name() && code.HasChild("Value") && sgCode->item(row, 1)->text() != code.Value()) {
                sgCode->item(row, 1)->setText(code.Value());
                Changed();
            }
}

#include "moc_codes_page.cpp"
