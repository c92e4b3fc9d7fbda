#include "frames/addresses/addresslist.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// At most 100 ms a key in a register of 30,000.
class BenchAddresses : public QObject {
    Q_OBJECT

    std::unique_ptr<SampleClinic> clinic_;
    std::unique_ptr<SampleSession> session_;
    std::unique_ptr<TZVAddressListFrame> frame_;

private slots:
    void initTestCase()
    {
        clinic_ = std::make_unique<SampleClinic>();
        session_ = std::make_unique<SampleSession>(*clinic_);
        clinic_->Run("INSERT INTO Address (AddressID, Name, NameFold, Address1, Active) WITH RECURSIVE n(i) AS (SELECT 170000 UNION ALL SELECT i + 1 FROM n WHERE i < 199999) "
                     "SELECT i, 'Vårdcentral ' || i, 'vårdcentral ' || i, 'Vägen ' || i, 1 FROM n");
    }
    void cleanupTestCase()
    {
        frame_.reset();
        session_.reset();
        clinic_.reset();
    }

    // It reads the register and shows all of it.
    void open()
    {
        QBENCHMARK {
            frame_ = std::make_unique<TZVAddressListFrame>();
            frame_->InitAddressList();
            frame_->resize(900, 600);
            frame_->show();
            QApplication::processEvents();
        }
    }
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
        frame_->SetSearchOption(option);
        QBENCHMARK {
            frame_->Search(text);
            QApplication::processEvents();
        }
        QVERIFY(frame_->TreeList->GetRowCount() > 0);
    }
};

TEST_CLASS(BenchAddresses)
#include "addresses.moc"
