#include "core/base/resources.h"
#include "reports/report.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"

// Every template below resources/ is printed with rows that are made up from the fields it names. Nobody has to add his own here.
namespace {
QString LongText(int size)
{
    const QString words = "Mångårig besvärlig öroninflammation 28 dygn, ";
    return words.repeated(size / words.size() + 1).left(size).replace(QRegularExpression(" $"), "m");
}

QStringList FormulasOf(const TppComponent &component)
{
    QStringList formulas = component.formulas.values();
    for (const QMetaProperty &property : ComponentProperties(component))
        if (property.metaType() == QMetaType::fromType<ReportFormula>())
            formulas << property.read(&component).value<ReportFormula>().text;
    formulas.removeAll(QString());
    return formulas;
}

class Trial {
public:
    explicit Trial(const QByteArray &text) : text_(text)
    {
        // What the template misses is what it needs. A field is a long text, unless a format or a formula cannot do with one.
        while (Discover()) {}
        for (auto &[pipeline, fields] : fields_)
            for (auto &[field, value] : fields)
                value = Longest(field);
        const QList<std::pair<QString, QString>> named = Doubtful(Faults());
        std::map<std::pair<QString, QString>, QVariant> texts;
        for (const auto &key : named)
            texts[key] = std::exchange(fields_[key.first][key.second], amount);
        for (const auto &key : named) {
            const qsizetype left = Faults().size();
            fields_[key.first][key.second] = texts[key];
            if (Faults().size() > left)
                fields_[key.first][key.second] = amount;
        }
    }

    TppReport &Report(int count = 2)
    {
        report_ = std::make_unique<TppReport>();
        rows_.clear();
        for (const auto &[name, fields] : fields_) {
            Recordset &rows = rows_.emplace_back(QList<FieldDef>{{"RowOfTheTrial", FieldType::Integer}});
            QVariantList values{1};
            for (const auto &[field, value] : fields) {
                rows.AddField({field, value.typeId() == QMetaType::QString ? FieldType::Memo : value.typeId() == QMetaType::Double ? FieldType::Double : FieldType::DateTime});
                values << value;
            }
            for (int i = 0; i < count; ++i)
                rows.AddRow(values);
            TppDBPipeline *pipeline = report_->AddPipeline(std::make_unique<TppDBPipeline>(name, name, rows));
            if (name == "maindataset")
                report_->mainPipeline = pipeline;
        }
        report_->LoadTemplate(text_);
        report_->Start();
        return *report_;
    }

    // Also of what these rows would not show.
    QStringList Faults()
    {
        TppReport &report = Report();
        for (TppComponent *component : report.findChildren<TppComponent *>())
            Use(*component);
        return report.NotFound();
    }

    // Also of a field that the template does not name
    void Put(const QString &pipeline, const QString &field, const QString &text) { fields_[pipeline.toLower()][field.toLower()] = text; }

    bool Has(const QString &pipeline, const QString &field = {}) const
    {
        const auto found = fields_.find(pipeline.toLower());
        return found != fields_.end() && (field.isEmpty() || found->second.contains(field.toLower()));
    }

private:
    static constexpr double amount = 98765.5;

    static void Use(TppComponent &component)
    {
        TppReport &report = *component.Report();
        report.PipelineOf(&component);
        report.ApplyFormulas(component);
        for (const QString &formula : FormulasOf(component))
            report.Evaluate(formula, &component);
        if (const auto *data = dynamic_cast<DataSource *>(&component))
            data->Value(&component);
        if (const auto *text = qobject_cast<TppTextual *>(&component))
            text->GetText();
    }

    bool Discover()
    {
        bool more = false;
        for (const QString &fault : Faults()) {
            const QString name = fault.section(' ', 1).toLower();
            if (fault.startsWith("pipeline "))
                more |= fields_.try_emplace(MakeValidComponentName(name)).second;
            else if (fault.startsWith("field "))
                more |= fields_[name.section('.', 0, 0)].try_emplace(name.section('.', 1)).second;      // no formula fails on a null
        }
        return more;
    }

    static bool Names(const QString &formula, const QString &field)
    {
        return formula.contains(QRegularExpression("\\b" + QRegularExpression::escape(field) + "\\b", QRegularExpression::CaseInsensitiveOption));
    }

    static bool ComparesWithText(const QString &formula, const QString &field)
    {
        return formula.contains(QRegularExpression("\\b" + QRegularExpression::escape(field) + "('\\))? *(=|<>) *'",
                                                   QRegularExpression::CaseInsensitiveOption));
    }

    QVariant Longest(const QString &field) const
    {
        // Those of the standard rows are known.
        static const QHash<QString, int> sizes{{"datetimestring", 16}, {"displaycodenumber", 20}, {"identity", 40}, {"ownedbyinit", 5}, {"signedbyinit", 5}};
        int size = sizes.value(field, field.endsWith("name") ? 100 : 200);
        std::optional<int> declared;
        for (const TppTextual *text : report_->findChildren<TppTextual *>()) {
            const auto *data = dynamic_cast<const DataSource *>(text);
            const QString formulas = FormulasOf(*text).join(' ');
            const bool own = data && data->dataField.compare(field, Qt::CaseInsensitive) == 0;
            if (!own && !Names(formulas, field))
                continue;
            const QRegularExpression formatted("FORMAT\\([^']*(?:FIELD\\(')?\\b" + QRegularExpression::escape(field) + "\\b(?:'\\))?[^']*, *'([^']*)'",
                                               QRegularExpression::CaseInsensitiveOption);
            const bool shown = own || Names(text->property("Text").value<ReportFormula>().text, field);
            QString format = formatted.match(formulas).captured(1);
            if (format.isEmpty() && shown)
                format = text->property("DisplayFormat").toString();
            if (!format.isEmpty() && !ComparesWithText(formulas, field))
                return format.contains('0') || format.contains('#') ? QVariant(amount) : QVariant::fromValue(DateTime(QDate(2028, 12, 28), QTime(20, 48)));
            if (text->maxLength > 0)
                declared = std::min(declared.value_or(text->maxLength), text->maxLength);
        }
        return field == "datetimestring" ? QString("2028-12-28 20:48") : LongText(declared.value_or(size));
    }

    QList<std::pair<QString, QString>> Doubtful(const QStringList &faults) const
    {
        QList<std::pair<QString, QString>> named;
        for (const auto &[pipeline, fields] : fields_)
            for (const auto &[field, value] : fields)
                if (value.typeId() == QMetaType::QString && Names(faults.join(' '), field) && !ComparesWithText(faults.join(' '), field))
                    named << std::pair(pipeline, field);
        return named;
    }

    const QByteArray text_;
    std::map<QString, std::map<QString, QVariant>> fields_{{"maindataset", {}}};
    std::deque<Recordset> rows_;
    std::unique_ptr<TppReport> report_;
};

// For whom each printout is. What colleagues note for each other does not stand on paper for others: of the rows of the printout, or "Rows.Field".
// "+" is a blank. The clinic's own papers say that they are for it when such notes stand there.
const struct {
    const char *reader, *printouts, *internal;
} papers[] = {
    {"the clinic",
     "Absence_Card1_MyWork Absence_Card1_PatAdm Absence_List1_MyWork Absence_List1_PatAdm AidProv_List1 Attention_Card1 Attention_List1 BookMemo_Card1 "
     "Case_Card1 Case_List1 ChildCare_Card_MyWork ChildCare_List_MyWork ChildCare_List_PatAdm ChildDevelop_Card1 ChildDevelop_List1 Contact_Card1 "
     "Contact_List1 Diagnose_Card1 Diagnose_List1 Diagnose_List2 Diagnose_List3 Dictate_Card_CaseBook1 Dictate_List_Casebook1 Dictate_List_User1 "
     "Document_Head Document_List1 Draw_Card1 Draw_Card2 HealthIssueTracking_Card1 HealthIssueTracking_List1 HealthIssues_Card1 HealthIssues_List1 "
     "Heredity_Card1 Heredity_List1 Journal_List1 LabOrder_List1 Lab_ResultCard1 Mail_Card1 Mail_List1 MedicalAdvice_Card1 MedicalAdvice_List1 "
     "Nutrition_Card1 Nutrition_List1 Patient_Card Planner_BookList1 Planner_Reception Presc_Card1 Presc_List1 PrescriptionDk_ListAll "
     "Prescription_List1 SickLeaveLv_Card1 SickLeaveLv_List1 SickLeaveLv_Report1 SickList_List1 Status_Card1 Status_Grid1 Status_List1 Summary_Card1 "
     "Symbol_Card1 Symbol_List1 ToDo_Card1 ToDo_List1 Vaccination_Card1 Waiting_Card1 Warning_Card1 Warning_List1 XXXX_Card1 XXXX_List1 "
     "YellowNote_Card1 YellowNote_List1", nullptr},
    {"the clinic, without notes",
     "Address_Card1 ClassAdmin_List1 ClassAdmin_List2 EconomyDk_Article_List EconomyDk_Bill_List_MyWork EconomyDk_Bill_List_Patient "
     "EconomyDk_Card1 EconomyDk_CollectiveBill_List EconomyDk_Invoice_List_MyWork EconomyDk_Referral_List_MyWork Economy_ClaimList Economy_Report "
     "Economy_Report.2 ReportPlugin TimeSerie_Graph1 TimeSerie_Grid1 TimeSerie_Grid2 Waiting_List1 "
     "diagnosstatistik jourlista patientlista", nullptr},
    {"the patient", "GroupApp_Card1 Planner_BookCard1 Waiting_Call1", "Comment Why Todo"},
    {"the patient", "Planner_Patient_Appointments_Waitings", "Comment Why Todo Waitings.Why Waitings.Todo Waitings.Description"},
    {"the patient",
     "AidProv_List2 AidProv_Reminder LabResult_List1 Presc_List2 PrescriptionDk_ListCurrent PrescriptionDk_Reminder Prescription_List2 "
     "Prescription_Reminder Vaccination_List1", "Comment Adverse+reaction+comment"},
    {"the pharmacy",
     "AidProv_Aid AidProv_AidAlc AidProv_AidAlcX AidProv_Provision Presc_Drug PrescriptionDk_Drug Prescription_Drug Prescription_DrugX", "Comment"},
    {"who pays",
     "Economy_CancellationCard Economy_Invoice Economy_InvoiceBasis Economy_PatientPaymentList Economy_RefundCard Economy_SingleArticle Economy_card",
     "Comment Payment_Main.Comment"},
    {"who pays",
     "EconomyDk_Bill EconomyDk_CollectiveBill EconomyDk_Invoice Economy_ClaimBasis Economy_ClaimBasisList Economy_ClaimBasis_GroupEcUnit "
     "Economy_TransList Economy_TransListPerArticle",
     "Comment"},
    {"the employer", "SickLeaveLv_FormA", "Comment Referral PreliminaryCode SecondaryCode"},
    {"the employer", "SickLeaveLv_FormB", "Comment PreliminaryCode SecondaryCode"},
    {"the social insurance", "SickList_Form1", "sida1.JournalTypeName sida1.ClinicState"},
    {"whom the letter names", "Certificate Document_Image Document_text GeneralReferralAnswer_Card1 GeneralReferral_Card1 RadiologyOrder_Card1 "
     "RadiologyResult_Card1 halsointyg", "DocumentInfo.comm DocumentInfo.EvalComment"},
    {"the laboratory", "Lab_OrderCard1", "Comment"},
};

QString ReaderOf(const QString &printout)
{
    const auto *const found = std::ranges::find_if(papers, [&](const auto &paper) { return QString(paper.printouts).split(' ').contains(printout); });
    return found == std::end(papers) ? QString() : found->reader;
}

// The field that tells whether the record still holds. "Private" would tell other readers that the patient hides something.
QString StateOf(const QString &printout)
{
    return ReaderOf(printout).startsWith("the clinic") ? "ClinicState" : "RecordState";
}

// Texts that run into each other or into the margin.
QStringList Collisions(const Page &page, double right)
{
    QStringList found;
    std::vector<std::pair<QRectF, QString>> seen;
    for (const auto &item : page.items)
        if (const auto *text = std::get_if<PageText>(&item); text && !text->text.trimmed().isEmpty()) {
            const QRectF ink(text->at.x() + 5, text->at.y() - text->font.pixelSize() * 0.6, std::max(1.0, text->width - 10), text->font.pixelSize() * 0.6);
            if (ink.right() > right + unitsPerMillimeter * 2)
                found << QString("\"%1\" stands in the margin").arg(text->text);
            for (const auto &[other, words] : seen)
                if (other.intersects(ink))
                    found << QString("\"%1\" runs into \"%2\"").arg(text->text, words);
            seen.emplace_back(ink, text->text);
        }
    return found;
}
}

class TestShippedPrintouts : public QObject {
    Q_OBJECT

    static QFileInfoList Templates(const char *kind = "*.rpt")
    {
        QFileInfoList found;
        for (QDirIterator files(ResourceFile("reports") + "/..", {kind}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            found << files.nextFileInfo();
        return found;
    }

private slots:
    void paperForOthersHasNothingInternal()
    {
        QMap<QString, QFileInfo> left;
        QString known;                  // a field that no printout has would be looked for in vain
        for (const QFileInfo &info : Templates() + Templates("*.inc")) {
            QFile file(info.filePath());
            QVERIFY(file.open(QIODevice::ReadOnly));
            known += QString::fromUtf8(file.readAll());
            if (info.suffix() == "rpt")
                left[info.completeBaseName()] = info;
        }
        QStringList faults;
        for (const auto &[reader, printouts, internal] : papers)
            for (const QString &name : QString(printouts).split(' ')) {
                QFile file(left.take(name).filePath());
                if (!internal)
                    continue;
                QVERIFY2(file.open(QIODevice::ReadOnly), qPrintable(name));
                Trial trial(file.readAll());
                QMap<QString, QString> texts;
                const QString state = StateOf(name);
                // A letter would tell by the name of the casebook what its text does not.
                const QString fields = QString(internal) + " JournalTypeName DocumentInfo.JournalTypeName Patient.Comment"
                                       + (state == "RecordState" ? " ClinicState DocumentInfo.ClinicState" : "");
                for (QString field : fields.split(' ', Qt::SkipEmptyParts)) {
                    field.replace('+', ' ');
                    const qsizetype dot = field.indexOf('.');
                    QVERIFY2(known.contains(QRegularExpression("\\b" + field.sliced(dot + 1) + "\\b")), qPrintable(field));
                    texts[field] = QString("Internal%1").arg(texts.size());
                    trial.Put(dot < 0 ? QString("MainDataSet") : field.first(dot), field.sliced(dot + 1), texts[field]);
                }
                const QString draft = "Utkast";
                bool isRecord = false;
                for (const char *const rows : {"MainDataSet", "DocumentInfo"})
                    if (trial.Has(rows, "OwnedByName")) {
                        trial.Put(rows, state, draft);
                        isRecord = true;
                    }
                TppReport &report = trial.Report();
                QString printed;
                for (int page = 1; page <= report.PageCount(); ++page)
                    printed += report.GetPage(page).Text();
                if (isRecord && !printed.contains(draft))
                    faults << QString("%1 is for %2, and does not say that it is a draft: include 'LetterRow' or 'LetterHead'").arg(name, reader);
                for (const auto &[field, text] : texts.asKeyValueRange())
                    if (printed.contains(text))
                        faults << QString("%1 is for %2, and prints %3").arg(name, reader, field);
            }
        for (const QString &name : left.keys())
            faults << name + ": for whom is it? Add it to the papers above, with what must not stand there";
        QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.join('\n')));
    }

    // One that is not could be used with any other. Nor is there room to write in a drug.
    void eachPageOfAPrescriptionIsSigned()
    {
        const QStringList forms = QString(std::ranges::find(papers, std::string_view("the pharmacy"), [](const auto &paper) { return std::string_view(paper.reader); })->printouts).split(' ');
        int tried = 0;
        for (const QFileInfo &info : Templates()) {
            if (!forms.contains(info.completeBaseName()))
                continue;
            QFile file(info.filePath());
            QVERIFY(file.open(QIODevice::ReadOnly));
            Trial trial(file.readAll());
            TppReport &report = trial.Report(6);
            QVERIFY(report.PageCount() > 1);
            for (int number = 1; number <= report.PageCount(); ++number) {
                const Page page = report.GetPage(number);
                QVERIFY2(page.Text().contains("Signature of the prescriber"), qPrintable(QString("%1, page %2").arg(info.baseName()).arg(number)));
                double prescriber = 0, above = 0;
                for (const auto &item : page.items)
                    if (const auto *const text = std::get_if<PageText>(&item); text && text->text.startsWith("Prescriber"))
                        prescriber = std::max(prescriber, text->at.y());
                for (const auto &item : page.items)
                    if (const auto *const text = std::get_if<PageText>(&item); text && text->at.y() < prescriber - unitsPerPoint)
                        above = std::max(above, text->at.y());
                const double free = (prescriber - above) / unitsPerPoint;
                QVERIFY2(above > 0 && free < 40, qPrintable(QString("%1, page %2: room for a drug, %3 points").arg(info.baseName()).arg(number).arg(free)));
            }
            ++tried;
        }
        QCOMPARE(tried, forms.size());
    }

    void nothingIsCut_data()
    {
        QTest::addColumn<QString>("fileName");
        const QFileInfoList files = Templates();
        for (const QFileInfo &file : files)
            QTest::newRow(qPrintable(file.completeBaseName())) << file.filePath();
        QVERIFY(!files.isEmpty());
    }

    void nothingIsCut()
    {
        QFETCH(QString, fileName);
        QFile file(fileName);
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QByteArray text = file.readAll();
        try {
            ReadTemplate(text);
        } catch (const TemplateError &error) {
            QFAIL(error.what());
        }
        Trial trial(text);
        QStringList faults = trial.Faults();

        TppReport &report = trial.Report();
        static const QRegularExpression ofMany("List|_(Grid|Graph|Reception|Report)");
        if (ofMany.match(QTest::currentDataTag()).hasMatch()) {        // as it is printed from a list that is narrowed
            report.Selection = [] { return "To: 2024-06-15; " + LongText(200); };
            report.Start();
        }
        std::vector<Page> pages;
        for (int number = 1; number <= report.PageCount(); ++number) {
            pages.push_back(report.GetPage(number));
            faults += Collisions(pages.back(), report.PaperSize().width() - report.PageMargins().right());
        }
        KeepPictures(QTest::currentDataTag(), pages);
        const bool isInternal = ReaderOf(QTest::currentDataTag()) == "the clinic";
        for (const Page &page : pages)
            if (page.Text().contains("For the clinic") != isInternal)
                faults << (isInternal ? "does not say that it is for the clinic: include 'ClinicHead'" : "says that it is for the clinic: include 'Head'");
        for (const char *const field : {"Comment", "JournalTypeName", "ClinicState"})
            if (ReaderOf(QTest::currentDataTag()) == "the clinic, without notes" && trial.Has("MainDataSet", field))
                faults << QString("prints %1: include 'ClinicHead'").arg(field);

        // Rows that are made up choose one of several ways: what they hide must have room too.
        for (TppComponent *component : report.findChildren<TppComponent *>())
            if (component->formulas.remove("Visible"))
                component->visible = true;
        report.Start();
        for (int number = 1; number <= report.PageCount(); ++number)
            for (const QString &cut : report.GetPage(number).cut)
                faults << "cut (let it grow, or give it a DisplayFormat or MaxLength): " + cut;

        const QString name = QFileInfo(fileName).baseName();
        const QDir area = QFileInfo(fileName).dir();
        const bool isItem = QFileInfo(area.path()).dir().dirName() == "reports" && area.dirName() != "forms";
        for (const auto &[pipe, rows] : {std::pair(TppReport::Careliable, "Careliable"), {TppReport::User, "User"}, {TppReport::Unit, "Unit"},
                                         {TppReport::Patient, "ActivePatientAddr"}, {TppReport::Patient, "PatientWarnings"}})
            if (isItem && trial.Has(rows) && !report.pipes.testFlag(pipe))
                faults << QString("%1 is used, but Pipes does not ask for it").arg(rows);
        if (trial.Has("MainDataSet", "DateTimeString") && name.contains(QRegularExpression("_(List|Card)"))
            && !(trial.Has("MainDataSet", "SignText") && trial.Has("MainDataSet", StateOf(name))))
            faults << "its records do not tell whether they are signed, discontinued, deleted or private: include 'RowState' or 'CardHead', for others 'LetterRow' or 'LetterHead'";
        faults.removeDuplicates();
        QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.join('\n')));
    }
};

TEST_CLASS(TestShippedPrintouts)
#include "shippedprintouts.moc"
