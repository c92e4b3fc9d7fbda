#include "modules/patients/patientfacade.h"
#include "modules/patients/refresh.h"
#include "tests/modules/patients/properties.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
// "+City: Söderby > Norrstad": ticked, label, stored and offered.
QStringList Lines(QWidget &dialog, bool all = false)
{
    QStringList lines;
    const auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
    for (int i = 0; i < list->GetRowCount(); ++i)
        if (const TZVTreeListRow *const row = list->GetRow(i); all || row->GetChecked())
            lines << QString("%1%2 %3 > %4").arg(row->GetChecked() ? "+" : "", row->GetText(0).trimmed(), row->GetText(2), row->GetText(3));
    return lines;
}

TZVTreeListRow *Line(QWidget &dialog, const QString &label)
{
    auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
    return list->GetRow(list->FindRow(0, label));
}

PatientAttributes::TXMLPatientAttributes Told(const char *patient)
{
    return GetPatientAttributes(LoadXMLText("<PatientAttributes><Patient>" + QString::fromUtf8(patient) + "</Patient></PatientAttributes>"));
}
}

class TestOutsideData : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
    }

    void theRegisterUpdatesAPatient()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QStringList ticked, hints;
        AnswerDialog([&](QWidget &dialog) {
            ticked = Lines(dialog);
            auto *const list = dialog.findChild<TZVTreeList *>("TreeList");
            list->SetSelectedRow(list->FindRow(0, "Nationality:"));
            QVERIFY(!Line(dialog, "Nationality:")->GetCanCheck());
            QWidget *const grid = list->SubTreeList->viewport();
            const QPoint mark(list->GetColumn(0)->GetWidth() + 8, list->SubTreeList->visualRect(list->SubTreeList->currentIndex()).center().y());
            QHelpEvent help(QEvent::ToolTip, mark, grid->mapToGlobal(mark));
            QApplication::sendEvent(grid, &help);
            hints << QToolTip::text();
            QVERIFY(!Trigger(dialog, "btnOK"));
            QVERIFY(Trigger(dialog, "btnUpdate"));
            QCOMPARE(Lines(dialog), QStringList());
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(*edit, "btnUpdate"));
        QCOMPARE(ticked, QStringList("+Address 1: Hamngatan 41 > Kajgatan 2"));
        QVERIFY(hints.first().contains("The term &quot;Finsk&quot; does not exist. Add it to ZRKadmin."));
        QCOMPARE(Tabs(*edit).section('|', 0, 1), "*Patient|Other addresses");
        QVERIFY(!Trigger(*edit, "btnUpdate"));          // it would drop what is not saved
        QVERIFY(Trigger(*edit, "btnSave"));
        Recordset addresses = LoadPatientAddresses(PatientID(516));
        QVERIFY(addresses.Locate("AddressType", 0));
        QCOMPARE(addresses.Text("Address1"), "Kajgatan 2");
        QCOMPARE(LoadPatientRecord(PatientID(516)).Int("NationalityID"), 301);
    }

    void onlyWhatIsTickedIsMerged_data()
    {
        QTest::addColumn<QString>("tick");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("comment");
        QTest::newRow("family name") << "Family name:" << "Pehrsson, Karl" << "Hör dåligt på vänster öra.";
        QTest::newRow("given names") << "Name:" << "Persson, Karl Erik" << "Hör dåligt på vänster öra.";
        QTest::newRow("comment, twice") << "Comment:" << "Persson, Karl" << "Hör dåligt på vänster öra. Ny adress.";
    }
    void onlyWhatIsTickedIsMerged()
    {
        QFETCH(QString, tick);
        SampleClinic clinic;
        SampleSession session(clinic);
        TRefreshUserData dialog(nullptr, PatientID(516), Told("<Name>Pehrsson, Karl Erik</Name><Comment>Ny adress.</Comment><Sex>Man</Sex><FamilyDoctorCode/><FamilyDoctorUnitCode/>"));
        dialog.show();
        QCOMPARE(Lines(dialog),
                 QStringList({"+Name: Karl > Karl Erik", "+Family name: Persson > Pehrsson",
                              "+Comment: Hör dåligt på vänster öra. > Ny adress."}));
        for (int i = 0; i < 2; ++i) {
            QVERIFY(Trigger(dialog, "btnUncheckAll"));
            Line(dialog, tick)->SetChecked(true);
            QVERIFY(Trigger(dialog, "btnUpdate"));
        }
        const PatientAttributes::TXMLPatient merged = dialog.GetPatientAttributes().Patient();
        QTEST(merged.Name(), "name");
        QTEST(merged.Comment(), "comment");
        QVERIFY(Trigger(dialog, "btnCheckAll"));
        QVERIFY(Trigger(dialog, "btnUpdate"));
        QCOMPARE(merged.Child("InternalFDUserID").NodeText(), "12");        // nothing was said of him
    }

    void theFormerTownDoesNotGoWithANewPostalCode()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const auto told = [](const char *address) {
            TRefreshUserData dialog(nullptr, PatientID(516), Told(address));
            return Lines(dialog).mid(0, 2);
        };
        QCOMPARE(told("<Address><ZipCode>11111</ZipCode></Address>"), QStringList({"+Zipcode: 222 22 > 11111", "+City: Söderby > Norrstad"}));
        QCOMPARE(told("<Address><ZipCode>99999</ZipCode></Address>"), QStringList({"+Zipcode: 222 22 > 99999", "+City: Söderby > "}));
    }

    void relativesAreMatchedByTheirNumber()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TRefreshUserData dialog(nullptr, PatientID(512), Told(
            "<Relative><Name>Nilsson, Maria</Name><CodeNumber>19940107T066</CodeNumber><RelativeType>Mor</RelativeType><MobilePhone>070-1</MobilePhone><Deceased>false</Deceased>"
            "<BirthDate>1994-02-30</BirthDate></Relative>"
            "<Relative><Name>Ek, Ida</Name><CodeNumber/><RelativeType>Syskon</RelativeType><BirthDate>2024-05-01</BirthDate><Address><City>Norrstad</City></Address></Relative>"
            "<Code><Name>Patientkort</Name><Value>9</Value></Code><Code><Name>A/B]</Name><Value>7</Value></Code>"));
        dialog.show();
        QCOMPARE(Lines(dialog),
                 QStringList({"+Patientkort  > 9", "+Mobile phone: 070-174 06 42 > 070-1", "+Relative type:  > Syskon", "+Name:  > Ek, Ida",
                              "+BirthDate:  > 2024-05-01",
                                             "+City:  > Norrstad"}));
        QVERIFY(Lines(dialog, true).contains("Mor - Match with: Nilsson, Maria  > ") && Lines(dialog, true).contains("Syskon - No match  > "));
        QVERIFY(Trigger(dialog, "btnUpdate"));
        const auto relatives = dialog.GetPatientAttributes().Patient().Relative();
        QCOMPARE(relatives.Count(), 4);
        QCOMPARE(relatives.Items(0).MobilePhone(), "070-1");
        QCOMPARE(relatives.Items(3).XML(), "<Relative><InternalRelativeID>-1</InternalRelativeID><RelativeType>Syskon</RelativeType><Name>Ek, Ida</Name><BirthDate>2024-05-01</BirthDate>"
                                           "<Address><City>Norrstad</City></Address></Relative>");

        // The pages take it all over.
        CaseBooks desk;
        desk.Show(0, 0);
        TfrmPatSetContainer_EditModal pages(dialog.GetPatientAttributes(), PatientID(512));
        pages.show();
        QCOMPARE(Tabs(pages), "Patient|Other addresses|*Relatives|*Code|Double registred|Employer|Picture");
        QVERIFY(Trigger(pages, "btnOk"));
        Recordset stored = LoadRelatives(PatientID(512));
        QCOMPARE(stored.RecordCount(), 4);
        QVERIFY(stored.Locate("Name", "Ek, Ida"));
        QCOMPARE(stored.Text("BirthDate") + stored.Text("City") + stored.Text("RelativeTypeID"), "2024-05-01Norrstad603");
        QCOMPARE(GetPatientCodeList(PatientID(512)).Text("Code"), "9");
    }
};

TEST_CLASS(TestOutsideData)
#include "outsidedata.moc"
