#include "frames/patientcards.h"
#include "modules/patients/codes_page.h"
#include "modules/patients/doubles_page.h"
#include "modules/patients/employers_page.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/personal_page.h"
#include "modules/patients/picture_page.h"
#include "modules/patients/relatives_page.h"
#include "tests/modules/patients/properties.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
void WillChoose(int patient)
{
    SetChoosePatients([patient] { return QList{PatientID(patient)}; });
}

QString RelativesOf(int patient)
{
    QStringList all;
    Recordset rows = LoadRelatives(PatientID(patient));
    for (rows.First(); !rows.Eof(); rows.Next())
        all << QStringList{rows.Text("Name"), rows.Text("CodeNumber"), rows.Text("BirthDate"), rows.Text("RelativeTypeID"),
                           rows.Text("City")}.join(' ').simplified();
    return all.join('|');
}
}

class TestFurtherPages : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
    }

    void aFutureBirthDateIsToldOnce()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Relatives"));
        QWidget &page = On<TAttrib_Relatives>(*edit);
        QVERIFY(Trigger(page, "btnAdd"));
        auto *const birthDate = page.findChild<QLineEdit *>("dropBirthDate");
        birthDate->setFocus();
        birthDate->setText("2024-06-16");
        int told = 0;
        AnswerDialog([&](QWidget &) {
            QTest::qWait(50);                           // the message has taken the focus
            for (; told < 5 && QApplication::activeModalWidget(); ++told)
                static_cast<QDialog *>(QApplication::activeModalWidget())->reject();
        });
        QTest::keyClick(birthDate, Qt::Key_Return);
        QCOMPARE(told, 1);
    }

    void relativesAreWrittenAndFound()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Relatives"));
        QWidget &page = On<TAttrib_Relatives>(*edit);
        QVERIFY(Trigger(page, "btnAdd"));
        QVERIFY(Type(page, "edtPhoneNumber", "1"));
        {
            Answers answers;
            QVERIFY(ShowTab(*edit, "Patient"));
            QVERIFY(Trigger(*edit, "btnSave"));
            QCOMPARE(answers.texts, QStringList("Relative name missing"));
            QVERIFY(Tabs(*edit).contains("*Relatives") && page.isVisible());
        }
        QVERIFY(Type(page, "edtName", "Persson, Ola") && Type(page, "cmbRelativeTypes", "Barn") && Type(page, "edtCodenumber", "123"));
        QVERIFY(Type(page, "dropBirthDate", "330909"));
        Leave(page, "dropBirthDate");
        QCOMPARE(page.findChild<QLineEdit *>("dropBirthDate")->text(), "1933-09-09");
        QVERIFY(Type(page, "dropBirthDate", "2001-02-03"));
        Leave(page, "dropBirthDate");
        {
            Answers answers;
            QVERIFY(Type(page, "dropBirthDate", "2024-06-16"));
            QVERIFY(Trigger(*edit, "btnSave"));         // the field keeps the focus
            Leave(page, "dropBirthDate");
            QVERIFY(Trigger(*edit, "btnSave"));
            QCOMPARE(answers.texts, QStringList({"Cant add a future date as birthdate.", "Cant add a future date as birthdate.", "Invalid relative ID"}));
        }
        QVERIFY(Type(page, "edtCodenumber", "20010203t011"));
        Leave(page, "edtCodenumber");
        page.findChild<QWidget *>("cmbRelativeTypes")->setFocus();
        QTest::keyClick(page.findChild<QWidget *>("cmbRelativeTypes"), Qt::Key_Delete);
        desk.clinic.Run("UPDATE PatientAddress SET Active = CASE Domiciled WHEN 0 THEN 1 ELSE 0 END WHERE PatientID = 517");
        WillChoose(517);
        QVERIFY(Trigger(page, "btnFind"));
        QCOMPARE(page.findChild<QLineEdit *>("edtAddress1")->text(), "Industrivägen 8");    // where he can be reached, not his former home
        QVERIFY(Type(page, "edtZipCode", "111 11"));
        QTest::keyClick(page.findChild<QWidget *>("edtZipCode"), Qt::Key_Return);
        QTRY_COMPARE(page.findChild<QLineEdit *>("edtCity")->text(), "Norrstad");
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(RelativesOf(516), "Persson, Ulla 1979-01-31 604 Söderby|Persson, Ola 20010203T011 2001-02-03|Ozols, Jānis R000517 1975-04-02 Norrstad");
    }

    void theRightRelativeIsDeleted()
    {
        CaseBooks desk;
        desk.Show(512);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Relatives"));
        QWidget &page = On<TAttrib_Relatives>(*edit);
        auto *const list = page.findChild<TZVTreeList *>("ListView1");
        list->SetSelectedRow(1);
        QVERIFY(Trigger(page, "btnDelete"));
        QCOMPARE(page.findChild<QLineEdit *>("edtName")->text(), "Ek, Hugo");
        QVERIFY(Type(page, "edtName", "Ek, Hugo Leo"));
        QCOMPARE(list->GetRow(1)->GetText(1), "Ek, Hugo Leo");
        QVERIFY(Type(page, "edtCodenumber", "20200303-t033"));      // saved as numbers are stored, also from the open field
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(RelativesOf(512), "Nilsson, Maria 19940107T066 1994-01-07 601 Norrstad|Ek, Hugo Leo 20200303T033 2020-03-03 603 Norrstad");
    }

    void rowsThatAColleagueHasChangedAreNotMixedWithHis()
    {
        CaseBooks desk;
        desk.Show(512);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QWidget &personal = On<TAttrib_Patient>(*edit);
        QVERIFY(Type(personal, "edtPhoneNumber", "040-1") && Type(personal, "edtAddress1", "Storgatan 9"));
        QVERIFY(ShowTab(*edit, "Relatives") && Type(On<TAttrib_Relatives>(*edit), "edtCity", "Norrstad Ö"));
        desk.clinic.Run("UPDATE PatientRelative SET Address1 = 'Nygatan 1', City = 'Söderstad' WHERE PatientID = 512");
        const auto stored = [] {
            return LoadPatientRecord(PatientID(512)).Save() + LoadPatientAddresses(PatientID(512)).Save() + LoadRelatives(PatientID(512)).Save();
        };
        const QByteArray before = stored();
        Answers answers;
        QVERIFY(!edit->Save() && edit->HasUnsavedChanges());
        QCOMPARE(answers.texts, QStringList("Patient data has been changed by an other user, data cant be saved."));
        QVERIFY(stored() == before);            // his telephone and address are not saved either
        QCOMPARE(personal.findChild<QLineEdit *>("edtAddress1")->text(), "Storgatan 9");
    }

    void afterARefusalTheReloadedPageCanBeSaved()
    {
        CaseBooks desk;
        desk.Show(512);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QWidget &personal = On<TAttrib_Patient>(*edit);
        const auto change = [&](const char *field, const char *text) { return ShowTab(*edit, "Patient") && Type(personal, field, text); };
        QVERIFY(ShowTab(*edit, "Other addresses") && change("edtAddress1", "Storgatan 9"));
        desk.clinic.Run("UPDATE PatientAddress SET Address1 = 'Nygatan 1' WHERE PatientID = 512");
        Answers answers{mrYes};
        QVERIFY(!edit->Save() && answers.texts.size() == 1);
        QVERIFY(Trigger(*edit, "btnRefrech"));
        QCOMPARE(personal.findChild<QLineEdit *>("edtAddress1")->text(), "Nygatan 1");
        for (const auto &[field, text] : {std::pair("edtPhoneNumber", "040-1"), {"edtAddress1", "Storgatan 9"}}) {
            QVERIFY(change(field, text));
            QVERIFY2(edit->Save(), qPrintable(answers.texts.join('\n')));
        }
        QCOMPARE(desk.clinic.Value("SELECT Address1 FROM PatientAddress WHERE PatientID = 512 AND AddressType = 0").toString(), "Storgatan 9");
    }

    // The place is looked up when the user may have clicked at another relative already.
    void aPostalCodeIsThatOfItsRelative()
    {
        CaseBooks desk;
        desk.Show(512);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Relatives"));
        QWidget &page = On<TAttrib_Relatives>(*edit);
        auto *const list = page.findChild<TZVTreeList *>("ListView1");
        list->SetSelectedRow(1);
        QVERIFY(Type(page, "edtCity", "Norrstad Ö"));
        list->SetSelectedRow(0);
        auto *const zipCode = page.findChild<QLineEdit *>("edtZipCode");
        zipCode->setFocus();
        QVERIFY(Type(page, "edtZipCode", "222 22"));
        AnswerDialog([](QWidget &places) { QVERIFY(Trigger(places, "btnOK")); });
        zipCode->clearFocus();
        list->SetSelectedRow(1);
        QTRY_COMPARE(list->GetSelectedRow(), 1);
        QApplication::processEvents();
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(RelativesOf(512),
                 "Nilsson, Maria 19940107T066 1994-01-07 601 Söderby|Ek, Johan 1991-09-15 602 Norrstad Ö|Ek, Hugo "
                 "20200303T033 2020-03-03 603 Norrstad");
    }

    void codesFollowTheirSystems()
    {
        CaseBooks desk;
        desk.clinic.Run("INSERT INTO Term (TermID, TermName, TermType) VALUES (702, 'Bibliotek', 2)");
        desk.clinic.Run("INSERT INTO TermUse (TermUsageID, TermID, SortOrder, Active) VALUES (7, 702, 2, 1)");
        const auto codes = [] {
            QStringList all;
            Recordset rows = GetPatientCodeList(PatientID(516));
            for (rows.First(); !rows.Eof(); rows.Next())
                all << rows.Text("TermID") + ' ' + rows.Text("Code");
            return all.join('|');
        };
        QCOMPARE(codes(), "701 K0516-3");
        const auto write = [&](int row, const char *text) {
            auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
            QVERIFY(ShowTab(*edit, "Code"));
            auto *const table = edit->findChild<QTableWidget *>("sgCode");
            table->setCurrentCell(row, 1);
            table->editItem(table->item(row, 1));
            auto *const cell = qobject_cast<QLineEdit *>(table->indexWidget(table->currentIndex()));
            QVERIFY(cell);
            cell->selectAll();
            QTest::keyClicks(cell, text);
            QVERIFY(Trigger(*edit, "btnSave"));         // the cell is still open
        };
        write(1, "77");
        QCOMPARE(codes(), "701 K0516-3|702 77");
        write(0, " ");
        QCOMPARE(codes(), "702 77");
    }

    void aPhotoIsCutOutOfAPicture()
    {
        QTemporaryDir folder;
        QImage large(3000, 2000, QImage::Format_RGB32);
        large.fill(Qt::blue);
        QPainter(&large).fillRect(1500, 0, 1500, 2000, Qt::yellow);
        QVERIFY(large.save(folder.filePath("large.png")));
        CaseBooks desk;
        auto *edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Picture"));
        QWidget &page = On<TAttrib_Picture>(*edit);
        const auto load = [&](const char *name) {
            AnswerDialog([&](QWidget &dialog) {
                ChooseFile(dialog, folder.filePath(name));
            });
            page.findChild<QPushButton *>("btnAcquire")->menu()->actions().first()->trigger();
        };
        // A drawing, whatever its name is, could have another file or a device read.
        QFile drawing(folder.filePath("photo.jpg"));
        QVERIFY(drawing.open(QIODevice::WriteOnly));
        drawing.write("<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'><rect width='20' height='10'/></svg>");
        drawing.close();
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        load("photo.jpg");
        SetErrorHandler({});
        QVERIFY(refused == 1 && !edit->HasUnsavedChanges());
        load("large.png");
        QCOMPARE(page.findChild<QLabel *>("lblSize")->text().section(" dpi", 0, 0).section(" ", 0, 1), "1000x667 pixels");

        // The left side is blue, the right one yellow, until the picture is turned.
        const auto *const editor = page.findChild<TFramePatPictureEdit *>();
        const auto seen = [&] {
            const QImage clipped = editor->GetClippedBitmap();
            const auto at = [&](int x, int y) { return QString(clipped.pixelColor(x, y) == Qt::blue ? "b" : clipped.pixelColor(x, y) == Qt::yellow ? "y" : "?"); };
            return at(20, 120) + at(160, 120) + at(90, 20) + at(90, 220);       // left, right, top, bottom
        };
        QCOMPARE(seen().left(2), "by");
        const QList<QAction *> turns = page.findChild<QPushButton *>("btnRotate")->menu()->actions();
        QStringList views;
        for (const int action : {0, 0, 0, 0, 2, 0, 2, 0, 0, 0}) {
            turns[action]->trigger();
            views << seen();
        }
        QCOMPARE(views[0].mid(2), "by");
        QCOMPARE(views[1].left(2), "yb");
        QCOMPARE(views[3].left(2), "by");               // once round
        QCOMPARE(views[4].left(2), "yb");
        QCOMPARE(views[5].mid(2), "yb");                // clockwise also when it is mirrored
        QCOMPARE(views[9].left(2), "yb");
        auto *const zoom = page.findChild<QSlider *>("sldZoom");
        QTest::keyClick(zoom, Qt::Key_Right);           // moves the picture, wherever the focus is
        QTest::keyClick(page.findChild<QWidget *>("btnRotate"), Qt::Key_Minus);
        QCOMPARE(zoom->value(), 98);
        zoom->setValue(50);
        const QList<QSpinBox *> colours = page.findChildren<QSpinBox *>();
        colours.first()->setValue(120);
        QVERIFY(Trigger(page, "btnApply"));
        QVERIFY(Trigger(page, "btnEdit"));              // the photo as it is, not made lighter once more
        QCOMPARE(colours.first()->value(), 100);
        QVERIFY(Trigger(*edit, "btnSave"));
        const auto stored = [] { return QImage::fromData(Ask(&IEditPatient::GetPatientPhoto, PatientID(516)).Bytes("Photo")); };
        QCOMPARE(stored().size(), QSize(180, 240));
        edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Picture"));
        QVERIFY(Trigger(On<TAttrib_Picture>(*edit), "btnDelete"));
        QVERIFY(Trigger(*edit, "btnSave"));
        QVERIFY(stored().isNull());
    }

    void oneEmployerIsTheMainOne()
    {
        CaseBooks desk;
        auto *edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Employer"));
        QWidget *page = &On<TAttrib_Employer>(*edit);
        for (const char *name : {"Byggbolaget", "Norra Taxi"}) {
            AnswerDialog([name](QWidget &dialog) {
                QVERIFY(Type(dialog, "edtSearch", name));
                dialog.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(0);
                QVERIFY(Trigger(dialog, "btnOK"));
            });
            QVERIFY(Trigger(*page, "btnNew"));
        }
        QVERIFY(Type(*page, "edtHiredFrom", "2024-01-02"));     // and is not left
        QVERIFY(Trigger(*edit, "btnSave"));
        const auto employers = [] {
            QStringList all;
            Recordset rows = LoadEmployer(PatientID(516));
            for (rows.First(); !rows.Eof(); rows.Next())
                all << rows.Text("Name") + (rows.Bool("MainEmployer") ? "* " : " ") + rows.Text("HiredFrom");
            return all.join('|');
        };
        QCOMPARE(employers(), "Byggbolaget* |Norra Taxi 2024-01-02");
        edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Employer"));
        page = &On<TAttrib_Employer>(*edit);
        QVERIFY(!Trigger(*page, "chkMainEmployer"));
        page->findChild<TZVTreeList *>("lvEmployers")->SetSelectedRow(1);
        QVERIFY(Trigger(*page, "chkMainEmployer"));
        QVERIFY(Type(*page, "edtHiredFrom", ""));
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(employers(), "Byggbolaget |Norra Taxi* ");
    }

    void aDoubleHasOneMaster()
    {
        CaseBooks desk;
        QVERIFY(desk.Show(516).isVisible());
        auto *edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Double registred"));
        QCOMPARE(edit->findChild<TZVTreeList *>("lvDoubles")->GetRow(0)->GetText(1), "Persson, Karl");
        QVERIFY(!Trigger(On<TAttrib_DoubleRegistred>(*edit), "btnSelect"));

        desk.Show(4711);
        edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Double registred"));
        QWidget &page = On<TAttrib_DoubleRegistred>(*edit);
        Answers answers;
        for (const int patient : {4711, 519}) {
            WillChoose(patient);
            QVERIFY(Trigger(page, "btnSelect"));
        }
        QCOMPARE(answers.texts, QStringList({"Can´t be doubleregisterd with it self", "Selected patient already dublegegisterd with Persson, Karl"}));
        QVERIFY(!edit->HasUnsavedChanges());
        WillChoose(4712);
        QVERIFY(Trigger(page, "btnSelect"));
        Answers confirmed{mrNo, mrYes};                 // father and son
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(confirmed.texts, QStringList("This casebook is of 20130512-T011 Holm, Per, 2013-05-12, Male.\n"
                                              "The other one is of 19610417-T099 Holm, Per Erik, 1961-04-17, Male.\nIs this the same person?"));
        QVERIFY(GetDoubleRegistration(PatientID(4711)).IsEmpty() && edit->HasUnsavedChanges());
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(GetDoubleRegistration(PatientID(4711)).Text("Name"), "Holm, Per Erik");
    }
};

TEST_CLASS(TestFurtherPages)
#include "furtherpages.moc"
