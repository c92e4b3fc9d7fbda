#include "core/base/files.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "shell/printing/reportmanager.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

class TestPatientData : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPatientattributes2Data>(); }

    void codeNumbersAreKnownByTheirRules_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("found");     // type, number, birth date, sex
        QTest::newRow("none") << "" << "B|||";
        QTest::newRow("of a man") << "20130512-t011" << "C|20130512T011|2013-05-12|M";
        QTest::newRow("tells neither date nor sex") << "r000517" << "C|R000517||";
        QTest::newRow("only for searching") << "G12345" << "ReadOnly|||";
        QTest::newRow("13th month") << "20131312T011" << "FEL|||";
        QTest::newRow("a name") << "abc" << "FEL|||";
    }
    void codeNumbersAreKnownByTheirRules()
    {
        QFETCH(QString, text);
        SampleClinic clinic;
        SampleSession session(clinic);
        TPatCodeNumber numbers;
        numbers.Check("19800214T044");          // nothing of it stays for the next one
        const TPatCodeNumber::Result found = numbers.Check(text);
        QTEST((QStringList{found.CodeNumberType, found.CodeNumber, found.BirthDate.ToQDate().toString(Qt::ISODate), found.Sex}.join('|')), "found");
    }

    void printoutsHaveAllOfThePatient()
    {
        CaseBooks desk;
        TZVdaModule *const module = desk.Show(516).FindModule(miPatAttributes);
        struct Manager : TZVReportManager {} manager;
        QWidget owner;
        QVERIFY(!module->CreateModuleFrame(&owner, TZVOpenModuleCommand("miPatAttributes;mcPatAttribPrint;"), &manager));
        const PatientData data = LoadPatientData(PatientID(516));
        QCOMPARE(data.familyDoctor.Text("DocTitle") + ' ' + data.familyDoctor.Text("DocName") + ", " + data.familyDoctor.Text("UnitName"),
                 "Läkare Anna Berg, Norra enheten");
        QCOMPARE(LoadPatientData(PatientID(519)).familyDoctor.RecordCount(), 0);
    }

    void theGreetingProgramIsStartedOnBirthdays()
    {
        const QString program = QCoreApplication::applicationDirPath() + "/cakecard", flags = GetUserDataFolder() + "CKF.ini";
        QTemporaryDir folder;
        const QString told = folder.filePath("told");
        QFile script(program);
        QVERIFY(script.open(QIODevice::WriteOnly));
        script.write("#!/bin/sh\necho \"$@\" >>" + told.toUtf8() + "\n");
        script.close();
        script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        const auto gone = qScopeGuard([&] { QFile::remove(program), QFile::remove(flags); });

        const auto greeted = [&] {
            QFile file(told);
            return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
        };
        CaseBooks desk;
        const auto born =
            [&](int patient, QDate date) { desk.clinic.Run("UPDATE Patient SET BirthDate = ?, Sex = NULL "
                                                           "WHERE PatientID = ?", {DateTime(date), patient}); };
        born(515, {});
        born(516, QDate(1951, 6, 16));
        born(520, QDate(2000, 6, 15));
        for (const int patient : {515, 516, 520})
            desk.Show(patient);
        QTRY_COMPARE(greeted(), "2000-06-15;F\n");
        QSettings file(flags, QSettings::IniFormat);
        QCOMPARE(file.allKeys(), QStringList({"BirthDayFlag/520", "BirthDayFlag/Date"}));
        QCOMPARE(file.value("BirthDayFlag/Date").toString(), "2024-06-15");
    }
};

TEST_CLASS(TestPatientData)
#include "patientdata.moc"
