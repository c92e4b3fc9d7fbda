#include "controls/fields/monthcalendar.h"
#include "controls/richtext/richpreview.h"
#include "modules/documents/document_dialogs.h"
#include "modules/documents/document_edit.h"
#include "modules/documents/document_multiview.h"
#include "modules/documents/document_overview.h"
#include "modules/documents/document_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
struct Desk : CaseBooks {
    explicit Desk(const QString &login = "anna") : CaseBooks({}, login)
    {
        Show(515);
        Reopen();
    }
    void Reopen()
    {
        if (list)
            list->CloseFrame();
        list = Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:");
        list->ZVSlidePanel->SetPanelState(spFixed);
    }
    // Headings, and the names of the documents and of attachments that show.
    QStringList Texts(int nameColumn = 0) const
    {
        QStringList texts;
        for (const TZVTreeListRow *row = list->TreeList->GetRow(0); row; row = row->GetNext())
            if (!row->GetTag() || row->GetParent()->GetExpanded())
                texts << row->GetText(row->GetRowKind() == rkGroup ? 0 : nameColumn);
        return texts;
    }
    TZVTreeListRow &Row(const QString &name, int column = 0) const { return *list->TreeList->GetRow(list->TreeList->FindRow(column, name)); }
    void Choose(const QString &name, int column = 0) const { list->TreeList->SetSelectedRow(Row(name, column).GetIndex()); }
    QString Preview() const
    {
        list->ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        return list->PreView->RichView1->toPlainText().simplified();
    }
    bool Offers(const char *tool) const { return list->findChild<QAction *>(tool)->isEnabled() && list->findChild<QAction *>(tool)->isVisible(); }

    TfrmDocumentOverView *list = nullptr;
};

struct Entry : IDataRow {
    DataRowID GetDataRowID() const override { return DataRowID(902); }
    void AddText(const QString &, bool, const QString &text) override { lines << text; }
    void AddRichText(const QString &, bool, const TRichView &) override {}
    QStringList lines;
};
}

class TestDocumentLists : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDocumentData>(); }

    // A letter of the emergency room has a time, and one of this casebook none.
    void whatWasWrittenLastOnADayStandsFirst()
    {
        Desk desk;
        const char *const ofDay = "UPDATE DataRowVersion SET DataDate = '2024-06-12T' || ?, UseTime = ?, Created = '2024-06-12T15:00:00.000' "
                                  "WHERE DataRowID IN (SELECT DataRowID FROM Document WHERE DocName = ?)";
        desk.clinic.Run(ofDay, {"09:00:00.000", true, "Akutbrev"});
        desk.clinic.Run(ofDay, {"00:00:00.000", false, "Bilder"});
        for (const char *const order : {"rdoDescending", "rdoAscending"}) {
            QVERIFY(Trigger(*desk.list, order));
            QCOMPARE(desk.Row("Bilder").GetIndex() < desk.Row("Akutbrev").GetIndex(), order == QString("rdoDescending"));
        }
    }

    void twoLettersOfADayAreToldApartByTheirReceivers()
    {
        Desk desk;
        desk.window.resize(700, 700);
        desk.clinic.Run("UPDATE DocumentAddress SET Name = 'City Clinic universitetssjukhuset, ögonmottagningen'");
        desk.Reopen();
        QWidget &seen = *desk.list->TreeList->SubTreeList->viewport();
        QTRY_VERIFY2(PaintedTexts(seen).texts.join(' ').contains("ögonmottagningen"), qPrintable(PaintedTexts(seen).texts.join('|')));
    }

    void twoDepartmentsOfOneHospitalAreToldApart()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Address SET Name = 'City Clinic', NameFold = 'city clinic' WHERE AddressID = 9");
        desk.Reopen();
        QCOMPARE(desk.Row("Fråga om EKG").GetText(3), "From: City Clinic, Centralplan 1, Norrstad, Jane Smyth");
        desk.Choose("Fråga om EKG");
        QVERIFY(Trigger(*desk.list, "btnEdit"));
        const auto *const editor = qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        QVERIFY(editor && editor->findChild<QLabel *>("lblRecipient")->text().endsWith("City Clinic\nCentralplan 1\nNorrstad"));
    }

    void viewsAndFilters()
    {
        Desk desk;
        QCOMPARE(desk.Texts().join('|'),
                 "Norra enheten|Brev|Bilder|Fråga om EKG|   Svar om EKG|Akutbrev|Remisser|Remiss|[Äldre]|Intyg "
                 "2023|Södra enheten|Brev|Epikris");
        QVERIFY(desk.Row("Norra enheten").GetExpanded() && !desk.Row("Södra enheten").GetExpanded());
        QCOMPARE(desk.Row("Fråga om EKG").GetText(3), "From: City Clinic, Jane Smyth");
        QCOMPARE(desk.Row("Remiss").GetFont().color, Look().warning);
        desk.Choose("Akutbrev");
        QVERIFY(desk.Offers("btnView") && !desk.Offers("btnEdit") && !desk.Offers("btnLincDoc") && !desk.Offers("btnDelete"));
        desk.Choose("   Svar om EKG");
        QVERIFY(desk.Offers("btnEdit") && !desk.Offers("btnChHeading") && !desk.Offers("mitNewOther"));

        QVERIFY(Trigger(*desk.list, "cbxHideOut") && Trigger(*desk.list, "rdoNoHeader"));
        QCOMPARE(desk.Texts().join('|'), "Norra enheten|Intyg 2023|Bilder|Fråga om EKG|   Svar om EKG|Södra enheten|Epikris");
        QVERIFY(Trigger(*desk.list, "cbxHideOut") && Trigger(*desk.list, "rdoDateView") && Trigger(*desk.list, "rdoDescending"));
        QVERIFY(!desk.Offers("btnLincDoc") && desk.Offers("btnNew"));
        // The window is a day wider on each side.
        desk.list->findChild<TZVDropDownMonthCalendar *>("CalFrom")->SetDate(DateTime(QDate(2024, 5, 22)));
        desk.list->findChild<TZVDropDownMonthCalendar *>("CalTo")->SetDate(DateTime(QDate(2024, 6, 2)));
        QVERIFY(Trigger(*desk.list, "btnUpd"));
        QCOMPARE(desk.Texts(2).join('|'), "Norra enheten|Remiss|Svar om EKG");

        auto settings = TZVDocumentSettings::Load();
        settings.nodesToExp = 2;
        settings.Save();
        desk.Reopen();
        QCOMPARE(desk.Texts(2).first(6).join('|'), "Norra enheten|Akutbrev|Brev|Remiss|Remissblankett|Svar om EKG");
    }

    void aDocumentWithAnotherClinicsHeadlineIsListed()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Document SET HeadingID = NULL WHERE DocName = 'Remiss'");
        desk.clinic.Run("UPDATE Document SET HeadingID = 1101 WHERE DocName = 'Epikris'");
        desk.Reopen();
        QCOMPARE(desk.Texts().join('|'), "Norra enheten|Remiss|Brev|Bilder|Fråga om EKG|   Svar om EKG|Akutbrev|[Äldre]|Intyg 2023|Södra enheten|Epikris");
    }

    void previewsAndTheEntryInTheCasebook()
    {
        Desk desk("olof");
        QVERIFY(Trigger(*desk.list, "rdoDateView"));
        desk.Choose("Svar om EKG", 2);
        QVERIFY2(desk.Preview().contains(QRegularExpression("To: Jane Smyth, Överläkare City Clinic Centralplan 1 111 11 "
                                                            "Norrstad Linked to: \\S+ Fråga om EKG")),
                 qPrintable(desk.Preview()));
        desk.Choose("Fråga om EKG", 2);
        QVERIFY2(desk.Preview().contains(QRegularExpression("Linked documents: \\S+ Svar om EKG .* To be: Confirmed, Answered")), qPrintable(desk.Preview()));
        desk.Choose("Remiss", 2);
        QVERIFY2(desk.Preview().contains("Tracking: by Bo Strand from"), qPrintable(desk.Preview()));

        Entry entry;
        desk.list->GetDataModule()->GetDataRowPreview(entry);
        QCOMPARE(entry.lines, QStringList{"Fråga om EKG from Jane Smyth City Clinic Centralplan 1"});
        QCOMPARE(AttachmentSizeText(1048575), QLocale().toString(1024.0, 'f', 2).replace("1024", "1" + QLocale().groupSeparator() + "024") + " KB");
        QCOMPARE(AttachmentSizeText(1048576), QLocale().toString(1.0, 'f', 2) + "MB");
    }

    void aPreliminaryAnswerIsCalledSoWhereverItIsNamed()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Document SET Type = 'P' WHERE DocName = 'Fråga om EKG'");
        desk.Reopen();
        const QString named = "Prel. answer: Fråga om EKG";
        desk.Choose(named);
        QVERIFY2(desk.Preview().contains(named), qPrintable(desk.Preview()));
        Entry entry;
        desk.list->GetDataModule()->GetDataRowPreview(entry);
        QVERIFY2(entry.lines.value(0).startsWith(named), qPrintable(entry.lines.join('|')));
    }

    void theCopyOfWhatAColleagueHasJustMadePrivateIsPrivate()
    {
        Desk desk;
        desk.Choose("Remiss");
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 904");
        const Answers alsoPrivate{mrYes};
        QVERIFY(Trigger(*desk.list, "btnNewFrom"));
        auto *const copy = qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        QVERIFY(copy && copy->Save() && !desk.active->GetParty()->isPrivate);
        QCOMPARE(desk.clinic.Value("SELECT Private FROM DataRow WHERE DataRowID = (SELECT MAX(DataRowID) FROM Document)").toInt(), 1);
    }

    void tickedOnesAreSignedMovedAndDeleted()
    {
        Desk desk;
        Answers answers{mrOk, mrOk, mrOk, mrOk};
        const auto tick = [&] {
            for (const char *name : {"Bilder", "Remiss"})
                desk.Row(name).SetChecked(true);
        };
        tick();
        QVERIFY(Trigger(*desk.list, "btnSign"));
        QTRY_COMPARE(desk.list->TreeList->GetCheckedCount(), 0);
        tick();
        desk.list->findChild<QMenu *>("PopMHeading")->actions()[2]->trigger();
        QVERIFY(desk.Texts().join('|').contains("|Intyg|Bilder|Remiss|"));
        QVERIFY(desk.clinic.Load(80, DataRowID(904)).Int("SignedBy"));

        desk.Choose("Fråga om EKG");
        QVERIFY(Trigger(*desk.list, "btnDelete"));
        tick();
        QVERIFY(Trigger(*desk.list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList({"Do you want to delete selected registration?", "Cannot delete documentet ,\r\nthere are linked documents.",
                                             "Do you want to delete 2 registrations?"}));
        QVERIFY(desk.Texts().contains("Fråga om EKG") && !desk.Texts().contains("Remiss") && !desk.Texts().contains("Bilder"));
        for (const char *name : {"Fråga om EKG", "   Svar om EKG"})
            desk.Row(name).SetChecked(true);
        QVERIFY(Trigger(*desk.list, "btnDelete"));
        QVERIFY(!desk.Texts().join('|').contains("om EKG"));
    }

    void linking()
    {
        Desk desk;
        Answers answers{mrOk, mrOk, mrCancel};
        QStringList addresses;
        AnswerDialog([&](QWidget &dialog) {
            auto *const all = dialog.findChild<TZVTreeList *>("cxTLAllDoc");
            for (const char *name : {"Remiss", "Fråga om EKG", "   Svar om EKG", "Bilder"}) {
                all->SetSelectedRow(all->FindRow(1, name));
                addresses << all->GetFocusedRow()->GetText(2);
                Trigger(dialog, "btnAdd");
            }
            Trigger(dialog, "btnClose");
        });
        desk.Choose("Remiss");
        QVERIFY(Trigger(*desk.list, "btnLincDoc"));
        QCOMPARE(addresses.value(1), "From: City Clinic, Jane Smyth");
        QCOMPARE(answers.texts, QStringList({"You cannot link the document to itself!", "This document is the parentdocument to other documents!",
                                             "This document is already attached to another parentdocument. Do you want to continue?"}));
        QVERIFY(desk.Texts().join('|').contains("|   Svar om EKG|Akutbrev|Remisser|Remiss|   Bilder|"));
        QString linked;         // with its day, as two answers can have one name
        AnswerDialog([&](QWidget &dialog) {
            linked = dialog.findChild<QListWidget *>("lbxLincDoc")->currentItem()->text();
            Trigger(dialog, "btnRemove"), Trigger(dialog, "btnClose");
        });
        QVERIFY(Trigger(*desk.list, "btnLincDoc"));
        QCOMPARE(linked, "2024-05-06 Bilder");
        QVERIFY(desk.Texts().contains("Bilder"));
    }

    void theImagesOfTickedDocumentsOpenSideBySide()
    {
        Desk desk;
        for (const char *name : {"Bilder", "Remiss", "Intyg 2023"})
            desk.Row(name).SetChecked(true);
        QStringList captions;
        QRegion covered;
        bool overlap = false;
        AnswerDialog([&](QWidget &dialog) {
            Trigger(dialog, "btnOpen");
            for (const TZVDocMultiView *window : dialog.findChildren<TZVDocMultiView *>()) {
                captions << window->windowTitle().section(" - ", 0, 0);
                overlap |= covered.intersects(window->geometry());
                covered += window->geometry();
            }
            Trigger(dialog, "btnClose");
        });
        QVERIFY(Trigger(*desk.list, "btnMultiView"));
        QCOMPARE(captions, QStringList({"Remissblankett", "Knä 2", "Knä 1"}));
        QVERIFY(!overlap && !desk.list->TreeList->GetCheckedCount());
    }

    void theListIsPrintedBetweenTwoDates()
    {
        Desk desk;
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.list->Print();
        QVERIFY2(printer.words.contains(QRegularExpression("Akutbrev .*From: City Clinic, Jane Smyth .*Knä 2, Image .*Intyg 2023")), qPrintable(printer.words));
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<TZVDropDownMonthCalendar *>("dtpFrom")->SetDate(DateTime(QDate(2024, 6, 1)));
            Trigger(dialog, "rbDateAsc");
            static_cast<TZVStoredPosForm &>(dialog).OKButton()->click();
        });
        desk.list->Print();
        QVERIFY2(printer.words.contains(QRegularExpression("From: 2024-06-01 .*Remiss .* due .*Epikris .*Akutbrev")) && !printer.words.contains("EKG"), qPrintable(printer.words));
    }
};

TEST_CLASS(TestDocumentLists)
#include "documentlists.moc"
