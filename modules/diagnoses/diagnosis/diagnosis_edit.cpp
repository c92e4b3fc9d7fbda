#include "modules/diagnoses/diagnosis/diagnosis_edit.h"
#include "controls/fields/numberfield.h"
#include "controls/imagelists.h"
#include "controls/secondclick.h"
#include "core/base/msgdialogs.h"
#include "core/base/rowvalues.h"
#include "core/facade/diagnose.h"
#include "core/session/together.h"
#include "formats/messages/modulemessage.h"

namespace {
// In the fields of a diagnosis.
ChosenDiagnosis AsDiagnosis(const Recordset &complement)
{
    ChosenDiagnosis shown;
    shown.code = complement.Text("Code");
    shown.name = complement.Text("Name");
    shown.isContact = true;
    return shown;
}

QString OneLine(QString name)
{
    return name.remove('\r').replace('\n', ' ');
}

void AppendCopy(Recordset &to, const Recordset &row)
{
    to.Append();
    for (int field = 0; field < row.FieldCount(); ++field)
        if (!row.IsNull(field))
            to.Set(field, row.Value(field));
    to.Post();
}
}

TfrmDiagnoseNew::TfrmDiagnoseNew(QWidget *parent) : RecordEdit(parent, tr("New diagnosis"), tr("Edit diagnosis"))
{
    helpContext = 2002;
    picksRecords = true;
    QWidget *const sources = MakeSources(), *const chosen = MakeChosen();
    SetForm(Halves(sources, chosen));
}

TfrmDiagnoseNew::~TfrmDiagnoseNew() = default;

QWidget *TfrmDiagnoseNew::MakeChosen()
{
    using namespace ui;
    using C = ChosenDiagnosis;
    cxtlChoosen = RecordList("cxtlChoosen", {Column<C>("Name", tr("Diagnosis"), 200, &C::name).AutoWidth()});
    cxtlChoosen->SetOptions(tgoKeepOpen);
    cxtlChoosen->SetImages(&ZVImageModule().Diagnose_EditImage16);
    cxtlChoosen->SubTreeList->setHeaderHidden(true);
    cxtlChoosen->setMinimumHeight(5 * 20);
    lblDiagnoseList = MakeField<QLabel>("lblDiagnoseList");
    lblDiagnoseList->setWordWrap(false);
    btnRemove = button("btnRemove", tr("De&lete"));
    auto *const chosen = new QWidget;
    chosen->setLayout(column(group(tr("Selected diagnoses:"), cxtlChoosen), row(btnRemove, lblDiagnoseList),
                             bind("memDiagnose", tr("&Diagnosis:"), &C::name),
                             bind("edtCode", tr("Code:"), &C::code, Wide::Code),
                             bind("cbxMain", tr("&Main diagnosis"), &C::isMain),
                             bind("cbxSecondary", tr("Secondary diagnosis"), &C::isSecondary),
                             row(bind("cbxChronic", tr("Chro&nic"), &C::isChronic), bind("edtmSince", tr("since:"), &C::chronicYear, Wide::Number)),
                             bind("cbxVisit", tr("Con&tact diagnosis"), &C::isContact),
                             bind("memComment", tr("C&omment:"), &C::comment)));
    memDiagnose = bind.FieldOf<QPlainTextEdit>(&C::name);
    memComment = bind.FieldOf<QPlainTextEdit>(&C::comment);
    edtmSince = bind.FieldOf<QLineEdit>(&C::chronicYear);
    cbxMain = bind.FieldOf<QCheckBox>(&C::isMain);
    cbxSecondary = bind.FieldOf<QCheckBox>(&C::isSecondary);
    cbxChronic = bind.FieldOf<QCheckBox>(&C::isChronic);
    cbxVisit = bind.FieldOf<QCheckBox>(&C::isContact);
    memDiagnose->setFixedHeight(44);
    memDiagnose->installEventFilter(this);
    SetMask(edtmSince, "\\d{0,4}");
    on(edtmSince, &QLineEdit::editingFinished, this, [this] {
        if (isVisible())
            CheckYear();
    });
    on(bind.FieldOf<QLineEdit>(&C::code), &QLineEdit::textEdited, this, [this](const QString &code) {
        if (IsNameOfAnother(ui::FieldText(memDiagnose), code, known_))
            memDiagnose->clear();
    });
    on(btnRemove, &QPushButton::clicked, this, &TfrmDiagnoseNew::Remove);
    on(cxtlChoosen->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete)
            return;
        key->accept();
        btnRemove->click();
    });
    return chosen;
}

void TfrmDiagnoseNew::InitFrame()
{
    RecordEdit::InitFrame();
    if (!IsNew())
        memComment->setFocus();
}

// The name of a diagnosis has one line.
bool TfrmDiagnoseNew::eventFilter(QObject *object, QEvent *event)
{
    const auto *const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    return (object == memDiagnose && key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)) || RecordEdit::eventFilter(object, event);
}

void TfrmDiagnoseNew::Prepare(RecordRows &opened)
{
    Recordset wide(opened.Fields()
                   + QList<FieldDef>{{"RegAsVisit", FieldType::Boolean}, {"ForceLink", FieldType::String, 1}, {"ItemCode", FieldType::String, 10}});
    for (; !opened.Eof(); opened.Next()) {
        wide.AddRow(ValuesOfRow(opened) << !opened.Bool("ChronicDia") << ForceLinkOf(opened.Int("DiaItemID")) << opened.Text("Code"));
        known_ << TPatDiaRec{.code = opened.Text("Code"), .name = opened.Text("Name")};
    }
    for (Recordset below = opened.children.first(); !below.Eof(); below.Next())
        known_ << TPatDiaRec{.code = below.Text("Code"), .name = below.Text("Name")};
    wide.First();
    opened = RecordRows(wide, opened.children);
}

void TfrmDiagnoseNew::ShowInList(TZVTreeListRow &row) const
{
    RecordEdit::ShowInList(row);
    const QString link = rows.Text("ForceLink");
    row.GetCell(0)->SetImageIndex(link == "A" ? 6 : link == "L" ? 7 : -1);
    int place = 0;
    for (Recordset below = ComplementsOf(rows.Get<DataRowID>("DataRowID")); !below.Eof(); below.Next(), ++place)
        (place < row.GetChildCount() ? row.GetChild(place) : row.AddChild())->GetCell(0)->SetText(below.Text("Name"));
}

void TfrmDiagnoseNew::ShowRecord()
{
    const int list = record.listID;
    RecordEdit::ShowRecord();
    if (!record.listID)
        lblDiagnoseList->clear();
    else if (record.listID != list)
        lblDiagnoseList->setText(Module().ListName(record.listID));
    if (const auto complement = ShownComplement())
        bind.Show(AsDiagnosis(*complement));
    if (pgcDiagnose->currentIndex() == Complements)
        LoadComplementTree();
}

void TfrmDiagnoseNew::StoreInputs()
{
    if (auto complement = ShownComplement()) {
        ChosenDiagnosis shown = AsDiagnosis(*complement);
        bind.Read(shown);
        ToRow(Complement{shown.code, OneLine(shown.name)}, *complement);
        complement->Post();
        return RecordChanged();
    }
    const ChosenDiagnosis before = record;
    bind.Read(record);
    record.name = OneLine(record.name);
    if (record.itemID && IsNameOfAnother(record.name, record.code, {{.code = record.itemCode, .name = record.name}})) {
        record.itemID = 0;
        record.forceLink = ForceLinkOf(0);
        if (pgcDiagnose->currentIndex() == Complements)
            LoadComplementTree();
    }
    // What one tick says of the others.
    if (record.isMain && !before.isMain) {
        record.isSecondary = false;
        const int shown = rows.RecNo();
        for (rows.First(); !rows.Eof(); rows.Next())
            if (rows.Bool("MainDia")) {
                rows.Set("MainDia", false);         // there is one main diagnosis
                rows.Post();
            }
        rows.MoveTo(shown);
    }
    if (record.isSecondary && !before.isSecondary)
        record.isMain = false;
    if (record.isChronic != before.isChronic) {
        if (record.isChronic && record.chronicYear.isEmpty())           // a typed one waits while the tick is away
            record.chronicYear = QString::number(GetParty()->GetDate().ToQDate().year());
        record.isContact = !record.isChronic;
    }
    Store();
    if (std::tie(record.isMain, record.isSecondary, record.isChronic,
                 record.isContact) != std::tie(before.isMain, before.isSecondary, before.isChronic, before.isContact))
        ShowRecord();
}

void TfrmDiagnoseNew::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    const bool any = !rows.IsEmpty(), isDiagnosis = any && !ShownComplement(), isNew = IsNew();
    memDiagnose->setEnabled(any);
    bind.FieldOf(&Diagnosis::code)->setEnabled(any);
    memComment->setEnabled(isDiagnosis);
    cbxChronic->setEnabled(isDiagnosis && isNew);
    edtmSince->setEnabled(isDiagnosis && record.isChronic);
    cbxVisit->setText(isDiagnosis && record.isChronic ? tr("Register also as contact diagnosis") : tr("Con&tact diagnosis"));
    cbxVisit->setEnabled(isDiagnosis && isNew && record.isChronic);
    for (QCheckBox *const kind : {cbxMain, cbxSecondary})
        kind->setEnabled(isDiagnosis && record.isContact);
    btnRemove->setEnabled(any && (isNew || !isDiagnosis));
    cbDiagnoseLists->setEnabled(isNew && cbDiagnoseLists->count());
    // A stored diagnosis stays of its kind.
    const bool isChronic = !isNew && record.isChronic, isContact = !isNew && !isChronic;
    for (QWidget *const field : {cbxMain, cbxSecondary, cbxVisit})
        field->setHidden(isChronic);
    cbxChronic->setHidden(isContact);
    edtmSince->setHidden(isContact);
    UpdateSource();
}

// Choosing

// Nothing is asked of a diagnosis that has left its register.
QString TfrmDiagnoseNew::ForceLinkOf(int itemID) const
{
    const Recordset item = Ask(&IDiagnose::GetDiagnoseItem, itemID);
    return item.IsEmpty() ? "N" : item.Text("ForceLink");
}

// A new diagnosis has a number below 0, by which its complements know it until it is stored.
Recordset TfrmDiagnoseNew::ComplementsOf(DataRowID diagnosis) const
{
    Recordset own = rows.children.first();
    own.SetFilter("DataRowID = " + QString::number(diagnosis.value));
    own.SetFiltered(true);
    return own;
}

std::optional<Recordset> TfrmDiagnoseNew::ShownComplement() const
{
    const TZVTreeListRow *const row = cxtlChoosen->GetFocusedRow();
    if (!row || !row->GetParent())
        return {};
    Recordset own = ComplementsOf(record.id);
    own.MoveTo(row->GetIndex() - row->GetParent()->GetIndex());
    return own;
}

void TfrmDiagnoseNew::Add(const ChosenDiagnosis &diagnosis)
{
    rows.Append();
    ToRow(diagnosis, rows);
    rows.Set("ItemCode", diagnosis.code);
    rows.Set("DataRowID", --lastNewID_);
    rows.Post();
    known_ << TPatDiaRec{.code = diagnosis.code, .name = diagnosis.name};
    ShowAll();
    DataChanged();
}

void TfrmDiagnoseNew::AddComplement(const Complement &complement)
{
    Recordset below = ComplementsOf(record.id);
    below.Append();
    ToRow(complement, below);
    below.Set("DataRowID", record.id);
    below.Post();
    known_ << TPatDiaRec{.code = complement.code, .name = complement.name};
    ShowAll();
    DataChanged();
}

void TfrmDiagnoseNew::Remove()
{
    auto complement = ShownComplement();
    if (!complement)
        return RemoveRecord();
    complement->Delete();
    SecondClickGuard::CommandDone();
    ShowAll();
    DataChanged();
}

// Of a repeated diagnosis counts what it is, not what kind it was.
void TfrmDiagnoseNew::AddCopy(const RecordRows &source)
{
    const Diagnosis diagnosis = Module().Read(source).front();
    if (cbDiagnoseLists->findData(diagnosis.listID) < 0) {
        MessageDlgDefault(tr("Diagnosis-register not available") + "\r\n" + tr("for diagnosis: ") + diagnosis.name, mtInformation, mbOK);
        return;
    }
    ChosenDiagnosis chosen;
    chosen.code = diagnosis.code;
    chosen.name = diagnosis.name;
    chosen.comment = diagnosis.comment;
    chosen.listID = diagnosis.listID;
    chosen.itemID = diagnosis.itemID;
    chosen.isContact = true;
    chosen.forceLink = ForceLinkOf(diagnosis.itemID);
    Add(chosen);
    for (const Complement &complement : diagnosis.complements)
        AddComplement(complement);
}

// Saving

bool TfrmDiagnoseNew::CheckYear()
{
    const QString year = record.isChronic ? record.chronicYear.trimmed() : QString();
    const int now = Today().ToQDate().year();
    if (year.isEmpty() || (year.size() == 4 && year.toInt() >= 1800 && year.toInt() <= now))
        return true;
    record.chronicYear.clear();
    Store();
    ShowRecord();
    MessageDlgDefault(tr("Year must be between 1800 and %s !").replace("%s", QString::number(now)), mtError, mbOK);
    edtmSince->setFocus();
    return false;
}

bool TfrmDiagnoseNew::MayBeSaved()
{
    if (!CheckYear())
        return false;
    const DateTime birthDate = GetParty()->GetPatient().birthDate;
    if (record.isChronic && !record.chronicYear.isEmpty() && !birthDate.IsEmpty() && record.chronicYear.toInt() < birthDate.ToQDate().year()
        && MessageDlgCaption(tr("Chronic since"), tr("Chronic since is earlier than birthdate.\r\nDo You wish to continue?"), mtWarning,
                             mbYes | mbNo, {}, mbNo) != mrYes) {
        edtmSince->setFocus();
        return false;
    }
    const auto refuseName = [this] { return Refuse(&Diagnosis::name, tr("Diagnosis name must not be empty.")); };
    if (record.name.trimmed().isEmpty())
        return refuseName();
    Recordset complements = ComplementsOf(record.id);
    for (; !complements.Eof(); complements.Next())
        if (complements.Text("Name").trimmed().isEmpty()) {
            cxtlChoosen->SetSelectedRow(cxtlChoosen->GetSelectedRow() + complements.RecNo());
            return refuseName();
        }
    if ((record.forceLink == "A" || record.forceLink == "L") && complements.IsEmpty()) {
        MessageDlgDefault(tr("The diagnosis \"%s\" must be complemented with another diagnosis").replace("%s", record.name), mtError, mbOK);
        return false;
    }
    return true;
}

bool TfrmDiagnoseNew::Save()
{
    return !rows.IsEmpty() && RecordEdit::Save();
}

// A new one with its complements, as one of the two kinds that it can be.
DataRowID TfrmDiagnoseNew::SaveChosenDiagnosis(const Recordset &chosen, bool asChronic)
{
    Recordset one(chosen.Fields()), complements(rows.children.first().Fields());
    AppendCopy(one, chosen);
    for (Recordset own = ComplementsOf(chosen.Get<DataRowID>("DataRowID")); !own.Eof(); own.Next())
        AppendCopy(complements, own);
    if (asChronic) {
        one.Set("MainDia", false);
        one.Set("SecDia", false);
    } else {
        one.Set("ChronicDia", false);
        one.Set("ChronicYear", "");
    }
    one.Post();
    return Module().SaveRows({one, {complements}});
}

DataRowID TfrmDiagnoseNew::StoreRows()
{
    if (!IsNew())
        return RecordEdit::StoreRows();
    const auto message = GetParty()->WriteModuleMessageHeader();
    message.Header().SetSigned(!rows.IsNull("SignedBy"));
    DataRowID first;
    Together together;
    Recordset chosen = rows;
    for (chosen.First(); !chosen.Eof(); chosen.Next()) {
        const auto diagnosis = FromRow<ChosenDiagnosis>(chosen);
        for (const bool asChronic : {true, false}) {
            if (!(asChronic ? diagnosis.isChronic : diagnosis.isContact))
                continue;
            const DataRowID id = SaveChosenDiagnosis(chosen, asChronic);
            first = first ? first : id;
            const auto entry = message.Module().Diagnose().Add();
            entry.SetName(diagnosis.name);
            entry.SetCode(diagnosis.code);
            entry.SetChronicDiagnose(asChronic);
            entry.SetChronicYear(asChronic ? diagnosis.chronicYear : QString());
            if (!asChronic && (diagnosis.isMain || diagnosis.isSecondary))
                entry.SetDiagnoseType(diagnosis.isMain ? "M" : "S");
            entry.SetContactDiagnose(diagnosis.isContact);
            entry.SetComment(diagnosis.comment);
        }
    }
    together.Commit();
    Events().PostNewWithData(message.OwnerDocument().XML());
    return first;
}

#include "moc_diagnosis_edit.cpp"
