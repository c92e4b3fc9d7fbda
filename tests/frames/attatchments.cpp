#include "frames/attatchments.h"
#include "core/base/guarded.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/copylinks.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestAttatchments : public QObject {
    Q_OBJECT

private slots:
    void init()
    {
        book_ = std::make_unique<OpenCaseBook>();
        QGuiApplication::clipboard()->clear();
    }
    void cleanup() { book_.reset(); }

    void takesLinksOfOnePatientOnly()
    {
        TfrmAttatchments frame;
        int pasted = 0;
        on(&frame, &TfrmAttatchments::OnLinksPasted, this, [&] { ++pasted; });
        QVERIFY(!Trigger(frame, "btnPaste"));
        Copy({{7, 1, 516}, {7, 2, 4711}, {13, -1, 516}, {7, 3, -1}, {-1, -1, 516}, {7, 1, 516}});
        frame.UpdateButtons();
        frame.show();
        QVERIFY(Trigger(frame, "btnPaste"));
        QCOMPARE(Rows(frame), QList<int>());        // whom of them it is about is not known yet
        frame.patientID = PatientID(516);
        QVERIFY(Trigger(frame, "btnPaste"));
        QCOMPARE(Rows(frame), (QList<int>{1, 0}));
        QCOMPARE(pasted, 1);

        Copy({{7, 2, 4711}});
        frame.btnPasteClick();
        QCOMPARE(Rows(frame), (QList<int>{1, 0}));
        QCOMPARE(pasted, 1);
    }

    void takesTheRecordsThatWereCopiedAfterTheLinksOfAnotherPatient()
    {
        Copy({{7, 1, 4711}});
        const auto document = NewZRKModuleDataExchange();
        const auto row = document.Datarow().Add();
        row.SetRowID(8);
        row.SetPatientID(516);
        row.SetJournalID(7);
        row.SetModuleID(miWarning);
        row.SetCaption("Penicillin");
        document.Datarow().Add().SetPatientID(516);         // as a copied case
        TZVFrameData::CopyExchangeToClipboard(document);
        TfrmAttatchments frame;
        frame.btnPasteClick();
        QCOMPARE(Rows(frame), QList<int>{8});
        QCOMPARE(frame.Tree->topLevelItem(0)->child(0)->text(0), "Penicillin");

        auto *const other = new QMimeData;
        other->setData(TZVFrameData::GetExchangeClipboardFormat(), "<damaged");
        QGuiApplication::clipboard()->setMimeData(other);
        frame.UpdateButtons();
        QVERIFY(!frame.findChild<QPushButton *>("btnPaste")->isEnabled());
    }

    void opensAndDeletesLinks()
    {
        TfrmAttatchments frame;
        QStringList commands;
        int changes = 0;
        on(&frame, &TfrmAttatchments::OnOpenLink, this, [&](const QString &command) { commands << command; });
        on(&frame, &TfrmAttatchments::OnLinksChanged, this, [&] { ++changes; });
        frame.patientID = PatientID(516);
        frame.BeginUpdate();
        frame.Tree->AddLink({.caseBookID = CaseBookID(7), .dataRowID = DataRowID(1), .moduleID = miWarning});     // as a message stores it
        frame.EndUpdate();
        frame.show();
        QVERIFY(!Trigger(frame, "btnOpen") && !Trigger(frame, "btnDelete"));
        frame.Tree->setCurrentItem(frame.Tree->topLevelItem(0));
        QVERIFY(Trigger(frame, "btnOpen"));
        frame.Tree->setCurrentItem(frame.Tree->topLevelItem(0)->child(0));
        QTest::keyClick(frame.Tree, Qt::Key_Return);
        QCOMPARE(commands, (QStringList{"Journal:7:516#NoMacro#", "Journal:7:516#NoMacro#miWarning;mcView;vsView:1:"}));

        frame.SetViewState(vsView);
        QVERIFY(Trigger(frame, "btnOpen") && !Trigger(frame, "btnDelete"));
        frame.SetViewState(vsEdit);
        frame.SetReadOnly(true);
        QVERIFY(!Trigger(frame, "btnDelete"));
        Copy({{7, 2, 516}});
        frame.btnPasteClick();
        QCOMPARE(Rows(frame), QList<int>{1});
        frame.SetReadOnly(false);
        QVERIFY(Trigger(frame, "btnDelete"));
        QCOMPARE(Rows(frame), QList<int>{0});           // the casebook itself is left
        frame.ClearLinks();
        QCOMPARE(changes, 1);
        QCOMPARE(frame.Tree->GetNodeCount(), 0);
    }

private:
    void Copy(std::initializer_list<std::array<int, 3>> links)
    {
        QList<TZVDataRowLink> copied;
        for (const auto [caseBook, row, patient] : links)
            copied << TZVDataRowLink{CaseBookID(caseBook), DataRowID(row), PatientID(patient), miWarning, "Warning", {}};
        CopyLinks(copied);
    }
    static QList<int> Rows(const TfrmAttatchments &frame)
    {
        QList<int> rows;
        for (int i = -1; frame.NextLinkIndex(i);)
            rows << frame.Tree->GetNodeInfo(i).dataRowID.value;
        return rows;
    }

    std::unique_ptr<OpenCaseBook> book_;
};

TEST_CLASS(TestAttatchments)
#include "attatchments.moc"
