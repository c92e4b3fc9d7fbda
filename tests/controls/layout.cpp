#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/style.h"
#include "core/base/amount.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
enum Kind : int { Regular, WhenNeeded };

struct Dose {
    QString drug, note, unit;
    double strength = 0;
    std::optional<int> count;
    UserID doctor;
    DateTime start;
    bool ongoing = false;
    Kind kind = Regular;
    bool operator==(const Dose &) const = default;
};

struct Sale {
    Amount fee;
    std::optional<Amount> limit;
    double units = 0;
};
}

class TestLayout : public QObject {
    Q_OBJECT

    Bind<Dose> bind_;
    std::unique_ptr<QWidget> form_;
    template<class W> W *Find(const char *name) { return form_->findChild<W *>(name); }

private slots:
    void init()
    {
        using namespace ui;
        bind_ = {};
        auto *unit = new QComboBox;
        unit->addItems({"mg", "ml"});
        auto *doctor = new QComboBox;
        doctor->setObjectName("cmbDoctor");
        doctor->addItem("Anna Berg", 7);
        doctor->addItem("Anna Berg", 8);
        form_.reset(page(
            group("Drug", bind_("edtDrug", "&Drug:", &Dose::drug), row(bind_("spnStrength", "Strength:", &Dose::strength), bind_(unit, "Unit:", &Dose::unit)),
                  row(bind_("edtCount", "Count:", &Dose::count), bind_("edtStart", "&Start:", &Dose::start)),
                  bind_("chkOngoing", "Until further notice", &Dose::ongoing),
                  row(bind_("rdoRegular", "Regular", &Dose::kind, Regular), bind_("rdoNeeded", "When needed", &Dose::kind, WhenNeeded))),
            bind_(doctor, "Doctor:", &Dose::doctor), bind_("memNote", "&Note:", &Dose::note)));
    }

    void tabLeavesAMemo()
    {
        form_->show();
        QVERIFY(QTest::qWaitForWindowActive(form_.get()));
        auto *const note = Find<QPlainTextEdit>("memNote");
        note->setFocus();
        QTest::keyClicks(note, "a");
        QTest::keyClick(note, Qt::Key_Tab);
        QVERIFY(!note->hasFocus());
        QCOMPARE(note->toPlainText(), "a");
    }

    void shownAndUntouchedIsUnchanged()
    {
        QLineEdit *drug = Find<QLineEdit>("edtDrug");
        ui::SetFieldSize(drug, 5);
        const Dose awkward{"Paracetamol\r\n500", "one\r\ntwo\u00a0three", "drops", 0.0625, {}, UserID(99), {}, true, Kind(7)};
        for (const Dose &dose : {Dose{}, awkward, Dose{}}) {
            bind_.Show(dose);
            Dose read = dose;
            bind_.Read(read);
            QCOMPARE(read, dose);
        }
        bind_.Show(awkward);
        QCOMPARE(Find<QDoubleSpinBox>("spnStrength")->value(), 0.0625);
        QVERIFY(drug->text().endsWith("500"));
        QVERIFY(!Find<QRadioButton>("rdoRegular")->isChecked());
    }

    void readsWhatTheUserChanged()
    {
        const Dose before{"Waran", "a\r\nb", "mg", 2.5, 1, UserID(7), DateTime(QDate(2024, 6, 14)), false, Regular};
        bind_.Show(before);
        int changes = 0;
        bind_.OnChanged(this, [&] { ++changes; });
        bind_.Show(before);
        QCOMPARE(changes, 0);
        Find<QLineEdit>("edtCount")->clear();
        Find<QComboBox>("cmbDoctor")->setCurrentIndex(1);       // a namesake
        QCOMPARE(changes, 2);
        Find<QLineEdit>("edtStart")->setText("2024-07-01");
        Find<QRadioButton>("rdoNeeded")->click();
        Find<QPlainTextEdit>("memNote")->setPlainText("new");
        Dose after = before;
        bind_.Read(after);
        QCOMPARE(after, (Dose{"Waran", "new", "mg", 2.5, {}, UserID(8), DateTime(QDate(2024, 7, 1)), false, WhenNeeded}));
        // Taken back again
        Find<QLineEdit>("edtCount")->setText("1");
        Find<QLineEdit>("edtStart")->setText("2024-06-14");
        Find<QComboBox>("cmbDoctor")->setCurrentIndex(0);
        Find<QRadioButton>("rdoRegular")->click();
        Find<QPlainTextEdit>("memNote")->setPlainText("a\nb");
        bind_.Read(after);
        QCOMPARE(after, before);
    }

    void whoeverChoosesANamesakeHasChangedTheFieldAndWhoLeavesHisOwnWordsHasNot()
    {
        QComboBox box;
        box.addItems({"Anna Berg", "Anna Berg", "Karin Ek"});
        box.setEditable(true);
        box.setCurrentIndex(0);
        ui::Changes watched;
        watched.Watch(&box);
        const QSignalSpy changes(&watched, &ui::Changes::Changed);
        box.setCurrentIndex(1);
        QCOMPARE(changes.size(), 1);
        box.setEditText("Karin Ek");
        QCOMPARE(changes.size(), 2);
        emit box.lineEdit()->editingFinished();
        QCOMPARE(box.currentIndex(), 2);
        QCOMPARE(changes.size(), 2);
    }

    void captionsLeadToTheirFields()
    {
        QLabel *caption = ui::CaptionOf(Find<QLineEdit>("edtStart"));
        QVERIFY(caption);
        QCOMPARE(caption->text(), "&Start:");
        Find<QLineEdit>("edtStart")->hide();
        QVERIFY(caption->isHidden());
        Find<QLineEdit>("edtStart")->show();
        QVERIFY(!caption->isHidden());
    }

    void amountsAndRoundNumbers()
    {
        Bind<Sale> bind;
        QWidget form;
        form.setLayout(ui::column(bind("edtFee", "Fee", &Sale::fee), bind("lblFee", "Fee", &Sale::fee), bind("edtLimit", "Limit", &Sale::limit),
                                  bind("edtUnits", "Units", &Sale::units)));
        const auto edit = [&](const char *name) { return form.findChild<QLineEdit *>(name); };
        Sale sale{.fee = Amount(1200.125), .units = -100000};
        bind.Show(sale);
        QCOMPARE(edit("edtFee")->text(), "1200,125");
        QCOMPARE(form.findChild<QLabel *>("lblFee")->text().simplified(), "1 200,12 kr");
        QCOMPARE(edit("edtLimit")->text(), "");
        QCOMPARE(edit("edtUnits")->text(), "-100000");
        edit("edtFee")->clear();
        QTest::keyClicks(edit("edtLimit"), "99.5");
        edit("edtUnits")->end(false);
        QTest::keyClicks(edit("edtUnits"), "0");
        bind.Read(sale);
        QVERIFY(!sale.fee && sale.limit == Amount(99.5));
        QCOMPARE(sale.units, -1000000);

        const Column<Sale> fee("fee", "Fee", 80, &Sale::fee), limit("limit", "Limit", 80, &Sale::limit);
        const Sale dear{.fee = Amount(10.5)}, cheap{.fee = Amount(9)};
        QCOMPARE(limit.text(sale).simplified(), "99,50 kr");
        QCOMPARE(fee.order({&dear, &cheap}), std::vector({1, 0}));
        QCOMPARE(fee.alignment, 1);
    }

    void aNumberStaysAsItWasTyped()
    {
        const QLocale region;
        const auto back = qScopeGuard([&] { QLocale::setDefault(region); });
        for (const char *const name : {"sv_SE", "da_DK", "en_GB"}) {       // in Danish 1.000 is a thousand
            QLocale::setDefault(QLocale(name));
            const QString point = QLocale().decimalPoint();
            QDialog dialog;
            auto *const packages = ui::MakeField<QSpinBox>("spnPackages");
            packages->setRange(5, 2000);
            auto *const weight = ui::MakeField<QDoubleSpinBox>("spnWeight");
            weight->setMaximum(999);
            auto *const hours = static_cast<QLineEdit *>(ui::MakeField("edtHours", {}, QMetaType::fromType<int>()));
            auto *const fee = static_cast<QLineEdit *>(ui::MakeField("edtFee", {}, QMetaType::fromType<Amount>()));
            auto *const other = new QLineEdit;
            dialog.setLayout(ui::column(ui::line("&Packages:", packages), ui::line("Weight", weight), ui::line("Hours", hours), ui::line("Fee", fee), other));
            dialog.show();
            QVERIFY(QTest::qWaitForWindowActive(&dialog));
            const std::tuple<QWidget *, const char *, QString, bool> cases[] = {
                {packages, "3", "3", false}, {packages, "12", "12", true}, {packages, "12000", "12000", false}, {packages, "2-3", "2-3", false},
                {packages, "1/2", "1/2", false}, {packages, "1.000", "1.000", false}, {packages, "12,5", "12,5", false}, {packages, "\b", "", false},
                {weight, "2.5", "2" + point + "50", true}, {weight, "2,5", "2" + point + "50", true}, {weight, "3500", "3500", false},
                {weight, "2.555", "2" + point + "555", false}, {hours, "25", "25", true}, {hours, "2,5", "2,5", false}, {hours, "2-3", "2-3", false},
                {fee, "99.5", "99.5", true}, {fee, "9x9", "9x9", false}, {fee, "1 250,5", "1250,5", true}, {fee, "2 30", "2 30", false},
            };
            for (const auto &[field, keys, text, fits] : cases) {
                field->setFocus();
                QMetaObject::invokeMethod(field, "selectAll");
                QTest::keyClicks(field, keys);
                other->setFocus();
                field->hide();
                field->show();
                QVERIFY2(field->property("text").toString() == text && field->property("fault").toBool() == !fits, keys);
                Answers answers;
                QVERIFY2(TypedField::Check(&dialog) == fits && field->hasFocus() == !fits, keys);
                QVERIFY2(fits || answers.texts.join("").contains(QRegularExpression("^(Packages|Weight|Hours|Fee): ")), keys);
                QTest::keyClicks(field, fits ? "" : "12");     // in its place
                QVERIFY2(TypedField::Check(&dialog), keys);
            }
            ui::SetMaximum(packages, 10);           // months in place of days
            QVERIFY(packages->text() == "12" && !packages->hasAcceptableInput());
            ui::SetMaximum(packages, 20);
            QCOMPARE(packages->value(), 12);
            packages->selectAll();
            QTest::keyClicks(packages, "30");
            packages->setMaximum(40);
            QVERIFY(TypedField::Check(&dialog) && packages->value() == 30);
        }
    }
};

TEST_CLASS(TestLayout)
#include "layout.moc"
