#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/searchfield.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/timepicker.h"
#include "controls/lists/datecells.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"
#include "core/facade/document.h"
#include "core/session/ask.h"
#include "modules/lab/radiology/radiologyorder_edit.h"
#include "modules/lab/radiology/structured_views.h"
#include "modules/record/radiologynews.h"

using namespace ui;

namespace {
enum { colMedicine, colDosage, colStart, colEnd };
constexpr int daysOfLatestValue = 30;           // or as old as the catalogue lets a creatinine be
const QString ourCreatinineUnit = "µMol";

DateTime TypedDate(const QString &text)
{
    DateTime date;
    return TryParseDate(text, date) ? date : EmptyDate;
}

// "5.1 mg/dl" has its unit, and a mere number that of the clinic.
std::pair<QString, QString> ValueAndUnit(const QString &typed)
{
    static const QRegularExpression letter("\\p{L}"), withUnit("^([^\\p{L}]*\\d[^\\p{L}]*?)\\s*(\\p{L}.*)$");
    const QString text = typed.trimmed();
    if (const QRegularExpressionMatch match = withUnit.match(text); match.hasMatch())
        return {match.captured(1), match.captured(2)};
    return {text, text.contains(letter) ? QString() : ourCreatinineUnit};
}

// 5 mg/dl, which is kidney failure, would read as a harmless 5 µmol. The unit stands in the field, so that it goes when another value is typed over it.
QString CreatinineText(const QString &value, const QString &unit)
{
    static const QRegularExpression ours("^([µμu]mol.*)?$", QRegularExpression::CaseInsensitiveOption);
    return ours.match(unit.trimmed()).hasMatch() ? value : value + ' ' + unit.trimmed();
}

// To the gram, for the newborn; but 84.6 kg does not read 84.600.
class MeasureBox : public NumberBox<QDoubleSpinBox> {
public:
    explicit MeasureBox(const char *name)
    {
        setObjectName(name);
        setFixedWidth(int(Wide::Code));
        setDecimals(3);
        setMaximum(999);
    }
    QString textFromValue(double value) const override { return locale().toString(value, 'f', QLocale::FloatingPointShortest); }
};
}

QWidget *TZVRadiologyOrder1::MakeInfoPage()
{
    MemoReferral = MakeField<QPlainTextEdit>("MemoReferral");
    ShareHeight({MemoReferral}, 2);
    DatePicker = MakeField<TZVDropDownMonthCalendar>("DatePicker");
    TimePicker = new TZVTimePicker;
    TimePicker->setObjectName("TimePicker");
    TimePicker->SetAllowBlank(true);
    TimePicker->SetTime({});

    medication_ = new TypedRows("cxTLMedi", "ButtonAddMedi", "ButtonRemoveMedi");
    TZVTreeList *const list = medication_->List;
    list->AddColumn(tr("Medicine"), 90).SetAutoWidth(true).SetInput(CellInput::Text);
    list->AddColumn(tr("Dosage"), 64).SetInput(CellInput::Text);
    list->AddColumn(tr("Start date"), 84).SetInput(CellInput::Date);
    list->AddColumn(tr("End date"), 84).SetInput(CellInput::Date);
    on(list, &TZVTreeList::CellEdited, this, [](TZVTreeListRow *row, int column) {
        if (const DateTime date = TypedDate(row->GetText(column)); column >= colStart && !date.IsEmpty())
            row->GetCell(column)->SetText(DateToDisplayString(false, date));
    });
    diagnoses_ = MakeDiagnosisRows(Party());
    for (TypedRows *const rows : {medication_, diagnoses_})
        on(rows, &TypedRows::Changed, this, [this] { SetModified(); });

    cxSpinLength = new MeasureBox("cxSpinLength");
    cxSpinWeight = new MeasureBox("cxSpinWeight");
    CheckPregnant = MakeField<QCheckBox>("CheckPregnant", tr("Pregnant"));
    DateLastMenstruation = MakeField<TZVDropDownMonthCalendar>("DateLastMenstruation");
    CheckPregnant->setChecked(!AskOfPatient(Party(), &IDocument::GetLatestPatientValue, EmptyDate, IDocument::pvPregnancy).IsEmpty());
    for (QWidget *const field : std::initializer_list<QWidget *>{CheckPregnant, DateLastMenstruation})
        field->setEnabled(Party().GetPatient().sex != "M");
    EditKreaValue = MakeField<QLineEdit>("EditKreaValue", {}, Wide::Choice);
    auto *const ourUnit = new QLabel(ourCreatinineUnit);
    on(EditKreaValue, &QLineEdit::textChanged, ourUnit, [ourUnit](const QString &text) { ourUnit->setVisible(ValueAndUnit(text).second == ourCreatinineUnit); });
    DateKreatinin = MakeField<TZVDropDownMonthCalendar>("DateKreatinin");
    ButtonGetValues = button("ButtonGetValues", tr("Update"));
    on(ButtonGetValues, &QPushButton::clicked, this, [this] { FetchPatientValues(pvAll); });
    Watch({MemoReferral, DatePicker, TimePicker, cxSpinLength, cxSpinWeight, CheckPregnant, DateLastMenstruation, EditKreaValue, DateKreatinin});

    const auto unit = [](const QString &text) { return new QLabel(text); };
    return page(line(tr("Referral comment"), MemoReferral), line(tr("Wanted examination date:"), DatePicker, TimePicker),
                line(tr("Medication:"), medication_), line(tr("Diagnosis:"), diagnoses_),
                group(tr("Patient info"), row(line(tr("Length:"), cxSpinLength, unit(tr("cm"))), line(tr("Weight:"), cxSpinWeight, unit(tr("kg")))),
                      line(tr("Latest menstruation:"), DateLastMenstruation, CheckPregnant)),
                group(tr("Latest Creatinin"), line(tr("&Value:"), EditKreaValue, ourUnit),
                      line(tr("Date:"), DateKreatinin, ButtonGetValues)));
}

void TZVRadiologyOrder1::FetchPatientValues(int kinds)
{
    int creatinineDays = daysOfLatestValue;
    for (const RadiologyItem &item : items_)
        creatinineDays = std::max(creatinineDays, item.maxCreatininAge);
    const auto latest = [&](int wanted, IDocument::PatientValue kind) {
        const int days = kind == IDocument::pvCreatinine ? creatinineDays : daysOfLatestValue;
        const Recordset rows = kinds & wanted ? AskOfPatient(Party(), &IDocument::GetLatestPatientValue, Now().AddDays(-days), kind) : Recordset();
        return rows.IsOpen() && rows.RecordCount() == 1 ? std::optional(rows) : std::nullopt;
    };
    const auto length = latest(pvLengthWeight, IDocument::pvLength), weight = latest(pvLengthWeight, IDocument::pvWeight),
               creatinine = latest(pvCreatinin, IDocument::pvCreatinine);
    // What stands in the field can be the very value that the laboratory has taken back.
    const bool isInDoubt = creatinine && creatinine->Text("Value").isEmpty();
    const QString told = tr("The laboratory's answers leave open what the latest creatinine is. See its results.");
    const QString value = EditKreaValue->text(), question = tr("Clear the value %1 and its date?").arg(value);
    if (isInDoubt && value.isEmpty()) {
        MessageDlgDefault(told, mtInformation, mbOK);
    } else if (isInDoubt
               && MessageDlgCaption(tr("Patient info"), told + "\r\n\r\n" + question, mtWarning, mbYes | mbNo, {}, mbNo) == mrYes) {
        EditKreaValue->clear();
        DateKreatinin->Clear();
    }
    if (isInDoubt)
        kinds &= ~pvCreatinin;              // what stands there then is the doctor's own, and only replaced when he agrees
    // Also after the first time: "Update" stands beside the field in which he has just typed today's value.
    const auto replaces = [](const std::optional<Recordset> &row, const QDoubleSpinBox *field) {
        return row && row->Double("Value") > 0 && field->value() > 0 && field->textFromValue(row->Double("Value")) != field->text();
    };
    const QString newest = creatinine && !isInDoubt ? CreatinineText(creatinine->Text("Value"), creatinine->Text("Unit")) : QString();
    if ((replaces(length, cxSpinLength) || replaces(weight, cxSpinWeight) || (!newest.isEmpty() && !value.isEmpty() && newest != value))
        && MessageDlgCaption(tr("Patient info"), tr("Update registered values with latest values?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    for (const auto &[rows, field] : {std::pair(length, cxSpinLength), {weight, cxSpinWeight}})
        if (rows && rows->Double("Value") > 0)
            field->setValue(rows->Double("Value"));
    if (!newest.isEmpty()) {
        SetFieldValue(EditKreaValue, newest);
        DateKreatinin->SetDate(creatinine->Date("ItemDate").Day());
    }
    fetched_ |= kinds;
}

// A date that cannot be read would be missing in the order, and on paper.
bool TZVRadiologyOrder1::CheckDates()
{
    TZVTreeList &list = *medication_->List;
    list.CommitCell();
    for (TZVTreeListRow *row = list.GetRow(0); row; row = row->GetNext())
        for (const int column : {colStart, colEnd})
            if (!CheckDateCell(list, row, column))
                return false;
    return true;
}

bool TZVRadiologyOrder1::CanSave(QString &message, bool &show)
{
    show = false;
    if (!CheckDates() || !CheckDiagnosisNames(*diagnoses_))
        return false;
    if (cxTLExam->GetRowCount())
        return SearchField::MayBeLeft(this) && CheckMandatoryFields();
    MessageDlgDefault(message = tr("Examination required"), mtError, mbOK);
    return false;
}

bool TZVRadiologyOrder1::CheckMandatoryFields()
{
    const QString location = tr("Location required"), name = tr("Examination name required");
    const DateTime measured = DateOrEmpty(DateKreatinin);
    QStringList missing;
    const auto note = [&](bool isMissing, const QString &text) {
        if (isMissing && !missing.contains(text))
            missing << text;
    };
    for (const RadiologyItem &item : Examinations()) {
        note(item.requiredLocation && !LocationCodeToIndex(item.location), location);
        note(item.name.isEmpty(), name);
        note(item.requiredCreatinin && EditKreaValue->text().isEmpty(), tr("Creatinin required"));
        note(item.requiredCreatinin && measured.IsEmpty(), tr("Creatinin date missing"));
        if (item.requiredCreatinin && !measured.IsEmpty() && measured < Now().AddDays(-item.maxCreatininAge))
            missing << tr("Examination %1. Creatinin date older than %2 days").arg(item.name, QString::number(item.maxCreatininAge));
        note(item.requiredLengthWeight && !(cxSpinLength->value() > 0 && cxSpinWeight->value() > 0), tr("Length and Weight required"));
    }
    missing << KnownSince(Written(false), Party().GetPatient().patientID, Party().GetCaseBookID());
    if (missing.isEmpty()
        || MessageDlgCaption(tr("Mandatory fields missing"), missing.join("\r\n") + "\r\n\r\n" + tr("Continue anyway?"), mtInformation,
                             mbYes | mbNo, {}, mbNo) == mrYes)
        return true;
    const bool isExamination = missing.first() == location || missing.first() == name;
    PageControl->setCurrentIndex(!isExamination);
    // The editor shows this attachment after the refusal, and it may be hidden until then.
    QWidget *const field = isExamination ? static_cast<QWidget *>(cxTLExam) : ButtonGetValues;
    QTimer::singleShot(0, field, [field] { field->setFocus(); });
    return false;
}

std::array<std::pair<const char *, QPlainTextEdit *>, 4> TZVRadiologyOrder1::Memos() const
{
    return {{{"Anamnesis", MemoAnamnesis}, {"PreviousExamination", MemoPreviousExam}, {"QuestionAtIssue", MemoQuestion}, {"ReferralComment", MemoReferral}}};
}

void TZVRadiologyOrder1::Load(const QByteArray &content)
{
    const auto order = GetZRKRadiologyOrder(LoadXMLBytes(content));
    if (order.HasChild("CatID")) {
        ComboLists->setCurrentIndex(ComboLists->findData(order.CatID()));
        CatalogueChanged();
    }
    for (const auto &[name, memo] : Memos())
        if (!IsAnew() || memo != MemoReferral)          // of a copy it would leave again, from a page that is not in front
            memo->setPlainText(OptionalText(order, name));
    for (const auto each : order.RequestedExamination()) {
        RadiologyItem item{.name = each.Name(), .code = each.Code(), .location = each.Location()};
        // An order that came as a message has nothing of the sender's catalogue.
        item.requiredLocation = each.HasChild("RequestedLocation") && each.RequestedLocation();
        item.requiredCreatinin = each.HasChild("RequestedCreatinin") && each.RequestedCreatinin();
        item.requiredLengthWeight = each.HasChild("RequestedMeasure") && each.RequestedMeasure();
        if (each.HasChild("MaxCreatininAge"))
            item.maxCreatininAge = each.MaxCreatininAge();
        AppendExamination(item);
    }
    cxTLExam->SetSelectedRow(0);
    UpdateTotalCost();
    for (const auto each : order.Diagnosis())
        diagnoses_->Append({each.Name(), each.Code()});
    if (IsAnew())
        return FetchPatientValues(pvAll);
    CheckUrgent->setChecked(order.Urgent());
    CheckImagesWanted->setChecked(order.Images());
    CheckPreliminaryWanted->setChecked(order.PreliminaryAnswer());
    const auto shown = [](const QString &date) { return DateToDisplayString(false, ReadAttachmentDate(date)); };
    for (const auto each : order.Medication())
        medication_->Append({each.Medication(), each.Doasage(), shown(each.StartDate()), shown(each.EndDate())});

    const auto patient = order.PatientInfo();
    CheckPregnant->setChecked(patient.HasChild("Pregnant") && patient.Pregnant());
    DateLastMenstruation->SetDate(ReadAttachmentDate(patient.LastMenstruation()));
    cxSpinLength->setValue(patient.HasChild("Length") ? patient.Length() : 0);
    cxSpinWeight->setValue(patient.HasChild("Weight") ? patient.Weight() : 0);
    SetFieldValue(EditKreaValue, CreatinineText(patient.Creatinin().Value(), patient.Creatinin().Unit()));
    DateKreatinin->SetDate(ReadAttachmentDate(patient.Creatinin().Date()));
    if (const QString text = order.RequestedExaminationDate(); !text.isEmpty()) {
        const DateTime wanted = XMLToDateTime(text);
        DatePicker->SetDate(wanted.Value() < 1 ? EmptyDate : wanted.Day());
        TimePicker->SetTime(wanted == wanted.Day() ? QTime() : wanted.ToQTime());
    }
}

// Paper has every row as it stands.
RadiologyOrder::TXMLRadiologyOrder TZVRadiologyOrder1::Written(bool forPaper) const
{
    const auto order = NewZRKRadiologyOrder();
    order.OwnerDocument().SetEncoding("UTF-8");
    if (ComboLists->currentData().isValid())
        order.SetCatID(ComboLists->currentData().toInt());
    for (const auto &[name, memo] : Memos())
        if (const QString text = FieldText(memo); !text.isEmpty())
            order.Child(name).SetNodeText(text);
    order.SetUrgent(CheckUrgent->isChecked());
    order.SetImages(CheckImagesWanted->isChecked());
    order.SetPreliminaryAnswer(CheckPreliminaryWanted->isChecked());

    const auto patient = order.PatientInfo();
    if (CheckPregnant->isChecked())             // nobody has been asked for a "no"
        patient.SetPregnant(true);
    if (!DateLastMenstruation->IsDateEmpty())
        patient.SetLastMenstruation(AttachmentDateText(DateOrEmpty(DateLastMenstruation)));
    if (cxSpinLength->value() > 0)
        patient.SetLength(float(cxSpinLength->value()));
    if (cxSpinWeight->value() > 0)
        patient.SetWeight(float(cxSpinWeight->value()));
    if (const auto [value, unit] = ValueAndUnit(EditKreaValue->text()); !value.isEmpty()) {
        patient.Creatinin().SetValue(value);
        patient.Creatinin().SetUnit(unit);
    }
    if (!DateKreatinin->IsDateEmpty())
        patient.Creatinin().SetDate(AttachmentDateText(DateOrEmpty(DateKreatinin)));

    for (const RadiologyItem &item : Examinations())
        if (forPaper || !item.name.isEmpty()) {
            const auto examination = order.RequestedExamination().Add();
            examination.SetName(item.name);
            examination.SetCode(item.code);
            examination.SetLocation(item.location);
            examination.SetRequestedLocation(item.requiredLocation);
            examination.SetRequestedCreatinin(item.requiredCreatinin);
            examination.SetMaxCreatininAge(item.maxCreatininAge);
            examination.SetRequestedMeasure(item.requiredLengthWeight);
        }
    for (const QStringList &row : diagnoses_->Rows())
        if (forPaper || !row.join("").isEmpty()) {
            const auto diagnosis = order.Diagnosis().Add();
            diagnosis.SetName(row[0]);
            diagnosis.SetCode(row[1]);
        }
    for (const QStringList &row : medication_->Rows())
        if (forPaper || !row.join("").isEmpty()) {
            const auto medication = order.Medication().Add();
            medication.SetMedication(row[colMedicine]);
            medication.SetDoasage(row[colDosage]);
            medication.SetStartDate(AttachmentDateText(TypedDate(row[colStart])));
            medication.SetEndDate(AttachmentDateText(TypedDate(row[colEnd])));
        }
    const DateTime wanted(DatePicker->IsDateEmpty() ? DateTime(0.0).ToQDate() : DatePicker->GetDate().ToQDate(), TimePicker->GetTime());
    if (wanted.Value() > 0)
        order.SetRequestedExaminationDate(DateTimeToXML(wanted));
    return order;
}

void TZVRadiologyOrder1::Print()
{
    if (!CheckDates())
        return;
    QStringList costs;
    for (const RadiologyItem &item : Examinations())
        costs << (item.price ? MoneyText(*item.price) : QString());
    PrintRadiologyOrder(*this, Written(true), costs);
}
