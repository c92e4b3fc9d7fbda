#include "frames/casebookprintout.h"
#include "controls/imagelists.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/paperletters.h"
#include "controls/richtext/richview.h"
#include "core/base/checkedlibrary.h"
#include "core/base/clinicforms.h"
#include "core/base/files.h"
#include "core/base/readingorder.h"
#include "core/facade/journalexport.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "core/session/likeness.h"
#include "frames/selectcasebook.h"
#include "framework/captions.h"
#include "framework/errors.h"
#include "framework/module.h"

namespace {
using Text = const char16_t *;
using PrintoutRun = int(Text patients, Text ticket, Text host, Text caseBook, Text unit, Text receiver, Text modules, Text comment);
using PrintoutRecords = void(Text patient, Text caseBook, Text unit, Text records);

Text Wide(const QString &text) { return reinterpret_cast<Text>(text.utf16()); }
QString Html(const QString &text) { return text.toHtmlEscaped().replace("\r\n", "\n").replace('\r', '\n').replace('\n', "<br>"); }

// What a module writes of a record, as rows of a table.
class PrintedEntry : public IDataRow {
public:
    explicit PrintedEntry(DataRowID id) : id_(id) {}

    QString rows;

    DataRowID GetDataRowID() const override { return id_; }
    void AddText(const QString &caption, bool subEntry, const QString &text) override
    {
        // Each line gets its own direction: below an Arabic line "5 mg x 2" would otherwise be shown as "mg x 2 5".
        if (text.contains('\t') || std::ranges::any_of(text.split('\n'), &QString::isRightToLeft)) {
            TRichView table;
            table.Writer().AddText(FoldedTable(QString(text).remove('\r').split('\n'), casebookRoom).join('\n'));
            return AddRichText(caption, subEntry, table);
        }
        Add(caption, subEntry, "<p style='margin: 0; white-space: pre-wrap'>" + Html(text) + "</p>");
    }
    void AddRichText(const QString &caption, bool subEntry, const TRichView &text) override
    {
        const RichDocument &document = text.Document();
        // HTML has no tab stops, and values would stand below another day. So a name in front of the text refers to the stops, and also tells when a
        // text that begins with an Arabic word is read from the left.
        QStringList starts;             // of the blocks that need one, whose state is the place in this list
        for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
            const bool hasTabs = block.text().contains('\t'), isFromLeft = block.text().isRightToLeft() && block.textDirection() == Qt::LeftToRight;
            if (!hasTabs && !isFromLeft)
                continue;
            block.setUserState(int(starts.size()));
            QString stops;
            for (const QTextOption::Tab &tab : block.blockFormat().tabPositions())
                stops += ' ' + QString::number(int(tab.position));
            starts << (hasTabs ? "<a name=\"tabs" + stops + "\"></a>" : QString()) + (isFromLeft ? "&#8206;" : "");
        }
        const QString page = document.toHtml();
        QString body = page.left(page.lastIndexOf("</body>")).mid(page.indexOf('>', page.indexOf("<body")) + 1);
        // The page says this in its head. Without it the columns of a resistance pattern fall together, and R stands where S was.
        static const QRegularExpression paragraph("(<(?:p|li)\\b[^>]*\\bstyle=\")");
        body.replace(paragraph, "\\1white-space: pre-wrap; ");
        body.remove(" dir='rtl'");      // the direction follows from the text; this attribute would also hold for all that comes after an empty cell
        static const QRegularExpression state("<[^<>]*-qt-user-state:\\d+;[^>]*>");
        for (qsizetype from = 0; const QString &start : std::as_const(starts)) {
            from = state.match(body, from).capturedEnd();
            body.insert(from, start);
        }
        for (const QTextFormat &format : document.allFormats()) {
            if (!format.isImageFormat())
                continue;
            const QString name = format.toImageFormat().name();
            QBuffer png;
            document.resource(QTextDocument::ImageResource, QUrl(name)).value<QImage>().save(&png, "PNG");
            body.replace("<img src=\"" + name + '"', "<img src=\"data:image/png;base64," + QString::fromLatin1(png.data().toBase64()) + '"');
        }
        Add(caption, subEntry, body);
    }

private:
    // A keyword has a tab in front of it for each level below the first.
    void Add(const QString &caption, bool subEntry, const QString &html)
    {
        const qsizetype level = std::max<qsizetype>(subEntry, caption.count('\t'));
        rows += QString("<tr><td width='24%' style='padding-left: %1px'>%2</td><td width='76%'>%3</td></tr>")
                    .arg(QString::number(2 + 12 * level), level ? Html(caption.trimmed()) : "<b>" + Html(caption) + "</b>", html);
    }
    const DataRowID id_;
};

// Date, author, unit and owner of a record.
QString RecordHead(const Recordset &record)
{
    TZVFrameData &session = *FrameData();
    const TZVPerson &owner = session.GetUser(record.Get<UserDataID>("OwnedBy"));
    const auto signer = record.Get<UserDataID>("SignedBy");
    QString state = SignStateText(GetSignStateImageIndex(record.Int("Version"), record.Int("FirstSignedVersion"), signer.value, record.Bool("Draft")));
    if (signer)
        state += ' ' + CaseBookPrintout::tr("%1 by %2").arg(DateToDisplayString(false, record.Date("SignedDate")), session.GetUser(signer).name);
    QStringList facts{owner.name, owner.title, session.GetUnit(record.Get<UnitID>("UnitID")).name, state,
                      record.Text("ImportedFrom")};
    if (record.Bool("Private"))
        facts << CaseBookPrintout::tr("Private");
    if (!record.IsNull("CanceledDate"))
        facts << CaseBookPrintout::tr("Discontinued") + ' ' + DateToDisplayString(false, record.Date("CanceledDate"));
    facts.removeAll(QString());
    return "<b>" + DateToDisplayString(record.Bool("UseTime"), record.Date("DataDate")) + "</b> &nbsp; " + Html(facts.join(" · "));
}

// No record is left out without a word: what a module throws stops the printing.
QString RecordsOf(PatientID patient, Recordset records)
{
    QString html;
    for (records.First(); !records.Eof(); records.Next()) {
        if (records.Get<PatientID>("PatientID") != patient)
            continue;
        PrintedEntry entry(records.Get<DataRowID>("DataRowID"));
        if (TZVdaModule *const module = FrameData()->FindModule(records.Int("ModuleID"), true))
            module->GetDataRowPreview(entry);
        if (const QString measured = records.Text("Measured"); entry.rows.isEmpty())
            entry.AddText(CaseBookModuleNames(records.Int("ModuleID")), false,
                          measured.isEmpty() ? CaseBookPrintout::tr("The content of this record cannot be printed here.") : measured);
        html += "<table width='100%' cellspacing='0' cellpadding='2' style='margin-top: 10px'><thead><tr><td colspan='2' bgcolor='#EEEEEE'>"
                + RecordHead(records) + "</td></tr></thead>" + entry.rows + "</table>";
    }
    return html;
}
}

CaseBookPrintout::CaseBookPrintout(TypeOfPrintout type)
{
    const WaitCursor wait;
    Recordset printouts = Ask(&IExternalPrintout::GetExternalPrintouts);
    printouts.SetFilter(QString("TypeOfPrintout = %1").arg(int(type)));
    printouts.SetFiltered(true);
    if (printouts.RecordCount() != 1)
        return;
    try {
        TZVTempFile file("Dll");
        QByteArray content = printouts.Bytes("EXE");
        QBuffer buffer(&content);
        buffer.open(QIODevice::ReadOnly);
        file.LoadFromStream(buffer);
        library_ = CheckedLibrary::Load(file.GetFileName());
        state_ = library_->Find<PrintoutRun>("Run") ? Ready : NoEntry;
    } catch (const Error &error) {
        TZVError::WriteLog(error.Text());
        state_ = Refused;
    }
}

bool CaseBookPrintout::Run(const Order &order) const
{
    Q_ASSERT(state_ == Ready);
    TZVFrameData &session = *FrameData();
    const auto take = library_->Find<PrintoutRecords>("TakeRecords");
    QString patients = ",";
    QList<PatientID> withPrivate;
    for (const PatientID patient : order.patients) {
        patients += QString::number(patient.value) + ',';
        const int count = take ? Ask(&IJournalExport::CountPrivateEntries, order.caseBook, patient, order.modules) : 0;
        if (!count)
            continue;
        const QString question = tr("Private entries in the casebook of %1: %2.\nDo you want to print them too?");
        const TModalResult answer = MessageDlgHelp(question.arg(DescribePerson(session.LoadPerson(patient)), QString::number(count)), mtConfirmation,
                                                   mbYes | mbNo | mbCancel, {}, mbNo);
        if (answer == mrCancel)
            return false;
        if (answer == mrYes)
            withPrivate << patient;
    }
    {
        const WaitCursor wait;
        const Recordset records =
            Ask(&IJournalExport::PrintCaseBooks, order.caseBook, order.patients, order.modules, order.receiver, order.comment, withPrivate);
        if (take) {
            const PaperLetters letters;
            const ClinicForms forms;
            // All casebooks are read before the library gets the first one: after an error it would keep those for the next time.
            QList<std::pair<QString, QString>> caseBooks;
            for (const PatientID id : order.patients) {
                const TZVPerson patient = session.LoadPerson(id);
                // The printout says when something was left out. Readers would take it for the whole casebook, and a missing warning for no warning.
                const QString remark = Ask(&IJournalExport::LeavesRecordsOut, order.caseBook, id, order.modules)
                    ? "<p><b>" + Html(tr("Some records are filtered out")) + "</b></p>" : QString();
                caseBooks << std::pair(WithinLine(patient.name) + "   " + IdentityText(patient), remark + RecordsOf(id, records));
            }
            const QString name = session.GetCaseBookName(order.caseBook);
            for (const auto &[patient, html] : caseBooks)
                take(Wide(patient), Wide(name), Wide(session.unitName), Wide(html));
        }
    }
    if (library_->Find<PrintoutRun>("Run")(Wide(patients), Wide(QString::fromLatin1(session.ticket.Secret())), Wide(session.host),
                                           Wide(QString::number(order.caseBook.value)), Wide(QString::number(session.unitID.value)),
                                           Wide(order.receiver), Wide(order.modules), Wide(order.comment)))
        return true;
    MessageDlgDefault(tr("The casebook was not printed."), mtError, mbOK);
    return false;
}

void PrintCaseBooks(QWidget *owner, TypeOfPrintout type, const QList<PatientID> &patients)
{
    using P = CaseBookPrintout;
    const P printout(type);
    if (printout.GetState() == P::NotInstalled || printout.GetState() == P::Refused) {
        MessageDlgDefault(type == tpSchool ? CaseBookPrintout::tr("No school casebook is installed (or more than one is installed).")
                                           : CaseBookPrintout::tr("BVC-printout is not installed."), mtInformation, mbOK);
        return;
    }
    P::Order order{.receiver = CaseBookPrintout::tr("Printed casebook")};
    for (const PatientID patient : patients)
        if (patient && !order.patients.contains(patient))       // a pupil can stand in a list twice
            order.patients << patient;
    if (order.patients.isEmpty())
        return;
    TfrmSelectCasebook dialog(owner);
    dialog.setWindowTitle(CaseBookPrintout::tr("Print casebook"));
    if (dialog.ShowModal() != mrOk || !dialog.CaseBookID || printout.GetState() != P::Ready)
        return;
    order.caseBook = dialog.CaseBookID;
    for (int module = miPrescription; module <= miNutrition; ++module)
        order.modules += QString("<i>%1</i>").arg(module);
    printout.Run(order);
}
