#include "frames/addresses/addresslist.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class BenchAddresses : public QObject {
    Q_OBJECT

private slots:
    // At most 100 ms a key in a register of 30,000.
    void narrowTheRegister_data()
    {
        QTest::addColumn<int>("option");
        QTest::addColumn<QString>("text");
        for (const auto &[name, option] : {std::pair("standard", 0), {"full text", 1}, {"GuthMatch", 2}})
            for (const char *const text : {"V", "Vårdcentral 187"})
                QTest::newRow(qPrintable(QString("%1, %2").arg(name, text))) << option << text;
    }
    void narrowTheRegister()
    {
        QFETCH(int, option);
        QFETCH(QString, text);
        SampleClinic clinic;
        SampleSession session(clinic);
        clinic.Run("INSERT INTO Address (AddressID, Name, NameFold, Address1, Active) WITH RECURSIVE n(i) AS (SELECT 170000 UNION ALL SELECT i + 1 FROM n WHERE i < 199999) "
                   "SELECT i, 'Vårdcentral ' || i, 'vårdcentral ' || i, 'Vägen ' || i, 1 FROM n");
        TZVAddressListFrame frame;
        frame.InitAddressList();
        frame.resize(900, 600);
        frame.show();
        frame.SetSearchOption(option);
        QBENCHMARK {
            frame.Search(text);
            QApplication::processEvents();
        }
        QVERIFY(frame.TreeList->GetRowCount() > 0);
    }
};

TEST_CLASS(BenchAddresses)
#include "addresses.moc"
