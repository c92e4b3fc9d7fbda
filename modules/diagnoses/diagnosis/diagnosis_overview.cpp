#include "modules/diagnoses/diagnosis/diagnosis_overview.h"
#include "controls/fields/choicebox.h"
#include "core/base/msgdialogs.h"
#include "core/facade/diagnose.h"

TfrmDiagnoseOverView::TfrmDiagnoseOverView(QWidget *parent) : RecordOverview(parent, tr("Diagnoses")), cbxPrints(new ChoiceBox)
{
    helpContext = 2001;
    const QString chronic = tr("Chronic diagnoses"), discontinued = tr("Discontinued chronic diagnoses"), contact = tr("Contact diagnoses");
    const auto kind = [](const Diagnosis &diagnosis) {
        return diagnosis.IsDiscontinued()
            ? tr("Discontinued:") + ' ' + ShownText(diagnosis.canceledDate.ToQDate()) + "  " + InitialsOf(diagnosis.canceledBy)
            : TZVDiagnoseData::KindText(diagnosis);
    };
    SetColumns({DateColumn(tr("Date"), 100),
                {"Code", tr("Code"), 40, &Diagnosis::code},
                {"Name", tr("Diagnoses overview"), 190, &Diagnosis::name},
                Column<Diagnosis>("Kind", {}, 165, &Diagnosis::chronicYear, kind).ByText(),
                InitColumn(30),
                SignColumn(32),
                Column<Diagnosis>("Comment", tr("Comment"), 100, &Diagnosis::comment).AutoWidth()});
    TreeList->SetOptions(tgoChecked | tgoKeepOpen);
    Rows->group = [=, this](const Diagnosis &diagnosis) {
        return diagnosis.isChronic && diagnosis.IsDiscontinued() ? discontinued : !IsOwn(diagnosis) ? doubleRegistered : diagnosis.isChronic ? chronic : contact;
    };
    Rows->headings = {{chronic}, {doubleRegistered}, {discontinued, false}, {contact}};
    OfferRepeat("btnCopy");
    OfferDiscontinue("btnCancel");
    cbxPrints->setObjectName("cbxPrints");
    cbxPrints->addItems({tr("All diagnoses"), chronic, contact});
    SetHidesRows(cbxPrints, false);
    ShowSlidePanel(ui::column(ui::group(tr("Printouts"), cbxPrints), DateOrder("rdoDescending", "rdoAscending"), ui::stretch()));
}

void TfrmDiagnoseOverView::LoadUserSettings(TRegItem *settings)
{
    RecordOverview::LoadUserSettings(settings);
    ChooseOrder(TZVCustomSettings(settings).Read<TZVDiagnoseSettings>().sortOrder ? newestFirst : oldestFirst);
}

void TfrmDiagnoseOverView::SaveUserSettings(TRegItem *settings)
{
    RecordOverview::SaveUserSettings(settings);
    const TZVCustomSettings node(settings);
    auto stored = node.Read<TZVDiagnoseSettings>();
    stored.sortOrder = order == newestFirst;
    node.Write(stored);
}

// A contact diagnosis that was discontinued elsewhere is none.
void TfrmDiagnoseOverView::ShowRows(const RecordRows &rows)
{
    std::vector<Diagnosis> diagnoses = Module().Read(rows);
    std::erase_if(diagnoses, [](const Diagnosis &diagnosis) { return !diagnosis.isChronic && diagnosis.IsDiscontinued(); });
    Rows->Load(std::move(diagnoses));
}

void TfrmDiagnoseOverView::Look(const Diagnosis &diagnosis, TZVTreeListRow &row)
{
    for (const Complement &complement : diagnosis.complements) {
        TZVTreeListRow &below = *row.AddChild();
        below.GetCell(1)->SetText(complement.code);
        below.GetCell(2)->SetText(complement.name);
        below.SetEnabled(row.GetEnabled());
        below.SetCanCheck(false);
    }
    row.SetExpanded(true);
}

bool TfrmDiagnoseOverView::IsOnComplement() const
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    return row && row->GetLevel() == 2;
}

bool TfrmDiagnoseOverView::Refuse(const QString &why) const
{
    if (!IsOnComplement() || TreeList->GetCheckedCount())
        return false;
    MessageDlgDefault(why, mtInformation, mbOK);
    return true;
}

void TfrmDiagnoseOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    const Diagnosis *const diagnosis = Current();
    if (!diagnosis || !diagnosis->isChronic || IsOnComplement())
        Tool("btnCancel")->setEnabled(false);
    if (IsOnComplement())
        SetCanCopyLink(false);
}

void TfrmDiagnoseOverView::Sign()
{
    if (!Refuse(tr("You cannot sign complementary diagnosis.")))
        RecordOverview::Sign();
}

void TfrmDiagnoseOverView::Delete()
{
    if (!Refuse(tr("You cannot delete complementary diagnosis.")))
        RecordOverview::Delete();
}

void TfrmDiagnoseOverView::Repeat()
{
    if (!Refuse(tr("You cannot copy complementary diagnosis.")))
        RecordOverview::Repeat();
}

DiscontinueForm TfrmDiagnoseOverView::Discontinuing(const RecordRows &record)
{
    const Diagnosis diagnosis = Module().Read(record).front();
    DiscontinueForm form{.name = "frmCancelDia", .caption = tr("Discontinue diagnosis"),
                         .rows = {{tr("Diagnosis:"), diagnosis.code.trimmed() + ' ' + diagnosis.name.trimmed()}, {tr("Chronic since:"), diagnosis.chronicYear}},
                         .promptsForReason = true, .announcesNewRow = true, .helpContext = 2007};
    QStringList complements;
    for (const Complement &complement : diagnosis.complements)
        complements << complement.code + ' ' + complement.name;
    form.rows << std::pair(tr("Complements:"), complements.join('\n'));
    return form;
}

void TfrmDiagnoseOverView::Print()
{
    if (TreeList->GetCheckedCount())
        return RecordOverview::Print();
    const int selection = cbxPrints->currentIndex() + 1;
    RecordRows rows = LoadRows();
    rows.SetOnFilterRecord([=](const Recordset &row) {
        return selection == 1 || (selection == 2 ? row.Bool("ChronicDia") : !row.Bool("ChronicDia") && !row.Int("CanceledBy"));
    });
    rows.SetFiltered(true);
    Module().PrintList(rows, "Diagnose_List" + QString::number(selection));
}

QList<MiniGroup> TfrmDiagnoseMini::Load(int limit)
{
    const auto group = [&](bool chronic) {
        const auto [rows, complements] = Module().OfPatient(&IDiagnose::GetPatientDiagnoses, limit, chronic ? -1 : 0);
        const QString indent = chronic ? "" : "  ";
        const QStringList noDate(chronic ? 0 : 1);
        MiniGroup group{.widths = {50, 300}};
        if (!chronic)
            group.widths.prepend(70);
        for (const Diagnosis &diagnosis : Module().Read({rows, {complements}})) {
            // In one text: beside columns of their own the name would be cut, and "För..." is no diagnosis.
            QStringList told{diagnosis.name, chronic ? TZVDiagnoseData::KindText(diagnosis) : QString(),
                             FrameData()->GetUser(diagnosis.ownedBy).initial, diagnosis.comment};
            told.removeAll(QString());
            group.rows << (chronic ? noDate : QStringList{ShownText(diagnosis.dataDate.ToQDate())}) + QStringList{diagnosis.code, told.join("  ")};
            for (const Complement &complement : diagnosis.complements)
                group.rows << noDate + QStringList{indent + complement.code, indent + complement.name};
        }
        return group;
    };
    const QString captions[] = {tr("Contact diagnoses"), tr("Chronic diagnoses")};
    const int option = MiniOption().toInt();
    if (option == 3) {
        MiniGroup chronic = group(true), contact = group(false);
        chronic.caption = captions[1];
        contact.caption = captions[0];
        return {chronic, contact};
    }
    if (option != 1 && option != 2)
        return {};
    setWindowTitle(captions[option - 1]);
    return {group(option == 2)};
}

TZVDiagnoseSettingsFrame::TZVDiagnoseSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Diagnosis"))
{
    using namespace ui;
    helpContext = 2006;
    setLayout(column(group(tr("New diagnosis"), bind("cbToComment", tr("To comment after selection"), &TZVDiagnoseSettings::toComment),
                                     bind("cbFullText", tr("Use freetext search"), &TZVDiagnoseSettings::fullTextDefault)),
                     group(tr("Start in tab"), bind("rbSeekTab", tr("Find"), &TZVDiagnoseSettings::newDiagnoseTab, 0),
                           bind("rbRegTab", tr("Register"), &TZVDiagnoseSettings::newDiagnoseTab, 1)),
                     stretch()));
}

#include "moc_diagnosis_overview.cpp"
