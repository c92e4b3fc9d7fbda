#include "controls/richtext/richview.h"
#include "modules/diagnoses/symbol/symbol_edit.h"
#include "modules/diagnoses/symbol/symbol_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
// An entry of the casebook that is read: its texts, and its picture.
class ReadEntry : public IDataRow {
public:
    explicit ReadEntry(DataRowID id) : id_(id) {}
    DataRowID GetDataRowID() const override { return id_; }
    void AddText(const QString &, bool, const QString &text) override { texts << text; }
    void AddRichText(const QString &, bool, const TRichView &text) override
    {
        QImage page(64, 64, QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        text.document()->drawContents(&painter);
        picture = page;
    }
    QStringList texts;
    QImage picture;

private:
    const DataRowID id_;
};
}

class TestSymbol : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVSymbolData>(); }

    void sixAttached()
    {
        CaseBooks desk;
        desk.Show(516);
        auto *const list = desk.Open<TfrmSymbolOverView>("miSymbol;mcOverView;-1:");
        auto *const edit = desk.Open<TfrmSymbolNew>("miSymbol;mcNew;vsNew:-1:");
        auto *const offered = edit->findChild<TZVTreeList *>("cxSymbollistGrid");
        for (int symbol = 0; symbol < 6; ++symbol) {
            offered->SetSelectedRow(symbol);
            QVERIFY(Trigger(*edit, "btnAdd"));
        }
        QCOMPARE(edit->findChild<QLineEdit *>("edtChoosenName")->property("fieldSize").toInt(), 50);
        QVERIFY(Type(*edit, "edtChoosenName", "Pacemaker 2021") && Type(*edit, "mChoosenComment", "Batteribyte\n2029") && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(list->TreeList->GetRowCount(), 6);
        QCOMPARE(list->TreeList->GetRow(0)->GetText(2), "Pacemaker 2021");

        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miSymbol)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miSymbol;mcMini;"))));
        mini->resize(401, 96);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QStringList texts;
        for (const QLabel *const label : mini->findChildren<QLabel *>())
            texts << label->text();
        QCOMPARE(texts.filter(QRegularExpression(".")).size(), 6);          // five names
        QVERIFY(texts.contains("more..."));

        list->TreeList->SetSelectedRow(0);
        QVERIFY(Trigger(*list, "btnEdit"));
        auto *const stored = qobject_cast<TfrmSymbolEdit *>(desk.active->GetActiveFrame());
        QVERIFY(stored && !stored->findChild<QLabel *>("dbimSymbol")->pixmap().isNull());
        QVERIFY(Type(*stored, "dbmComment", "") && Trigger(*stored, "btnSave"));
        QTRY_COMPARE(list->TreeList->GetRow(0)->GetText(5), "");
        QCOMPARE(desk.clinic.Value("SELECT COUNT(DISTINCT Image) FROM Symbol").toInt(), 6);
    }

    // The casebook goes on telling of what was deleted, but nobody takes it for true.
    void deletedOnesAreCrossedOut()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(517);
        auto *const list = desk.Open<TfrmSymbolOverView>("miSymbol;mcOverView;-1:");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Lettiska."), qPrintable(printer.text));
        TZVdaModule &module = *desk.active->FindModule(miSymbol);
        ReadEntry before(DataRowID(1531)), after(DataRowID(1531));
        module.GetDataRowPreview(before);
        QCOMPARE(before.texts, QStringList({"Tolk", "Lettiska."}));
        Answers yes{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(list->TreeList->GetRowCount(), 0);
        module.GetDataRowPreview(after);
        const auto red = [](const QImage &picture) {
            int count = 0;
            for (int x = 0; x < picture.width(); ++x)
                for (int y = 0; y < picture.height(); ++y)
                    count += picture.pixelColor(x, y) == Look().warning;
            return count;
        };
        QCOMPARE(red(before.picture), 0);
        QVERIFY(red(after.picture) > 60);
    }
};

TEST_CLASS(TestSymbol)
#include "symbol.moc"
