#include "controls/lists/treelist.h"
#include "core/facade/frameset.h"
#include "core/session/framedata.h"
#include "shell/settings/autocorrectionsettings.h"
#include "shell/settings/registerimport.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Corrections : IAutoCorrection {
    QStringList keys;
    void LoadFromDataSet(Recordset entries) override
    {
        keys.clear();
        for (entries.First(); !entries.Eof(); entries.Next())
            keys << entries.Text("KeySequence");
    }
};
}

// Anna has "ua" and "pat", Bo has "bt".
class TestAutoCorrectionPage : public QObject {
    Q_OBJECT

    std::unique_ptr<SampleClinic> clinic_;
    std::unique_ptr<TZVFrameData> session_;
    std::unique_ptr<TZVAutoCorrectionSettingsFrame> page_;
    QTemporaryDir folder_;
    QStringList messages_;
    TModalResult answer_ = mrYes;

    void Open()
    {
        page_ = std::make_unique<TZVAutoCorrectionSettingsFrame>();
        page_->show();
        page_->LoadSettings();
    }
    // Fills the entry dialog and presses OK; when that does not close it, the dialog is cancelled.
    bool Enter(const char *button, const QString &key, const QString &substitute)
    {
        bool ok = false;
        AnswerDialog([&](QWidget &dialog) {
            Type(dialog, "Edit1", key);
            if (!substitute.isNull())
                dialog.findChild<QPlainTextEdit *>("Memo1")->setPlainText(substitute);
            ok = Trigger(dialog, "btnOK");
            if (dialog.isVisible())
                Trigger(dialog, "btnCancel");
        });
        return Trigger(*page_, button) && ok;
    }
    QStringList Shown() const
    {
        QStringList lines;
        auto *list = page_->findChild<TZVTreeList *>();
        for (int i = 0; i < list->GetRowCount(); ++i)
            lines << list->GetRow(i)->GetText(0) + "=" + list->GetRow(i)->GetText(1);
        return lines;
    }
    void Select(const QString &key)
    {
        auto *list = page_->findChild<TZVTreeList *>();
        list->SetSelectedRow(list->FindRow(0, key));
    }
    QStringList Stored(const QString &user)
    {
        QStringList lines;
        Recordset rows = CoFrameSet::CreateRemote("localhost")->GetAutoCorrection(clinic_->Login(user));
        for (rows.First(); !rows.Eof(); rows.Next())
            lines << rows.Text("KeySequence") + "=" + rows.Text("Substitute");
        return lines;
    }
    void Import(const QString &items)
    {
        QFile file(folder_.filePath("import.xml"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(("<ZRKData><Data><RegAutoCorrection><Name>mine</Name>" + items + "</RegAutoCorrection></Data></ZRKData>").toUtf8());
        file.close();
        AnswerDialog([&](QWidget &dialog) {
            AnswerDialog([&](QWidget &files) {
                ChooseFile(files, file.fileName());
            });
            Trigger(dialog, "btnFile");
            auto *list = dialog.findChild<QListWidget *>("lbRegister");
            QCOMPARE(list->item(0)->text(), "Auto correction register: mine");
            list->item(0)->setCheckState(Qt::Checked);
            Trigger(dialog, "btnImport");
            if (dialog.isVisible())
                Trigger(dialog, "btnCancel");
        });
        QVERIFY(Trigger(*page_, "btnImport"));
    }

private slots:
    void init()
    {
        clinic_ = std::make_unique<SampleClinic>();
        session_ = std::make_unique<TZVFrameData>();
        session_->host = "localhost";
        session_->ticket = clinic_->Login("anna");
        session_->user.userID = UserID(12);
        session_->autoCorrection = std::make_unique<Corrections>();
        SetAnswerer([this](const Question &question) {
            messages_ << question.text;
            return question.buttons & mbYes ? answer_ : question.Harmless();
        });
        Open();
        messages_.clear();
        answer_ = mrYes;
    }
    void cleanup()
    {
        page_.reset();
        session_.reset();
        clinic_.reset();
    }

    void newEntriesAreStoredAndWorkAtOnce()
    {
        QVERIFY(Enter("btnAddAutoCorr", "mvh", "Med vänlig hälsning"));
        QCOMPARE(Stored("anna").size(), 2);
        QVERIFY(page_->ValidateSettings());
        page_->SaveSettings();
        QCOMPARE(Stored("anna"), QStringList({"ua=utan anmärkning", "pat=patienten", "mvh=Med vänlig hälsning"}));
        QCOMPARE(Stored("bo"), QStringList("bt=blodtryck"));
        QCOMPARE(static_cast<Corrections &>(*session_->autoCorrection).keys, QStringList({"ua", "pat", "mvh"}));

        // OK in the dialog can come again when another page has refused.
        QVERIFY(Enter("btnAddAutoCorr", "mfg", "Mit freundlichen Grüßen"));
        page_->SaveSettings();
        QCOMPARE(Stored("anna").size(), 4);
        Open();
        QCOMPARE(Shown().size(), 4);
    }

    void refusesEmptyAndDoubleEntries()
    {
        QVERIFY(!Enter("btnAddAutoCorr", "mvh", {}));               // OK is grey
        QVERIFY(Enter("btnAddAutoCorr", "mvh", "  "));
        QCOMPARE(messages_, QStringList("Empty \"Replace with\" not allowed"));
        messages_.clear();
        QVERIFY(Enter("btnAddAutoCorr", "PAT", "Patient"));
        QCOMPARE(messages_, QStringList("You can not have the same shortstring twice. 'PAT'\r\nPlease correct this before saving"));
        QCOMPARE(Shown(), QStringList({"pat=patienten", "ua=utan anmärkning"}));
        QVERIFY(!page_->IsModified());
    }

    void editsTheSelectedEntry()
    {
        Select("ua");
        QVERIFY(Enter("btnEdit", "ua", "utan\nanmärkning"));
        QCOMPARE(messages_, QStringList());
        QCOMPARE(page_->findChild<QPlainTextEdit *>("xDBMemo1")->toPlainText(), "utan\nanmärkning");
        page_->SaveSettings();
        QCOMPARE(Stored("anna"), QStringList({"ua=utan\r\nanmärkning", "pat=patienten"}));
    }

    void cancelForgets()
    {
        QVERIFY(Enter("btnAddAutoCorr", "xyz", "x"));
        page_->CancelSettings();
        Open();
        QCOMPARE(Shown().size(), 2);
    }

    void deletesToTheLast()
    {
        QVERIFY(Enter("btnAddAutoCorr", "rr", "Blutdruck"));
        Select("rr");
        QVERIFY(Trigger(*page_, "btnRemoveAutoCorr"));
        QCOMPARE(Shown(), QStringList({"pat=patienten", "ua=utan anmärkning"}));
        QVERIFY(Trigger(*page_, "btnRemoveAutoCorr"));              // the one after it
        QCOMPARE(Shown(), QStringList("pat=patienten"));
        QVERIFY(Trigger(*page_, "btnRemoveAutoCorr"));
        QVERIFY(!Trigger(*page_, "btnRemoveAutoCorr"));
        page_->SaveSettings();
        QCOMPARE(Stored("anna"), QStringList());
        QCOMPARE(Stored("bo"), QStringList("bt=blodtryck"));
    }

    void exportsTheList()
    {
        Select("pat");
        QVERIFY(Trigger(*page_, "btnRemoveAutoCorr"));
        const QString file = folder_.filePath("Auto corrections.xml");
        AnswerDialog([&](QWidget &name) {
            AnswerDialog([&](QWidget &files) {
                auto *dialog = qobject_cast<QFileDialog *>(&files);
                QCOMPARE(QFileInfo(dialog->selectedFiles().value(0)).fileName(), "Auto corrections.xml");
                ChooseFile(files, file);
            });
            QCOMPARE(qobject_cast<QInputDialog *>(&name)->textValue(), "Auto corrections");
            QMetaObject::invokeMethod(&name, "accept");
        });
        QVERIFY(Trigger(*page_, "btnExport"));
        QCOMPARE(LoadXMLFile(file).DocumentElement().XML(), "<ZRKData><Data><RegAutoCorrection><Name>Auto corrections</Name><AutoCorrectionItem>"
            "<KeySequence>ua</KeySequence><Substitute>utan anmärkning</Substitute></AutoCorrectionItem></RegAutoCorrection></Data></ZRKData>");
    }

    void importsOverExistingEntries_data()
    {
        QTest::addColumn<int>("answer");
        QTest::addColumn<QStringList>("entries");
        QTest::newRow("yes") << int(mrYes) << QStringList({"PAT=a\r\nb", "mfg=Gruß", "new=1", "ua=utan anmärkning"});
        QTest::newRow("no") << int(mrNo) << QStringList({"mfg=Gruß", "new=1", "pat=patienten", "ua=utan anmärkning"});
        QTest::newRow("cancel") << int(mrCancel) << QStringList({"new=1", "pat=patienten", "ua=utan anmärkning"});
    }

    void importsOverExistingEntries()
    {
        QFETCH(int, answer);
        answer_ = TModalResult(answer);
        Import("<AutoCorrectionItem><KeySequence>new</KeySequence><Substitute>1</Substitute></AutoCorrectionItem>"
               "<AutoCorrectionItem><KeySequence>PAT</KeySequence><Substitute>a\nb</Substitute></AutoCorrectionItem>"
               "<AutoCorrectionItem><KeySequence>mfg</KeySequence><Substitute>Gruß</Substitute></AutoCorrectionItem>");
        QCOMPARE(messages_, QStringList({"Auto correction: PAT already exist. Do you want to replace it ?", "Import finished"}));
        page_->SaveSettings();
        QStringList stored = Stored("anna");
        stored.sort();
        QTEST(stored, "entries");
    }

    void keepsWhatCameBeforeAnUnreadableItem()
    {
        Import("<AutoCorrectionItem><KeySequence>new</KeySequence><Substitute>1</Substitute></AutoCorrectionItem>"
               "<AutoCorrectionItem><KeySequence>odd</KeySequence><Substitute>2<!-- or 3 --></Substitute></AutoCorrectionItem>");
        QCOMPARE(Shown(), QStringList({"new=1", "pat=patienten", "ua=utan anmärkning"}));
        QVERIFY(page_->ValidateSettings());
    }

    // What other programs have stored must be put right before it is saved again.
    void validatesWhatWasImported()
    {
        Import("<AutoCorrectionItem><KeySequence>x</KeySequence><Substitute></Substitute></AutoCorrectionItem>");
        messages_.clear();
        QVERIFY(!page_->ValidateSettings());
        QCOMPARE(messages_, QStringList("Empty \"Replace with\" not allowed"));
        Open();
        Import("<AutoCorrectionItem><KeySequence></KeySequence><Substitute>a</Substitute></AutoCorrectionItem>");
        messages_.clear();
        QVERIFY(!page_->ValidateSettings());
        QCOMPARE(messages_, QStringList("You can not have an empty shortstring.\r\nPlease correct this before saving"));
    }
};

TEST_CLASS(TestAutoCorrectionPage)
#include "autocorrectionpage.moc"
