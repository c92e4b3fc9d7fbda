#include "modules/lab/radiology/structured_views.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/text.h"
#include "modules/lab/lab_codes.h"

namespace {
constexpr FieldType String = FieldType::String, Memo = FieldType::Memo, Double = FieldType::Double, Boolean = FieldType::Boolean;

Recordset Table(const QList<FieldDef> &fields, const QList<QVariantList> &rows)
{
    Recordset table(fields);
    for (const QVariantList &row : rows)
        table.AddRow(row);
    table.First();
    return table;
}

QVariant DateValue(DateTime date) { return date.IsEmpty() ? QVariant() : QVariant::fromValue(date); }
QVariant DateOf(const TXMLNode &node, const char *name) { return DateValue(ReadAttachmentDate(OptionalText(node, name))); }
QString MemoOf(const TXMLNode &node, const char *name) { return NormalizeLineBreaks(OptionalText(node, name)); }
QString StatusText(const TXMLNode &node) { return CoEdifactCodes::TextOf(OptionalText(node, "Status")); }

DateTime WantedDate(const TXMLNode &order)
{
    const QString text = OptionalText(order, "RequestedExaminationDate");
    return text.isEmpty() ? EmptyDate : XMLToDateTime(text);
}

// A side that is not known is not "None": the examination may well have had one.
QString LocationText(const QString &code)
{
    return StructuredFrame::LocationIndexToCode(StructuredFrame::LocationCodeToIndex(code)) == code ? StructuredFrame::LocationCodeToText(code) : QString();
}

QString NameAndCode(const TXMLNode &node)
{
    return OptionalText(node, "Name") + (node.HasChild("Code") ? ", " + OptionalText(node, "Code") : QString());
}
}

QString OptionalText(const TXMLNode &node, const char *name)
{
    return node.HasChild(name) ? node.Child(name).NodeText() : QString();
}

bool IsUrgentReferral(const GeneralReferral::TXMLZRKGeneralReferral &referral)
{
    return !OptionalText(referral, "Urgent").trimmed().isEmpty() && referral.Urgent();
}

void PrintRadiologyOrder(const StructuredFrame &frame, const RadiologyOrder::TXMLRadiologyOrder &order, const QStringList &costs)
{
    const auto patient = order.PatientInfo();
    const auto measure = [&](const char *name) {        // a float has further digits that nobody measured
        return patient.HasChild(name) ? QVariant(std::round(XMLValue<float>(OptionalText(patient, name)) * 1000.0) / 1000) : QVariant();
    };
    const QString wantedText = [wanted = WantedDate(order)] {
        const ClinicForms forms;
        return wanted.Value() < 1 ? TimeToShortString(wanted) : DateToDisplayString(wanted != wanted.Day(), wanted);
    }();
    const Recordset info = Table(
        {{"Anamnesis", Memo}, {"PrevExam", Memo}, {"Question", Memo}, {"PrelResult", Boolean}, {"Urgent", Boolean}, {"ImgWanted", Boolean},
         {"WantedDate", FieldType::DateTime}, {"ReferralComm", Memo}, {"PatLength", Double}, {"PatWeight", Double}, {"PatLastMenstr", FieldType::DateTime},
         {"PatPregnant", Boolean}, {"CreatValue", String, 30}, {"CreatUnit", String, 30}, {"CreatDate", FieldType::DateTime}, {"WantedText", String, 30}},
        {{MemoOf(order, "Anamnesis"), MemoOf(order, "PreviousExamination"), MemoOf(order, "QuestionAtIssue"), order.PreliminaryAnswer(), order.Urgent(),
          order.Images(), DateValue(WantedDate(order).Value() < 1 ? EmptyDate : WantedDate(order)), MemoOf(order, "ReferralComment"), measure("Length"),
          measure("Weight"), DateOf(patient, "LastMenstruation"), patient.HasChild("Pregnant") ? patient.Pregnant() : QVariant(),
          OptionalText(patient.Creatinin(), "Value"), OptionalText(patient.Creatinin(), "Unit"), DateOf(patient.Creatinin(), "Date"),
          wantedText}});
    QList<QVariantList> examinations, medication, diagnoses;
    for (const auto each : order.RequestedExamination())
        examinations << QVariantList{each.Name(), each.Code(), StructuredFrame::LocationCodeToText(each.Location()), costs.value(examinations.size())};
    for (const auto each : order.Medication())
        medication << QVariantList{each.Medication(), each.Doasage(), DateOf(each, "StartDate"), DateOf(each, "EndDate")};
    for (const auto each : order.Diagnosis())
        diagnoses << QVariantList{each.Name(), each.Code()};
    frame.PrintRows("RadiologyOrder_Card1", {
        {"OrderInfo", info},
        {"Examinations", Table({{"ExamName", String, 100}, {"ExamCode", String, 20}, {"ExamLoc", String, 10}, {"ExamCost", String, 15}}, examinations)},
        {"Medication",
         Table({{"MediName", String, 100}, {"MediDosage", String, 20}, {"MediStartDate", FieldType::DateTime},
                {"MediEndDate", FieldType::DateTime}},
                             medication)},
        {"Diagnoses", Table({{"DiaName", String, 100}, {"DiaCode", String, 10}}, diagnoses)}});
}

void PrintRadiologyResult(const StructuredFrame &frame, const RadiologyResult::TXMLZRKRadiologyResultType &result)
{
    QList<QVariantList> findings;
    for (const auto examination : result.PerformedExamination()) {
        const auto add = [&](const TXMLNode &method, const TXMLNode &finding) {
            const auto text = [](const TXMLNode &node, const char *name) { return node ? OptionalText(node, name) : QString(); };
            findings << QVariantList{text(examination, "Name"), text(examination, "Code"), text(method, "Name"), text(method, "Code"), text(finding, "Name"),
                                     text(finding, "Code"), LocationText(text(examination, "Location")), DateOf(examination, "Date"),
                                     MemoOf(examination, "Comment"), text(examination, "ExamninationReference")};
        };
        if (!examination.Method().Count())
            add({}, {});
        for (const auto method : examination.Method()) {
            if (!method.Findings().Count())
                add(method, {});
            for (const TXMLNode finding : method.Findings())
                add(method, finding);
        }
    }
    frame.PrintRows("RadiologyResult_Card1", {
        {"Findings", Table({{"Examination", String, 50}, {"ExaminationCode", String, 25}, {"Method", String, 50}, {"MethodCode", String, 25},
                            {"Finding", String, 50}, {"FindingCOde", String, 25}, {"Location", String, 50}, {"Date", FieldType::DateTime}, {"Comment", Memo},
                            {"ExamRef", String, 100}}, findings)},
        {"Result", Table({{"Status", String, 50}, {"MedicalOpinion", Memo}}, {{StatusText(result), MemoOf(result, "MedicalOpinion")}})}});
}

void PrintGeneralReferral(const StructuredFrame &frame, const GeneralReferral::TXMLZRKGeneralReferral &referral)
{
    QList<QVariantList> diagnoses;
    for (const auto each : referral.Diagnosis())
        diagnoses << QVariantList{each.Name(), each.Code()};
    frame.PrintRows("GeneralReferral_Card1", {
        {"GeneralReferral",
         Table({{"QuestionAtIssue", Memo}, {"PreviousExamination", Memo}, {"Anamnesis", Memo}, {"ReferralComment", Memo}, {"Urgent", String, 30}},
               {{MemoOf(referral, "QuestionAtIssue"), MemoOf(referral, "PreviousExamination"), MemoOf(referral, "Anamnesis"),
                 MemoOf(referral, "ReferralComment"), IsUrgentReferral(referral) ? TFrameGenRefView::tr("Urgent") : QVariant()}})},
        {"Diagnosis", Table({{"Name", String, 500}, {"Code", String, 50}}, diagnoses)}});
}

void PrintGeneralReferralAnswer(const StructuredFrame &frame, const GeneralReferral::TXMLZRKGeneralReferralAnswer &answer)
{
    frame.PrintRows("GeneralReferralAnswer_Card1", {
        {"GeneralReferralAnswer", Table({{"QuestionAtIssue", Memo}, {"Answer", Memo}, {"Status", String, 50}},
                                        {{MemoOf(answer, "QuestionAtIssue"), MemoOf(answer, "Answer"), StatusText(answer)}})}});
}

void TFrameRadOrderView::AddTable(const QString &label, const QList<QStringList> &rows, const QList<int> &percents)
{
    const RichTable table = PreView->AddTableRow(label).AddTable(int(rows.size()), int(percents.size()));
    table.SetWidths(QTextLength::PercentageLength, percents);
    table.SetBorder(1, Look().grid);
    table.SetSpacing(2, 0);
    for (int row = 0; row < rows.size(); ++row)
        for (int column = 0; column < percents.size(); ++column)
            table.Cell(row, column).AddText(rows[row][column], row ? rtText : rtTitle10Bold);
}

void TFrameRadOrderView::Show(const QByteArray &content)
{
    order_ = GetZRKRadiologyOrder(LoadXMLBytes(content));
    const auto addText = [this](const QString &label, const char *name) {
        if (const QString text = OptionalText(order_, name); !text.isEmpty())
            PreView->AddTextRow(label, text);
    };
    QList<QStringList> rows{{tr("Name"), tr("Code"), tr("Location")}};
    for (const auto each : order_.RequestedExamination())
        rows << QStringList{each.Name(), each.Code(), LocationCodeToText(each.Location())};
    AddTable(tr("Examinations:"), rows, {60, 20, 20});

    const auto box = [](const char *name, const QString &caption, bool isSet) {
        QCheckBox *const box = ui::MakeField<QCheckBox>(name, caption);
        box->setChecked(isSet);
        box->setAttribute(Qt::WA_TransparentForMouseEvents);
        box->setFocusPolicy(Qt::NoFocus);
        return box;
    };
    const bool isPreliminary = order_.PreliminaryAnswer(), withImages = order_.Images(), isUrgent = order_.Urgent();
    auto *const flags = new QWidget;
    flags->setLayout(ui::row(box("CheckPreliminaryWanted", tr("Preliminary"), isPreliminary), box("CheckImagesWanted", tr("Images"), withImages),
                             box("CheckUrgent", tr("Urgent"), isUrgent)));
    flags->layout()->setContentsMargins({});
    PreView->AddControlRow(tr("Check"), flags);

    addText(tr("Anamnesis:"), "Anamnesis");
    addText(tr("Previous examination:"), "PreviousExamination");
    addText(tr("Question at issue:"), "QuestionAtIssue");
    rows = {{tr("Name"), tr("Dosage"), tr("StartDate"), tr("EndDate")}};
    for (const auto each : order_.Medication())
        rows << QStringList{each.Medication(), each.Doasage(), each.StartDate(), each.EndDate()};
    if (rows.size() > 1)
        AddTable(tr("Medication:"), rows, {38, 18, 22, 22});
    rows = {{tr("Name"), tr("Code")}};
    for (const auto each : order_.Diagnosis())
        rows << QStringList{each.Name(), each.Code()};
    if (rows.size() > 1)
        AddTable(tr("Diagnosis:"), rows, {80, 20});
    addText(tr("Referral comment"), "ReferralComment");
    AddPatientInfo();
    if (const DateTime wanted = WantedDate(order_); !wanted.IsEmpty())
        PreView->AddTextRow(tr("Requested examinationdate:"), wanted.Value() < 1 ? TimeToShortString(wanted) : DateToDisplayString(true, wanted));
}

void TFrameRadOrderView::AddPatientInfo()
{
    const auto patient = order_.PatientInfo();
    int children = 0;
    for (const TXMLNode child : patient.ChildNodes())
        children += child.IsElement();
    const bool isPregnant = patient.HasChild("Pregnant") && patient.Pregnant();
    if (!isPregnant && children <= int(patient.HasChild("Pregnant")))
        return;
    const auto number = [](float value) { return QLocale().toString(value, 'g', 6); };
    QStringList measure, pregnancy, creatinine;
    if (patient.HasChild("Length"))
        measure << tr("Length: ") + number(patient.Length()) + tr(" cm");
    if (patient.HasChild("Weight"))
        measure << tr("Weight: ") + number(patient.Weight()) + tr(" kg");
    if (patient.HasChild("Pregnant"))
        pregnancy << tr("Pregnant: ") + (isPregnant ? tr("True") : tr("False"));
    if (patient.HasChild("LastMenstruation"))
        pregnancy << tr("Last menstruation: ") + patient.LastMenstruation();
    for (const auto &[name, caption] : {std::pair("Value", tr("Value: ")), {"Unit", tr("Unit: ")}, {"Date", tr("Date: ")}})
        if (patient.HasChild("Creatinin") && patient.Creatinin().HasChild(name))
            creatinine << caption + OptionalText(patient.Creatinin(), name);
    AddTable(tr("Patient info:"), {{tr("Measure"), tr("Pregnancy"), tr("Last Creatinin")}, {measure.join('\n'), pregnancy.join('\n'), creatinine.join('\n')}},
             {29, 42, 29});
}

void TFrameRadOrderView::Print()
{
    if (order_)
        PrintRadiologyOrder(*this, order_);
}

void TFrameRadResultView::Show(const QByteArray &content)
{
    result_ = GetZRKRadiologyResult(LoadXMLBytes(content));
    for (const auto examination : result_.PerformedExamination()) {
        QString text = NameAndCode(examination);
        if (examination.HasChild("Location"))
            text += ", " + LocationText(examination.Location());
        if (examination.HasChild("Date"))
            text += "\r\n" + DateToDisplayString(false, ReadAttachmentDate(examination.Date()));
        if (examination.HasChild("Comment"))
            text += "\r\n" + examination.Comment();
        PreView->AddTextRow(tr("Examination:"), text);
        for (const auto method : examination.Method()) {
            PreView->AddTextRow(' ' + tr("Method:"), NameAndCode(method));
            QStringList findings;
            for (const TXMLNode finding : method.Findings())
                findings << NameAndCode(finding);
            if (const QString all = findings.join("\r\n"); !all.isEmpty())
                PreView->AddTextRow("  " + tr("Findings:"), all);
        }
    }
    if (result_.HasChild("Status"))
        PreView->AddTextRow(tr("Status:"), StatusText(result_));
    if (result_.HasChild("MedicalOpinion"))
        PreView->AddTextRow(tr("Medical opinion:"), result_.MedicalOpinion());
}

void TFrameRadResultView::Print()
{
    if (result_)
        PrintRadiologyResult(*this, result_);
}

void TFrameGenRefView::Show(const QByteArray &content)
{
    const TXMLDocument document = LoadXMLBytes(content);
    const auto add = [&](const QString &label, const char *name) {
        if (document.DocumentElement().HasChild(name))
            PreView->AddTextRow(label, OptionalText(document.DocumentElement(), name));
    };
    if (!IsReferral) {
        answer_ = GetZRKGeneralReferralAnswer(document);
        add(tr("Question at issue:"), "QuestionAtIssue");
        add(tr("Answer"), "Answer");
        if (const QString status = StatusText(answer_); !status.isEmpty())
            PreView->AddTextRow(tr("Status:"), status);
        return;
    }
    referral_ = GetZRKGeneralReferral(document);
    if (IsUrgentReferral(referral_))
        PreView->AddTableRow({}).AddText(tr("Urgent!"), rtHighLight);
    add(tr("Question at issue:"), "QuestionAtIssue");
    QStringList diagnoses;
    for (const auto each : referral_.Diagnosis())
        diagnoses << each.Name() + ", " + each.Code();
    if (!diagnoses.isEmpty())
        PreView->AddTextRow(tr("Diagnosis:"), diagnoses.join("\r\n"));
    add(tr("Prev examination:"), "PreviousExamination");
    add(tr("Anamnesis:"), "Anamnesis");
    add(tr("Referral comment"), "ReferralComment");
}

void TFrameGenRefView::Print()
{
    if (referral_)
        PrintGeneralReferral(*this, referral_);
    else if (answer_)
        PrintGeneralReferralAnswer(*this, answer_);
}

#include "moc_structured_views.cpp"
