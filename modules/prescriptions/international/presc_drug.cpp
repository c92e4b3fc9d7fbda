#include "modules/prescriptions/international/presc_drug.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/richtext/copiedtext.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/international/presc_period.h"

using namespace ui;

namespace {
constexpr int mostPackages = 10;

class AtcCodesValidator : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString &text, int &place) const override
    {
        place -= int(text.left(place).count(' '));
        text = text.toUpper().remove(' ');
        return Acceptable;
    }
};

QLineEdit *TextField(const char *name, int size, Wide width)
{
    auto *const edit = MakeField<QLineEdit>(name, {}, width);
    SetFieldSize(edit, size);
    return edit;
}

QComboBox *TypedChoice(const char *name, Wide width)
{
    auto *const box = MakeField<QComboBox>(name, {}, width);
    AllowTyping(box);
    return box;
}

bool SaysTheSame(const QString &a, const QString &b)
{
    return !a.simplified().compare(b.simplified(), Qt::CaseInsensitive);
}

bool BeginsWithSeveral(const QString &dosage)
{
    const QString word = dosage.section(' ', 0, 0, QString::SectionSkipEmpty).trimmed();
    return !word.isEmpty() && word[0].isDigit() && (word[0] > '1' || word.size() > 1);
}
}

TZVPrescDrug::TZVPrescDrug(const PrescLineContext &context)
    : DrugLine(loNew), context_(context), dosage_(new DosageFields(this)), period_(new TreatmentPeriod(this)),
      edtName(TextField("edtName", 50, Wide::Page)), edtStrength(TextField("edtStrength", 52, Wide::Choice)),
      edtATCcode(TextField("edtATCcode", 23, Wide::LongChoice)), edtPackage(TextField("edtPackage", 50, Wide::Choice)),
      EditDiagnosisCode(TextField("EditDiagnosisCode", 10, Wide::Code)), EditDiagnosisText(TextField("EditDiagnosisText", 500, Wide::Page)),
      cbForm(TypedChoice("cbForm", Wide::Choice)), ComboReimbursment(TypedChoice("ComboReimbursment", Wide::Number)),
      ComboDiagnosis(new DiagnosisCombo), SpinEditPackageNum(MakeField<QSpinBox>("SpinEditPackageNum")),
      SpinIterations(MakeField<QSpinBox>("SpinIterations")), CheckExternal(MakeField<QCheckBox>("CheckExternal", tr("External"))),
      btnDDDcalc(button("btnDDDcalc", tr("Calculate"))), memComment(ShortMemo("memComment")),
      ZVFrameManageTemplateInt1(new TZVFrameManageTemplateInt)
{
    using R = PrescInt;
    dosage_->removesEveryMention = true;
    edtATCcode->setValidator(new AtcCodesValidator(this));
    edtATCcode->setToolTip(tr("Max 3 ATC-codes. Separate with comma. No blanks."));
    edtStrength->setMinimumWidth(104);          // "100 000 IE/ml" is whole also on a narrow page
    SetFieldSize(cbForm, 80);
    cbForm->addItem({});
    for (const PreparationForm &form : context.forms)
        cbForm->addItem(form.singular);
    SpinEditPackageNum->setRange(0, mostPackages);
    SpinIterations->setRange(0, context.settings.maxIterations);
    ComboReimbursment->addItems({"0", "50", "75", "90", "100"});
    SetMask(ComboReimbursment->lineEdit(), "(\\d?)\\d|100");
    btnDDDcalc->setToolTip(tr("DDD, Defined Daily Dose - as defined by WHO Collaborating Centre for Drug Statistics Methodology"));
    ComboDiagnosis->setObjectName("ComboDiagnosis");
    ComboDiagnosis->setEditable(false);
    ComboDiagnosis->ShowCode = true;

    setLayout(areas(MakePage({
        MakeGroup(tr("Prescription"),
                  {bind(edtName, tr("Name:"), &R::name),
                   row(bind(edtStrength, tr("Strength:"), &R::strength), line(tr("Form:"), cbForm)),
                   row(bind(edtATCcode, tr("ATC Code:"), &R::atc), sbWarning, sbAttention),
                   line(tr("Dosage:"), dosage_->edtDosage, dosage_->cbNecessary),
                   line({}, dosage_->memDosage),
                   row(bind(CheckExternal, tr("External"), &R::external), bind("CheckSubstitute", tr("Not interchangeable"), &R::substitute)),
                   row(bind(edtPackage, tr("Package"), &R::package), bind(SpinEditPackageNum, tr("Number of packages"), &R::packageNum)),
                   line(tr("Treatment period"), period_->CalendarFrom, period_->SpinEditPeriod, period_->cmbPeriod),
                   btnDDDcalc,
                   row(bind(SpinIterations, tr("Iterations"), &R::iteration), new QLabel(tr("times")),
                       line(tr("Reimbursement"), ComboReimbursment, new QLabel(tr("percent"))))}),
        MakeGroup(tr("Diagnose"),
                  {row(bind(EditDiagnosisCode, tr("Code"), &R::diagnoseCode), bind(EditDiagnosisText, tr("Text"), &R::diagnose)),
                   line({}, ComboDiagnosis),
                   bind(memComment, tr("Comment:"), &R::comment),
                   ZVFrameManageTemplateInt1})})));
    for (QWidget *const mark : {sbAttention, sbWarning})        // they come while he types the ATC code: the dosage would be lost there
        setTabOrder(memComment, mark);
    Connect();
}

void TZVPrescDrug::Connect()
{
    bind.OnChanged(this, [this] {
        DoDataChanged();
        emit SummaryChanged();
    });
    on(dosage_, &DosageFields::Changed, this, &TZVPrescDrug::DoDataChanged);
    on(period_, &TreatmentPeriod::Changed, this, &TZVPrescDrug::DoDataChanged);
    for (const QComboBox *const box : {cbForm, ComboReimbursment})
        on(box, &QComboBox::editTextChanged, this, [this] { DoDataChanged(); });
    on(cbForm->lineEdit(), &QLineEdit::editingFinished, this, &TZVPrescDrug::cbFormChange);
    on(ChoiceBox::Of(cbForm), &ChoiceBox::Picked, this, [this] {
        cbFormChange();
        dosage_->edtDosage->setFocus(Qt::TabFocusReason);
    });
    on(edtName, &QLineEdit::textChanged, this, &TZVPrescDrug::NameChanged);
    on(edtATCcode, &QLineEdit::textEdited, this, [this] { edtATCcode->setModified(true); });        // what its validator has put there
    on(edtATCcode, &QLineEdit::textChanged, this, &TZVPrescDrug::SummaryChanged);
    for (const QLineEdit *const edit : {edtName, edtStrength, edtPackage})
        on(edit, &QLineEdit::textChanged, this, [this] { PackageChanged(); });
    on(SpinEditPackageNum, &QSpinBox::valueChanged, this, [this] { PackageChanged(); });
    on(btnDDDcalc, &QPushButton::clicked, this, &TZVPrescDrug::btnDDDcalcClick);
    on(EditDiagnosisCode, &QLineEdit::textEdited, this, [this](const QString &code) {
        ClearNameOfAnother(EditDiagnosisText, code, ComboDiagnosis->Items() + QList<TPatDiaRec>{{.code = drug_.diagnoseCode, .name = drug_.diagnose}});
    });
    on(EditDiagnosisText, &QLineEdit::textChanged, this, [this](const QString &text) {
        EditDiagnosisText->setToolTip(text.isEmpty() ? text : Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal));
    });
    for (const QLineEdit *const edit : {EditDiagnosisCode, EditDiagnosisText})
        on(edit, &QLineEdit::textEdited, this, [this] {
            takesTodaysDiagnosis_ = false;
            MarkProposed();
        });
    on(ComboDiagnosis, &ChoiceBox::Picked, this, &TZVPrescDrug::ChooseDiagnosis);
    on(ComboDiagnosis, &ChoiceBox::NotFound, this, [this] {
        if (takesTodaysDiagnosis_)                      // the drug is for another one
            ShowDiagnosis({});
    });
    on(ZVFrameManageTemplateInt1, &TZVFrameManageTemplate::StoreTemplate, this, [this](int itemID) { emit OnStoreTemplate(itemID); });
}

// Loading

void TZVPrescDrug::TakeArticle(const PrescArticle &article)
{
    isFree_ = false;
    drug_.name = article.name;
    drug_.strength = article.strength;
    if (!article.atc.isEmpty())         // the warnings go by it: what was typed for a drug without one holds for its renewal, too
        drug_.atc = article.atc;
    drug_.package = article.package;
    drug_.packageID = article.packageID;
    drug_.drugID = article.drugID;
    drug_.prescRegID = article.prescRegID;
    if (!article.formSingular.isEmpty()) {
        drug_.form = article.formSingular;
        drug_.shortForm = article.shortForm;
        form_.plural = article.formPlural;
    }
    ddd_ = article.ddd;
    cost_ = article.cost.value_or(Amount());
}

void TZVPrescDrug::LoadNew(const std::optional<PrescArticle> &article, const std::optional<TZVPrescTemplateInt> &from)
{
    drug_.iteration = context_.settings.defaultIterations;
    if ((template_ = from)) {
        static_cast<PrescDrugText &>(drug_) = *from;
        drug_.name = from->drugName;
        drug_.prescRegID = 0;
        ZVFrameManageTemplateInt1->SetTemplate(from->itemID, from->isCommon);
    }
    if (article)
        TakeArticle(*article);
    if (from && !from->atc.isEmpty())
        drug_.atc = from->atc;
    takesTodaysDiagnosis_ = true;
    period_->ShowDays(context_.party->GetDate().ToQDate(), from ? from->treatmentPeriod : 0);
    Show();
}

void TZVPrescDrug::LoadRenewal(const Recordset &former, const std::optional<PrescArticle> &article)
{
    Listed = KnownOfRow<PrescEntry>(former);
    Origin = Listed.IsStopped() ? loCopiedExpired : loCopiedCurrent;
    drug_ = FromRow<PrescInt>(former);
    drug_.comment.clear();
    drug_.external = false;             // it is prescribed here now, and has to leave
    drug_.addressID = {};               // the editor's: two renewals that read alike are one
    if (article)
        TakeArticle(*article);
    isFree_ = false;
    ZVFrameManageTemplateInt1->hide();
    period_->ShowDays(context_.party->GetDate().ToQDate(), 0);
    Show();
}

void TZVPrescDrug::GoOnWith(const Recordset &stored)
{
    Origin = loEntry;
    Listed = KnownOfRow<PrescEntry>(stored);
    drug_ = FromRow<PrescInt>(stored);
}

void TZVPrescDrug::LoadStored(const Recordset &stored)
{
    GoOnWith(stored);
    isFree_ = false;
    ZVFrameManageTemplateInt1->hide();
    period_->ShowStored(drug_.startDate, drug_.endDate);
    Show();
}

void TZVPrescDrug::Show()
{
    const auto known = std::ranges::find(context_.forms, drug_.form, &PreparationForm::singular);
    SetForm({drug_.shortForm, drug_.form, form_.plural.isEmpty() && known != context_.forms.end() ? known->plural : form_.plural});
    SetFieldValue(cbForm, drug_.form);
    if (!drug_.package.isEmpty())
        drug_.packageNum = std::max(drug_.packageNum, 1);
    bind.Show(drug_);
    dosage_->Show({drug_.dosage, drug_.shortDosage, drug_.whenNecessary});
    ComboReimbursment->setCurrentIndex(ComboReimbursment->findText(QString::number(drug_.reimbursment)));
    ComboReimbursment->setEditText(QString::number(drug_.reimbursment));
    PackageChanged();
    FillDiagnoses();
}

// The limit is for what is typed: a count that stands there stays.
void TZVPrescDrug::ApplySettings()
{
    SpinIterations->setMaximum(std::max(context_.settings.maxIterations, SpinIterations->value()));
}

// Form, package and period

void TZVPrescDrug::SetForm(const PreparationForm &form)
{
    form_ = form;
    dosage_->SetWords(form.singular, form.plural, context_.dosageCodes);
}

void TZVPrescDrug::cbFormChange()
{
    const QString typed = cbForm->currentText();
    if (typed == form_.singular)
        return;
    const PreparationForm old = form_;
    const auto known = std::ranges::find_if(context_.forms, [&](const PreparationForm &form) { return !form.singular.compare(typed, Qt::CaseInsensitive); });
    SetForm(known != context_.forms.end() ? *known : PreparationForm{{}, typed, typed});
    cbForm->setEditText(form_.singular);

    // "1 tablett morgon 2 tabletter kväll" has both words. Where one word serves for both, the number decides.
    const QString former = dosage_->Value().words;
    QString dosage = former;
    const auto replace = [&](const QString &word, const QString &by) {
        if (!word.isEmpty())
            dosage.replace(QRegularExpression("(?i)\\b" + QRegularExpression::escape(word) + "\\b", QRegularExpression::UseUnicodePropertiesOption), by);
    };
    const bool hasOneWord = old.singular == old.plural;
    if (!hasOneWord)
        replace(old.plural, form_.plural);
    replace(old.singular, hasOneWord && BeginsWithSeveral(former) ? form_.plural : form_.singular);
    if (dosage != former)
        dosage_->Adapt(dosage);
    PackageChanged();
    DoDataChanged();
    emit SummaryChanged();
}

bool TZVPrescDrug::IsSameDrug() const
{
    return SaysTheSame(edtName->text(), drug_.name) && SaysTheSame(edtStrength->text(), drug_.strength) && SaysTheSame(form_.singular, drug_.form);
}

bool TZVPrescDrug::IsSamePackage() const
{
    return IsSameDrug() && SaysTheSame(edtPackage->text(), drug_.package);
}

// The register's code leaves with its drug, or the patient's warnings would be looked up for another one. A longer name is no other drug.
void TZVPrescDrug::NameChanged()
{
    if (!drug_.prescRegID)
        return;
    const bool isOther = !TextsStartAlike(edtName->text(), drug_.name);
    if (edtATCcode->text() == (isOther ? drug_.atc : QString()))
        edtATCcode->setText(isOther ? QString() : drug_.atc);
}

void TZVPrescDrug::PackageChanged()
{
    if (!edtPackage->text().isEmpty() && !SpinEditPackageNum->value())
        SpinEditPackageNum->setValue(1);
    btnDDDcalc->setEnabled(ddd_ > 0 && IsSameDrug() && UnitsInPackage(edtPackage->text()));
}

// Of all dispensings: with the first alone the drug would leave the medication list while it is still taken.
void TZVPrescDrug::btnDDDcalcClick()
{
    constexpr double roundingError = 1e-9, longest = 36500;
    const double units = double(SpinEditPackageNum->value()) * UnitsInPackage(edtPackage->text()) * std::max(SpinIterations->value(), 1);
    const double days = units / ddd_ + roundingError;
    const QDate start = period_->Start();
    if (days >= 1)
        period_->ShowDays(start.isValid() ? start : context_.party->GetDate().ToQDate(), int(std::min(days, longest)));
}

// Diagnosis

void TZVPrescDrug::FillDiagnoses(bool proposes)
{
    ComboDiagnosis->Clear();
    ComboDiagnosis->Load(context_.diagnoses);
    ComboDiagnosis->setCurrentIndex(0);
    if (!proposes || !takesTodaysDiagnosis_ || !context_.settings.selTodayDiagnose || !EditDiagnosisCode->text().isEmpty()
        || !EditDiagnosisText->text().isEmpty())
        return;
    QList<TPatDiaRec> todays = ComboDiagnosis->Items();
    todays.removeIf([day = DateToDisplayString(false, context_.party->GetDate())](const TPatDiaRec &item) { return item.date != day; });
    if (todays.size() == 1)
        ShowDiagnosis(todays[0]);
}

void TZVPrescDrug::ChooseDiagnosis()
{
    const TPatDiaRec item = ComboDiagnosis->Items().value(std::max(0, ComboDiagnosis->currentIndex()));
    if (item.kind > TPatDiaRec::Diagnosis)
        return;
    ComboDiagnosis->setCurrentIndex(0);
    takesTodaysDiagnosis_ = false;
    ShowDiagnosis(item);
    memComment->setFocus();
}

void TZVPrescDrug::ShowDiagnosis(const TPatDiaRec &diagnosis)
{
    SetFieldValue(EditDiagnosisCode, diagnosis.code);
    SetFieldValue(EditDiagnosisText, diagnosis.name);
    MarkProposed();
}

// One that the user has not given himself stands out.
void TZVPrescDrug::MarkProposed()
{
    QPalette colors;
    if (takesTodaysDiagnosis_)
        colors.setColor(QPalette::Text, Look().warning);
    EditDiagnosisCode->setPalette(colors);
    EditDiagnosisText->setPalette(colors);
}

// For the editor

bool TZVPrescDrug::HasName() const
{
    return !edtName->text().trimmed().isEmpty() && edtName->text() != tr("[New]");
}

void TZVPrescDrug::DoDataChanged()
{
    if (HasName())
        emit Modified();
}

Amount TZVPrescDrug::GetLineCost() const
{
    return IsSamePackage() ? cost_ * std::max(SpinEditPackageNum->value(), 1) : Amount();
}

void TZVPrescDrug::FocusFirstField()
{
    (isFree_ ? edtName : dosage_->edtDosage)->setFocus(Qt::TabFocusReason);
}

bool TZVPrescDrug::Commit()
{
    if (!DrugLine::Commit())
        return false;
    cbFormChange();
    return dosage_->Commit();
}

bool TZVPrescDrug::Validate(TMsgDlgType kind)
{
    if (!HasName())
        return Refuse(edtName, tr("Required field \"Name\" not specified"), kind);
    constexpr TMsgDlgButtons buttons = mbYes | mbNo | mbCancel;         // without the last one Esc would be "No", and save
    if (!context_.settings.remindNoDiagnosis || !EditDiagnosisCode->text().isEmpty()
        || MessageDlgDefault(tr("Diagnosis code not specified. Abort saving data?"), mtConfirmation, buttons) == mrNo)
        return true;
    EditDiagnosisCode->setFocus();
    return false;
}

PrescInt TZVPrescDrug::Drug() const
{
    PrescInt drug = drug_;
    bind.Read(drug);
    drug.form = form_.singular;
    drug.shortForm = form_.shortForm;
    drug.dosage = dosage_->Value().words;
    drug.shortDosage = dosage_->Value().code;
    drug.whenNecessary = dosage_->Value().asNeeded;
    drug.startDate = period_->Start();
    drug.endDate = period_->End();
    drug.reimbursment = ComboReimbursment->currentText().toInt();
    // The pharmacy's program picks by the numbers: they must not name something else than the words do.
    if (!IsSamePackage())
        drug.packageID.clear();
    if (!IsSameDrug()) {
        drug.drugID.clear();
        drug.prescRegID = 0;
    }
    return drug;
}

void TZVPrescDrug::WriteMedicationEntry(Recordset &entry) const
{
    const PrescInt drug = Drug();
    ToRow(drug, entry);
    for (const char *const text : {"Strength", "ATC", "ShortForm", "Form", "Dosage", "ShortDosage", "Package", "Comment", "DiagnoseCode", "Diagnose"})
        if (entry.Text(text).isEmpty())
            entry.Clear(text);
    for (const char *const number : {"PackageNum", "Reimbursment", "AddressID"})
        if (!entry.Int(number))
            entry.Clear(number);
    // In a new one all is said: where it takes the place of a former one, the server keeps what is not written.
    const auto names = std::apply([](const auto &...field) { return QStringList{QString::fromLatin1(field.name)...}; }, PrescInt::Fields());
    if (Origin != loEntry)
        CopyFieldValues(entry, entry, names);
    if (Origin != loEntry && drug.isPrivate && drug.unitID == FrameData()->unitID)      // the renewal would tell other units of it
        entry.Set("Private", true);
    entry.Post();
}

QString TZVPrescDrug::AmountTreatment() const
{
    return period_->Text();
}

TZVPrescTemplateInt TZVPrescDrug::FillTemplate() const
{
    const PrescInt drug = Drug();
    TZVPrescTemplateInt made = template_.value_or(TZVPrescTemplateInt{.name = QStringList{drug.name, drug.strength, drug.form}.join(' ').trimmed()});
    static_cast<PrescDrugText &>(made) = drug;
    made.drugName = drug.name;
    made.packageID = drug.packageID;
    made.iteration = std::max(1, drug.iteration);
    made.treatmentPeriod = period_->Days();
    return made;
}

#include "moc_presc_drug.cpp"
