#include "frames/atcpicker.h"
#include "controls/lists/treelist.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// The whole classification, 7,000 codes, is filtered at each key.
class BenchAtcPicker : public QObject {
    Q_OBJECT

private slots:
    void type_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("text");
        QTest::newRow("code") << "edtCode" << "B";
        QTest::newRow("description") << "edtDesc" << "substance";
    }
    void type()
    {
        QFETCH(const QString, field);
        QFETCH(const QString, text);
        CaseBooks desk;
        Store &store = desk.clinic.store;
        store.Begin(true);
        store.Run("DELETE FROM AtcCode");
        for (int i = 0; i < 7000; ++i)
            store.Insert("AtcCode", {{"AtcCode", QString("%1%2").arg(QChar('A' + i % 14)).arg(i, 6, 10, QChar('0'))},
                                     {"Description", QString("substance %1").arg(i)}});
        store.Commit();
        TfrmATC dialog(nullptr);
        dialog.SetServerName(desk.session.host);
        dialog.SetSession(desk.session.ticket);
        dialog.show();
        auto *const edit = dialog.findChild<QLineEdit *>(field);
        auto *const found = dialog.findChild<TZVTreeList *>("ZVDBGrid1");
        QTRY_COMPARE(found->GetRowCount(), 7000);
        QBENCHMARK {
            edit->setText(text);
            found->grab();
            edit->clear();
            found->grab();
        }
    }
};

TEST_CLASS(BenchAtcPicker)
#include "atcpicker.moc"
