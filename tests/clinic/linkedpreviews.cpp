#include "controls/style.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/record/previews.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

namespace {
Recordset Numbers(const QStringList &names, const QList<QVariantList> &rows)
{
    Recordset table{QList<FieldDef>()};
    for (const QString &name : names)
        table.AddField({name, FieldType::Integer});
    for (const QVariantList &row : rows)
        table.AddRow(row);
    return table;
}

QStringList Jumps(const TfrmPreViewRich &preview)
{
    QStringList jumps;
    for (int row = 0; row < preview.GetTable().Rows(); ++row)
        jumps << preview.GetTable().Cell(row, 0).End().charFormat().stringProperty(RichDocument::Jump);
    return jumps;
}
}

class TestLinkedPreviews : public QObject {
    Q_OBJECT

private slots:
    void patientsHaveTheirTelephoneUnlessDead()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET PhoneNumber = '08-12 34' WHERE PatientID IN (515, 518)");
        desk.clinic.Run("UPDATE Patient SET PhoneNumber = '' WHERE PatientID = 514");
        TfrmPreViewRich preview;
        AddPatientLines(preview, Numbers({"PatientID"}, {{514}, {515}, {518}}), false);
        AddPersonLine(preview, PatientID(516), true);
        const QString text = preview.RichView1->toPlainText();
        for (const char *const line : {"T044, Berg, Anna    Mobile: 070-174 06 41\n", "Nilsson, Maria    Phone: 08-12 34\n",
                                       "Lund, Olle    [Deceased]\n", "Persson, Karl\n"})
            QVERIFY2(text.contains(line), qPrintable(text));
        QCOMPARE(Jumps(preview), QStringList({"", "", "", "Journal:-1:516#NoMacro#"}));
    }

    void linkedRecordsShowOnlyWhatMayBeRead()
    {
        RegisterModuleDataClass<TZVWarningData>();
        CaseBooks desk({}, "olof");
        const QList<TZVdaModule *> modules = desk.Show(0, 0).GetParty()->GetModules();
        const int open = desk.clinic.Add(30, {{"Text", "Nickel"}}).value, secret = desk.clinic.Add(30, {{"Text", "Latex"}, {"Private", true}}).value;
        const QStringList fields{"ModuleID", "JournalTypeID", "DataRowID"};
        const Recordset task = Numbers({"PatientID"}, {{4711}});
        TfrmPreViewRich preview;
        AddAttachmentLinks(preview, Icon("warning"), Numbers(fields, {{QVariant(), 7, open}}), modules, true, task);
        QVERIFY(!preview.RichView1->toPlainText().contains("Attachment:"));

        AddAttachmentLinks(preview, Icon("warning"), Numbers(fields, {{3, 7, open}, {3, 7, secret}, {3, 99, open}, {4, 7, open}}), modules, true, task);
        QVERIFY(preview.RichView1->toPlainText().contains("Attachment:"));
        QStringList shown;
        for (const TfrmPreViewRich *const record : preview.findChildren<TfrmPreViewRich *>())
            shown << record->RichView1->toPlainText().simplified();
        QCOMPARE(shown, QStringList({"Text: Nickel", "No read access", "No read access"}));
        QCOMPARE(Jumps(preview), QStringList({"", QString("Journal:7:4711#NoMacro#miWarning;mcView;vsView:%1:").arg(open), "", ""}));
    }
};

TEST_CLASS(TestLinkedPreviews)
#include "linkedpreviews.moc"
