#include "modules/diagnoses/vaccination/vaccination_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/searchfield.h"
#include "controls/linktext.h"
#include "controls/modulebar.h"
#include "controls/pickpage.h"
#include "controls/previewslide.h"
#include "controls/richtext/copiedtext.h"
#include "controls/richtext/richpreview.h"
#include "core/base/msgdialogs.h"
#include "core/facade/vaccination.h"
#include "core/session/together.h"
#include "framework/customsettings.h"
#include "shell/definedmacros.h"

namespace {
// Free text with proposals.
QComboBox *MakeChoice(const char *name)
{
    auto *const choice = new ChoiceBox;
    choice->setObjectName(name);
    AllowTyping(choice);
    return choice;
}
}

DoseEdit::DoseEdit()
{
    setObjectName("edtDose");
    setRange(-1, 19);
    setWhatsThis(TfrmVaccinationEdit::tr("Dose no: Enter a number from 1 to 19."));
    setMinimumWidth(int(ui::Wide::Number));
}

void DoseEdit::SetDose(std::optional<int> dose)
{
    setMaximum(std::max(19, dose.value_or(0)));         // a stored one stays what it is
    setValue(dose.value_or(-1));
}

QValidator::State DoseEdit::Read(QString &text, int &) const
{
    static const QRegularExpression mask("^(-|0|[1-9]|1[0-9])?$");
    return mask.match(text).hasMatch() || text == textFromValue(maximum()) ? QValidator::Acceptable : QValidator::Invalid;
}

TfrmVaccinationEdit::TfrmVaccinationEdit(QWidget *parent)
    : WarnsInBoth(parent, tr("New vaccination"), tr("Edit vaccination")),
      cautions_([this] { return Module().OfPatient(&IVaccination::GetWarnings); },
                [this] { return Module().OfPatient(&IVaccination::GetAttentions, QString('A')); }),
      concerns_(new TZVImageViewList)
{
    using namespace ui;
    using V = Vaccination;
    helpContext = 18002;
    picksRecords = true;
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    edtDose = new DoseEdit;
    cmbAdmin = MakeChoice("cmbAdmin");
    cmbLocation = MakeChoice("cmbLocation");
    edtBatch = MakeChoice("edtBatch");
    chkCounterYes = MakeField<QCheckBox>("chkCounterYes", tr("Yes"));
    chkCounterNo = MakeField<QCheckBox>("chkCounterNo", tr("No"));
    const auto concern = [this](const char *name, const QString &caption, const char *icon, TModuleID module) {
        QAction *const action = ui::action(name, caption, icon);
        action->setParent(concerns_);
        concerns_->AddActionButton(module, false, action);
        on(action, &QAction::triggered, this, [this, module] { ExecuteCommand(OpenFrameText(module, mcOverView)); });
        return action;
    };
    sbWarning = concern("sbWarning", tr("Warning"), "warning", miWarning);
    sbAttention = concern("sbAttention", tr("Attention"), "attention", miAttention);
    SetForm(ForPicking(page(
        MakeVaccines(),
        row(bind("edtQuantity", tr("&Quantity:"), &V::quantity, Wide::LongChoice), line(tr("&Dose no:"), edtDose), concerns_),
        row(bind(cmbAdmin, tr("&Administration:"), &V::administration), bind(cmbLocation, tr("&Location:"), &V::location)),
        row(bind("edtManufact", tr("&Manufacturer:"), &V::manufacturer, Wide::LongChoice), bind(edtBatch, tr("Lot num&ber:"), &V::batchNr)),
        line(tr("Contraindication:"), chkCounterYes, chkCounterNo),
        bind("chkDoseTaken", tr("Dose not &taken"), &V::notTaken),
        bind("memComment", tr("C&omment:"), &V::comment))));
    const auto changed = [this] {
        if (IsIdle() && !rows.IsEmpty())
            StoreInputs();
    };
    on(edtDose, &QSpinBox::valueChanged, this, changed);
    for (auto [box, other] : {std::pair(chkCounterYes, chkCounterNo), {chkCounterNo, chkCounterYes}})
        on(box, &QCheckBox::toggled, this, [=](bool checked) {
            if (checked) {
                const QSignalBlocker quiet(other);
                other->setChecked(false);
            }
            changed();
        });
}

QWidget *TfrmVaccinationEdit::MakeVaccines()
{
    using V = Vaccination;
    TreeList = RecordList("TreeList", {{"Name", tr("Vaccines"), 130, &V::name},
                                       {"Disease", tr("Against disease"), 180, &V::disease, [](const V &v) { return Listed(v.disease); }},
                                       Column<V>("Description", tr("Description"), 150, &V::name,
                                                 [this](const V &v) { return InRegister(v.name).description; }).AutoWidth()});
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->SetIncSearch(0);
    TreeList->SubTreeList->setProperty("blankTicks", true);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (IsNew())
            DataChanged();                      // without any tick it is the one to store
    });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this](TZVTreeListRow *row) {
        TreeList->SetSelectedRow(row->GetIndex());
        if (row->GetChecked())
            given_.insert(record.name);
        else
            given_.remove(record.name);
        given_.isEmpty() && OnlyTyped().isEmpty() ? DataSaved() : DataChanged();
    });
    VaccinePreViewSlide = new TZVPreViewSlide(ScrollPreview(MakeInformation()));
    VaccinePreViewSlide->PreViewButton->SetMiniMized(false);
    VaccinePreViewSlide->SetAutoHeight(38, 60);
    auto *const all = new QWidget;
    all->setLayout(ui::areas(TreeList, VaccinePreViewSlide));
    all->setMinimumHeight(270);
    all->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    all->setFocusProxy(TreeList->SubTreeList);
    return all;
}

QWidget *TfrmVaccinationEdit::MakeInformation()
{
    using namespace ui;
    lblPreViewVaccine = MakeField<QLabel>("lblPreViewVaccine");
    HyperLink = MakeField<QLabel>("HyperLink");
    lblDescriptionText = MakeField<QLabel>("lblDescriptionText");
    on(HyperLink, &QLabel::linkActivated, this, [this](const QString &url) {
        TZVURLMacroCommand page;
        page.URL = url;
        page.Caption = record.name;
        ExecuteCommand(page.GetCommandText());
    });
    auto *const information = new QWidget;
    information->setLayout(column(line(tr("Vaccine:"), lblPreViewVaccine), line(tr("Information:"), HyperLink),
                                  line(tr("Description:"), lblDescriptionText), stretch()));
    return information;
}

void TfrmVaccinationEdit::LoadUserSettings(TRegItem *settings)
{
    RecordEdit::LoadUserSettings(settings);
    VaccinePreViewSlide->PreViewButton->SetMiniMized(TZVCustomSettings(settings).ReadBool("Preview", false));
}

void TfrmVaccinationEdit::SaveUserSettings(TRegItem *settings)
{
    RecordEdit::SaveUserSettings(settings);
    TZVCustomSettings(settings).WriteString("Preview", VaccinePreViewSlide->PreViewButton->GetMiniMized() ? "-1" : "0");
}

// The register

void TfrmVaccinationEdit::FillChoices()
{
    vaccines_ = FromRows<Vaccine>(Ask(&IVaccination::GetVaccines));
    for (auto [choice, terms] : {std::pair(cmbAdmin, Ask(&IVaccination::GetAdministrationTerms)), {cmbLocation, Ask(&IVaccination::GetLocationTerms)}})
        for (; !terms.Eof(); terms.Next()) {
            terms_[terms.Get<TermID>("TermID")] = terms.Text("TermName");
            if (terms.Bool("Active"))
                choice->addItem(terms.Text("TermName"));
        }
    edtBatch->addItems(LotNumbers());
}

// Who hears of an allergy while the vaccine is being chosen enters it, and comes back.
void TfrmVaccinationEdit::Notify(int message, TModuleID sender, int value)
{
    RecordEdit::Notify(message, sender, value);
    if (sender != miWarning && sender != miAttention && message != amDataRowsChanged)
        return;
    cautions_.Forget();
    ShowConcerns();
}

Vaccine TfrmVaccinationEdit::InRegister(const QString &name) const
{
    const auto vaccine = std::ranges::find(vaccines_, name, &Vaccine::name);
    return vaccine == vaccines_.end() ? Vaccine() : *vaccine;
}

void TfrmVaccinationEdit::Prepare(RecordRows &opened)
{
    given_.clear();
    usual_.clear();
    if (!IsNew())
        return;
    for (const Vaccine &vaccine : vaccines_) {
        Vaccination &usual = usual_.emplace_back();
        usual.name = vaccine.name;
        usual.disease = vaccine.disease;
        usual.quantity = vaccine.quantity;
        usual.administration = terms_.value(vaccine.administration);
        usual.location = terms_.value(vaccine.location);
        usual.manufacturer = vaccine.manufacturer;
        usual.atc = vaccine.atc;
        opened.Append();
        ToRow(usual, opened);
        opened.Post();
    }
    opened.First();
}

// The fields belong to the vaccine in focus.

void TfrmVaccinationEdit::ShowInList(TZVTreeListRow &row) const
{
    RecordEdit::ShowInList(row);
    row.SetChecked(!IsNew() || given_.contains(rows.Text("Name")));
}

void TfrmVaccinationEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    edtDose->SetDose(record.iteration);
    chkCounterYes->setChecked(record.counterIndication == "X");
    chkCounterNo->setChecked(record.counterIndication == "O");
    ShowConcerns();

    const Vaccine vaccine = InRegister(record.name);
    lblPreViewVaccine->setText(record.name);
    // An address, or a link with a text of its own.
    static const QRegularExpression link("href\\s*=\\s*[\"']?([^\"'\\s>]+)[^>]*>([^<]*)", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch parts = link.match(vaccine.infoURL);
    const QString url = parts.hasMatch() ? parts.captured(1) : vaccine.infoURL.trimmed(), caption = parts.hasMatch() ? parts.captured(2) : url;
    SetLinkText(HyperLink, url.isEmpty() ? QString() : caption, url);
    if (url.isEmpty())
        HyperLink->setText(tr("No information available").toHtmlEscaped());
    lblDescriptionText->setText(vaccine.description);
    lblDescriptionText->setVisible(!vaccine.description.isEmpty());
}

// A ticked vaccine is stored whichever is in focus, so it keeps its sign, which names it.
void TfrmVaccinationEdit::ShowConcerns()
{
    for (const auto &[module, sign, caption] : {std::tuple(miWarning, sbWarning, tr("Warning")), {miAttention, sbAttention, tr("Attention")}}) {
        QStringList names;
        const auto check = [&](const QString &name, const QString &atc) {
            if (module == miWarning ? !cautions_.WarningsAgainst({atc}).isEmpty() : cautions_.HasAttention({atc}))
                names << name;
        };
        check(record.name, record.atc);
        for (const Vaccine &vaccine : vaccines_)
            if (vaccine.name != record.name && given_.contains(vaccine.name))
                check(vaccine.name, vaccine.atc);
        sign->setText(caption + ": " + names.join(", "));
        concerns_->SetButtonVisible(module, !names.isEmpty());
    }
}

void TfrmVaccinationEdit::StoreInputs()
{
    bind.Read(record);
    while (record.batchNr.startsWith(' '))
        record.batchNr.remove(0, 1);
    record.iteration = edtDose->Dose();
    record.counterIndication = chkCounterYes->isChecked() ? "X" : chkCounterNo->isChecked() ? "O" : "";
    Store();
}

void TfrmVaccinationEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    TreeList->setEnabled(IsNew());
    using V = Vaccination;
    for (const auto member : {&V::quantity, &V::administration, &V::location, &V::manufacturer, &V::batchNr})
        bind.FieldOf(member)->setEnabled(!record.notTaken);
}

// Saving

QStringList TfrmVaccinationEdit::OnlyTyped() const
{
    QStringList names;
    RecordRows all = rows.Clone();
    for (all.First(); IsNew() && !all.Eof(); all.Next()) {
        const auto one = FromRow<Vaccination>(all);
        if (!given_.contains(one.name) && !HasSameFields(one, usual_[all.RecNo() - 1]))
            names << one.name;
    }
    return names;
}

bool TfrmVaccinationEdit::Save()
{
    if (rows.IsEmpty()) {
        MessageDlgDefault(tr("No vaccines registered"), mtError, mbOK);
        return false;
    }
    if (IsNew() && !TreeList->GetFocusedRow()) {        // none begins with what was typed to find it
        if (given_.isEmpty())
            MessageDlgDefault(tr("Choose a vaccine."), mtWarning, mbOK);
        if (given_.isEmpty() || !SearchField::IsLeftOnPurpose())
            return false;
    }
    QStringList lost = OnlyTyped();
    if (given_.isEmpty())
        lost.removeAll(record.name);        // the one that is stored
    if (!lost.isEmpty()
        && MessageDlgHelp(tr("What is written at %1 will not be saved, because the vaccine is not ticked. Do you want to continue?").arg(lost.join(", ")),
                          mtWarning, mbYes | mbNo, {}, mbNo) != mrYes) {
        TreeList->SetSelectedRow(TreeList->FindRow(0, lost.first()));
        return false;
    }
    return RecordEdit::Save();
}

DataRowID TfrmVaccinationEdit::StoreRows()
{
    RecordRows given = rows.Clone();
    const int focused = rows.RecNo();
    for (int number = given.RecordCount(); number > 0; --number) {
        given.MoveTo(number);
        if (IsNew() && (given_.isEmpty() ? number != focused : !given_.contains(given.Text("Name"))))
            given.Delete();
        else if (given.Bool("NotTaken"))            // only now: a tick can be a slip
            for (const char *const field : {"Quantity", "Administration", "Location"})
                given.Set(field, "");
    }
    given.Post();
    const DataRowID first = Module().SaveRows(given);
    Together::Then([given]() mutable {
        NoteUserSettings([&](TRegItem &) {
            QStringList numbers = LotNumbers();         // the lot number used last is offered first
            for (given.First(); !given.Eof(); given.Next())
                if (const QString number = given.Text("BatchNr"); !number.isEmpty()) {
                    numbers.removeAll(number);
                    numbers.prepend(number);
                }
            StoreLotNumbers(numbers);
        });
    });
    return first;
}

#include "moc_vaccination_edit.cpp"
