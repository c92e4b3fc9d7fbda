#include "frames/addresses/selectzip.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestSelectZip : public QObject {
    Q_OBJECT

private slots:
    void asksOnlyWhereSeveralPlacesShareTheCode()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVSelectZip zip{.ZipCode = "11111"};
        QVERIFY(zip.Lookup());
        QCOMPARE((QStringList{zip.City, zip.District, zip.State, zip.CityCode, zip.DistrictCode, zip.StateCode}),
                 QStringList({"Norrstad", "Centrum", "Norra länet", "0111", "01", "01"}));

        zip.ZipCode = "222 22";
        QStringList lines;
        AnswerDialog([&](QWidget &dialog) {
            auto *const list = dialog.findChild<QListWidget *>();
            lines << list->item(0)->text() << list->item(1)->text() << list->currentItem()->text();
            emit list->itemDoubleClicked((list->setCurrentRow(1), list->item(1)));
        });
        QVERIFY(zip.Lookup());
        QCOMPARE(zip.City, "Västerby");
        QCOMPARE(lines, QStringList({"222 22 Söderby Söderby Södra länet", "222 22 Västerby Västerby Södra länet", "222 22 Söderby Söderby Södra länet"}));
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        QVERIFY(!zip.Lookup());
        QCOMPARE(zip.City + zip.StateCode, "");
        zip.ZipCode = "999 99";
        QVERIFY(!zip.Lookup());
    }
};

TEST_CLASS(TestSelectZip)
#include "selectzip.moc"
