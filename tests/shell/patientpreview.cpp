#include "shell/patients/patientpreview.h"
#include "controls/richtext/richpreview.h"
#include "framework/customsettings.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"

class TestPatientPreview : public QObject {
    Q_OBJECT

    static QString Shown(const TfrmPreViewRich &preview)
    {
        QStringList rows;
        const RichTable table = preview.GetTable();
        for (int row = 0; row < table.Rows(); ++row) {
            const auto text = [&](int column) {
                const QTextTableCell cell = table.Table()->cellAt(row, column);
                QTextCursor all = cell.firstCursorPosition();
                all.setPosition(cell.lastPosition(), QTextCursor::KeepAnchor);
                return all.selectedText();
            };
            rows << text(0) + text(2);
        }
        return rows.join('|');
    }

private slots:
    void tellsWhoThePatientIs_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<QString>("head");
        QTest::addColumn<QString>("rows");
        QTest::newRow("all, with a photo") << 4711 << "Holm, Per|20130512-T011"
            << "Double registered:1|Family doctor:Listad Norra enheten, Läkare Anna Berg|"
               "Adress:Skolgatan 7, 111 11, Norrstad, Sverige|Telephone number:08-465 004 48|Double registered with Alm, Rut   Patient ID 20000101-T088";
        QTest::newRow("without a number") << 519 << "Persson, Karl|1951-06-30"
            << "Double registered:1|Adress:Hamngatan 41, 222 22, Söderby, Sverige|"
               "The patient is a double-registration of Persson, Karl   Patient ID 19510630-T055";
        QTest::newRow("with two doubles") << 516 << "Herr Persson, Karl|19510630-T055"
            << "Double registered:2|Family doctor:Listad Norra enheten, Läkare Anna Berg|"
               "Adress:Hamngatan 41, 222 22, Söderby, Sverige|Telephone number:08-465 004 43|Double registered with Ozols, Jānis   Patient ID R000517|Double registered with Persson, Karl   Born 1951-06-30";
        QTest::newRow("nothing known") << 601 << "Provsson, Agnes|R000601" << "";
        QTest::newRow("deceased") << 518 << "Herr Lund, Olle|19330909-T077"
            << "DeceasedPatient deceased 2023-11-05|Double registered:3|Double registered with Ek, Lisa   Patient ID 20221120-T022|"
               "Double registered with Ek, Hugo   Patient ID 20200303-T033|Double registered with Alm, Rita   Patient ID 20000101-T108";
    }
    void tellsWhoThePatientIs()
    {
        QFETCH(int, patient);
        SampleClinic clinic;
        clinic.Run("UPDATE Patient SET MasterPatientID = CASE PatientID WHEN 520 THEN 4711 WHEN 517 THEN 516 ELSE 518 END "
                   "WHERE PatientID IN (512, 513, 517, 520, 521)");
        SampleSession session(clinic);
        TfrmPreViewRich preview;
        FillPatientPreview(preview, PatientID(patient));
        QTEST(preview.Head->GetColumn(0)->GetCaption() + '|' + preview.Head->GetColumn(1)->GetCaption(), "head");
        QTEST(Shown(preview), "rows");
        QSize photo;
        for (QTextBlock block = preview.RichView1->document()->begin(); block.isValid(); block = block.next())
            for (auto part = block.begin(); !part.atEnd(); ++part)
                if (const QTextImageFormat format = part.fragment().charFormat().toImageFormat(); format.isValid())
                    photo = preview.RichView1->document()->resource(QTextDocument::ImageResource, format.name()).value<QImage>().size();
        QCOMPARE(photo, patient == 4711 ? QSize(72, 96) : QSize());
        if (const RichTable table = preview.GetTable(); patient == 4711)
            QCOMPARE(table.Table()->cellAt(0, table.Columns() - 1).rowSpan(), 5);
    }

    // Somebody calls the number that stands there.
    void keepsNothingOfTheFormerPatient()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TfrmPreViewRich preview;
        for (int call = 1; call <= 2; ++call) {
            FillPatientPreview(preview, PatientID(4711));
            QVERIFY(Shown(preview).contains("08-465 004 48"));
            const BrokenLine line(call);
            QVERIFY_THROWS_EXCEPTION(FacadeError, FillPatientPreview(preview, PatientID(516)));
            QVERIFY(!preview.Head->GetColumn(0)->GetCaption().contains("Holm") && preview.RichView1->isHidden());
        }
    }

    void showsNoPicturesToWhoWantsNone()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVCustomSettings(session.settings.get(), TUserModFramesetSettings::path).Write(TUserModFramesetSettings{.showPictures = false});
        TfrmPreViewRich preview;
        AddPatientPhoto(preview, PatientID(4711), 0);
        QCOMPARE(Shown(preview), "");
    }
};

TEST_CLASS(TestPatientPreview)
#include "patientpreview.moc"
