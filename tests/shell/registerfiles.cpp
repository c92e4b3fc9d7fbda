#include "core/base/error.h"
#include "shell/settings/registerexport.h"
#include "shell/settings/registerimport.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestRegisterFiles : public QObject {
    Q_OBJECT

    QTemporaryDir folder_;
    QStringList messages_;

    QString File(const QString &name, const QString &text = {})
    {
        if (!text.isNull()) {
            QFile file(folder_.filePath(name));
            if (!file.open(QIODevice::WriteOnly) || file.write(text.toUtf8()) < 0)
                qFatal("no file");
        }
        return folder_.filePath(name);
    }
    static void ChooseFile(const QString &name, std::function<void(QWidget &dialog)> next = {})
    {
        AnswerDialog([name, next](QWidget &dialog) {
            if (next)
                AnswerDialog(next);
            ::ChooseFile(dialog, name);
        });
    }
    static ZRKData::TXMLZRKData Measures(const QString &name)
    {
        const auto root = NewZRKData();
        root.Data().RegMeasure().Add().SetName(name);
        return root;
    }
    static QStringList Lines(QWidget &dialog)
    {
        QStringList lines;
        auto *list = dialog.findChild<QListWidget *>("lbRegister");
        for (int i = 0; i < list->count(); ++i)
            lines << (list->item(i)->checkState() == Qt::Checked ? "+" : "-") + list->item(i)->text();
        return lines;
    }

private slots:
    void initTestCase()
    {
        SetAnswerer([this](const Question &question) {
            messages_ << question.text;
            return question.Harmless();
        });
    }
    void init() { messages_.clear(); }

    void listsTheWantedKinds()
    {
        const QString file = File("a.xml", "<ZRKData><Data><RegPrSvTemplate/><RegMeasure/><!--x--><RegPrSvTemplate/><RegPrIntTemplate/></Data></ZRKData>");
        TZVRegisterImport import;
        QVERIFY(import.LoadFromFile(file));
        QCOMPARE(import.ItemCount(), 5);
        import.SetRegisters({48});
        QCOMPARE(import.ItemCount(), 2);
        QCOMPARE(import.Item(1).index, 3);
        import.SetRegisters({1});
        QCOMPARE(import.ItemCount(), 2);
        QCOMPARE(import.Item(1).name, "RegPrIntTemplate");
        const std::pair<const char *, int> kinds[] = {{"RegMeasure", 2}, {"RegRadiologyCatalog", 42}, {"RegDocType", 43},
                                                      {"RegAutoCorrection", 51}, {"regmeasure", 1}};
        for (const auto &[tag, kind] : kinds)
            QCOMPARE(TZVRegisterImport::RegisterKind(tag), kind);
    }

    // Other installations save in the encodings of their systems.
    void readsEveryEncoding()
    {
        const QString text = "<?xml version=\"1.0\" encoding=\"%1\"?><ZRKData><Data><RegMeasure><Name>\u00C1da</Name></RegMeasure></Data></ZRKData>";
        for (const char *encoding : {"UTF-8", "UTF-16", "windows-1252"}) {
            QFile file(folder_.filePath("encoded.xml"));
            QVERIFY(file.open(QIODevice::WriteOnly));
            file.write(QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(text.arg(encoding)));
            file.close();
            TZVRegisterImport import;
            QVERIFY2(import.LoadFromFile(file.fileName()), qPrintable(encoding + (": " + messages_.join('|'))));
            QCOMPARE(import.Item(0).node.Child("Name").NodeText(), "\u00C1da");
        }
    }

    void aFileThatFailsChangesNothing()
    {
        TZVRegisterImport import;
        QVERIFY(import.LoadFromFile(File("good.xml", "<ZRKData><Data><RegMeasure/></Data></ZRKData>")));
        QVERIFY(!import.LoadFromFile(File("text.xml", "Dear colleague, this is a letter and not a register at all")));
        QVERIFY(!import.LoadFromFile(File("other.xml", "<Data/>")));
        QVERIFY(!import.LoadFromFile(File("unknown.xml", "<ZRKData><Data><RegMeasure><Surprise/></RegMeasure></Data></ZRKData>")));
        import.resourceFolder = "/no/such/folder/";
        QVERIFY(!import.LoadFromFile(File("good.xml")));
        QCOMPARE(messages_.size(), 4);
        QVERIFY2(messages_[0].endsWith("\r\nLine: 1\r\nDear colleague, this is a letter and not"), qPrintable(messages_[0]));
        QCOMPARE(messages_[1], "Interface not supported");
        QVERIFY(messages_[2].contains("Surprise"));
        QCOMPARE(messages_[3], "Function LoadLibrary failed: Zrkresource.dll");
        QCOMPARE(import.ItemCount(), 1);
    }

    void theUserChoosesRegisters_data()
    {
        QTest::addColumn<bool>("single");
        QTest::addColumn<QStringList>("offered");
        QTest::addColumn<QStringList>("imported");
        QTest::newRow("one") << true << QStringList{"-Measures: a", "-RegDiagnose", "-Measures: b"} << QStringList{"a"};
        QTest::newRow("several") << false << QStringList{"+Measures: a", "-RegDiagnose", "+Measures: b"} << QStringList{"a", "b"};
    }

    void theUserChoosesRegisters()
    {
        QFETCH(bool, single);
        const QString file = File("two.xml", "<ZRKData><Data><RegMeasure><Name>a</Name></RegMeasure><RegDiagnose/><RegMeasure><Name>b</Name></RegMeasure></Data></ZRKData>");
        QStringList imported;
        TZVRegImport dialog;
        dialog.SetSingleSelection(single);
        dialog.onGetCaption = [](const TXMLNode &element, int kind) { return kind == 2 ? "Measures: " + element.Child("Name").NodeText() : QString(); };
        dialog.onImport = [&](const TXMLNode &element, int) { imported << element.As<ZRKData::TXMLRegMeasure>().Name(); };
        dialog.show();
        QVERIFY(!Trigger(dialog, "btnImport"));
        ChooseFile(file);
        QVERIFY(Trigger(dialog, "btnFile"));
        QTEST(Lines(dialog), "offered");
        auto *list = dialog.findChild<QListWidget *>("lbRegister");
        if (single) {
            QVERIFY(Trigger(dialog, "btnImport"));      // nothing is ticked
            QCOMPARE(messages_, QStringList());
            QVERIFY(dialog.isVisible());
            list->item(2)->setCheckState(Qt::Checked);
            list->item(0)->setCheckState(Qt::Checked);
        }
        // A file that is none leaves the good one's registers in the list.
        ChooseFile(File("text.xml", "text"));
        QVERIFY(Trigger(dialog, "btnFile"));
        QCOMPARE(dialog.findChild<QLineEdit *>("EditFile")->text(), File("text.xml"));
        QCOMPARE(list->count(), 3);
        messages_.clear();
        if (single)
            list->item(0)->setCheckState(Qt::Checked);
        QVERIFY(Trigger(dialog, "btnImport"));
        QTEST(imported, "imported");
        QCOMPARE(messages_, QStringList("Import finished"));
        QCOMPARE(dialog.result(), int(mrOk));
    }

    void nothingIsImportedTwiceAfterAFailure()
    {
        const QString file = File("three.xml", "<ZRKData><Data><RegMeasure/><RegMeasure/></Data></ZRKData>");
        int imported = 0;
        TZVRegImport dialog;
        dialog.onGetCaption = [](const TXMLNode &, int) { return QString("Measures"); };
        dialog.onImport = [&](const TXMLNode &, int) {
            if (imported == 1)
                throw Error("No answer");
            ++imported;
        };
        dialog.show();
        ChooseFile(file);
        QVERIFY(Trigger(dialog, "btnFile"));
        QVERIFY(Trigger(dialog, "btnImport"));
        QCOMPARE(imported, 1);
        QVERIFY(dialog.isVisible());
        QVERIFY(!Trigger(dialog, "btnImport"));
    }

    void savesToANewFileOrAsks()
    {
        const QString file = File("saved.xml");
        const auto save = [&](const QString &name, const char *answer = nullptr) {
            QString asked;
            std::function<void(QWidget &)> next;
            if (answer)
                next = [&asked, answer](QWidget &dialog) {
                    asked = dialog.findChild<QLabel *>("LabelFileExist")->text();
                    Trigger(dialog, answer);
                };
            ChooseFile(file, next);
            SaveRegisterDocument(Measures(name), "Measures");
            QCOMPARE(asked, answer ? "File " + file + " already exist." : QString());
        };
        const auto names = [&] {
            QStringList names;
            for (const auto &measures : LoadZRKData(file).Data().RegMeasure())
                names << measures.Name();
            return names;
        };
        save("a");
        QCOMPARE(names(), QStringList("a"));
        save("b", "ButtonAppend");
        QCOMPARE(names(), QStringList({"a", "b"}));
        save("c", "ButtonCancel");
        QCOMPARE(names(), QStringList({"a", "b"}));
        save("d", "ButtonOverwrite");
        QCOMPARE(names(), QStringList("d"));
        QCOMPARE(LoadXMLFile(file).XML(), "<?xml version=\"1.0\" encoding=\"UTF-8\"?><ZRKData><Data><RegMeasure><Name>d</Name></RegMeasure></Data></ZRKData>");
    }

    void appendingKeepsTheEncoding()
    {
        const QString file = File("old.xml", "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><ZRKData><Data><RegTerm/></Data></ZRKData>");
        AppendRegisterDocument(file, Measures(QString::fromUcs4(U"\u00E5\u20AC")));
        QFile written(file);
        QVERIFY(written.open(QIODevice::ReadOnly));
        QVERIFY(written.readAll().endsWith("<RegTerm></RegTerm><RegMeasure><Name>\xE5&#8364;</Name></RegMeasure></Data></ZRKData>"));
        const QString broken = File("broken.xml", "no register");
        QVERIFY_THROWS_EXCEPTION(Error, AppendRegisterDocument(broken, Measures("a")));
        QCOMPARE(QFileInfo(broken).size(), 11);
    }
};

TEST_CLASS(TestRegisterFiles)
#include "registerfiles.moc"
