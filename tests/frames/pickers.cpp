#include "controls/fields/termeditors.h"
#include "controls/lists/treelist.h"
#include "core/facade/diagnose.h"
#include "frames/framediagnosis.h"
#include "frames/selectcasebook.h"
#include "frames/selectusersdialog.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
Recordset Diagnoses(const QList<QVariantList> &rows)
{
    Recordset table(QList<FieldDef>{{"DataRowID", FieldType::Integer}, {"Code"}, {"Name"}, {"DataDate", FieldType::DateTime}});
    for (const QVariantList &row : rows)
        table.AddRow(row + QVariantList{QVariant::fromValue(DateTime(QDate(2024, 6, 1)))});
    return table;
}

PatientDiagnoses Some()
{
    return {.contact = Diagnoses({{1, " J45.9 ", " Astma "}, {2, "S72.0", "Fraktur"}}), .contactSub = Diagnoses({{2, "W01", "Fall"}, {3, "X", "Of another"}}),
            .chronic = Diagnoses({{3, "J45.0", "Astma"}}), .chronicSub = Diagnoses({{3, "T78.4", "Allergi"}})};
}

QString Items(const QComboBox &combo)
{
    QStringList texts;
    for (int i = 1; i < combo.count(); ++i)
        texts << combo.itemText(i);
    return texts.join('|');
}
}

class TestPickers : public QObject {
    Q_OBJECT

private slots:
    void aDiagnosisIsChosenWithItsOwnCode()
    {
        QWidget form;
        auto *const frame = new TFrameDiagnosis;
        (new QVBoxLayout(&form))->addWidget(frame);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        QComboBox &combo = *frame->ComboDiagnosis;
        const auto state = [&] { return QStringList{frame->EditDiagnosisCode->text(), combo.currentText(), frame->GetDiagnosisCode(), frame->GetDiagnosisText()}.join('|'); };

        // What an editor shows of a stored record outlasts the loading and the focus.
        frame->EditDiagnosisCode->setText("J46");
        combo.setEditText("Astma");
        frame->LoadDiagnoses(Some());
        QCOMPARE(Items(combo), "Chronic diagnoses|Astma|Allergi|Contact diagnoses|Astma|Fraktur|Fall");
        combo.setFocus();
        QTest::keyClick(&combo, Qt::Key_Return);
        frame->setFocus();
        QCOMPARE(state(), "J46|Astma||");

        QTest::keyClick(&combo, Qt::Key_Down);          // opens the list: the words are not those of an entry
        QTest::keyClick(combo.view(), Qt::Key_Escape);
        QCOMPARE(state(), "J46|Astma||");
        combo.clearEditText();
        QStringList states;
        for (int step = 0; step < 5; ++step) {
            QTest::keyClick(&combo, Qt::Key_Down);
            states << state();
        }
        QCOMPARE(states, QStringList({"|||", "J45.0|Astma|J45.0|Astma", "T78.4|Allergi|T78.4|Allergi", "|||", "J45.9|Astma|J45.9|Astma"}));
    }

    // Who types the surname of Bo Strand does not write to Siv.
    void enterTakesNobodyWhenAnotherNameIsTyped()
    {
        SampleClinic clinic;
        clinic.Run("UPDATE UserData SET Name = 'Bo Strandberg' WHERE Name = 'Lena Vik'");
        SampleSession session(clinic);
        TfrmSelectUsers dialog;
        dialog.show();
        auto *const users = dialog.findChild<QListWidget *>("lbUsers");
        for (const auto &[typed, chosen] : {std::pair("bo", "Bo Strand"), {"bo strand", "Bo Strand"}, {"strand", ""}, {"siv n", "Siv Norén"}}) {
            QTest::qWait(QApplication::keyboardInputInterval() + 50);           // another word begins
            QTest::keyClicks(users, typed);
            QCOMPARE(users->currentItem() ? users->currentItem()->text() : "", chosen);
        }
    }

    void theNameOfADiagnosisDoesNotStayBesideAnotherCode()
    {
        const QList<TPatDiaRec> known{{.code = "I10", .name = "Hypertoni"}, {.code = "J20", .name = "Bronkit"}, {.code = "J45.0", .name = "Astma"},
                                      {.code = "J45.9", .name = "Astma"}, {.code = "M54", .name = "Ont i ryggen"}, {.name = "Trött"}};
        // Typed over the code that stands there; in the end the name is that of the last column.
        const std::tuple<QString, QString, QString> cases[] = {
            {"Hypertoni", "I10", "Hypertoni"}, {"Hypertoni", "i10.9", "Hypertoni"}, {"Hypertoni", "", "Hypertoni"}, {"Hypertoni", "I20", ""},
            {"Hypertoni", "J20", ""}, {"Bronkit", "J20.9", "Bronkit"}, {"Astma", "J45.9", "Astma"}, {"Astma", "J45.1", ""}, {"Ont i ryggen", "M55", ""},
            {"Trött", "R53", "Trött"}, {"Flimmer", "R53", "Flimmer"}, {"", "I10", ""}};
        for (const bool isTyped : {false, true})
            for (const auto &[before, typed, after] : cases) {
                QLineEdit name;
                if (isTyped)
                    name.insert(before);
                else
                    name.setText(before);
                for (int letters = 0; letters <= typed.size(); ++letters)
                    ClearNameOfAnother(&name, typed.left(letters), known);
                QCOMPARE(std::tuple(typed, name.text()), std::tuple(typed, isTyped ? before : after));
            }
    }

    void norDoesItInAList()
    {
        TZVTreeList list;
        list.AddColumn("Code", 80).SetInput(CellInput::Text);
        list.AddColumn("Name", 200).SetInput(CellInput::Text);
        ClearNamesOfOthers(&list, 0, 1);
        TZVTreeListRow *const row = list.AddRow();
        list.show();
        const auto type = [&](int column, const char *text) {
            list.EditCell(row, column);
            QWidget *const cell = list.SubTreeList->indexWidget(list.SubTreeList->currentIndex());
            static_cast<QLineEdit *>(cell)->selectAll();
            QTest::keyClicks(cell, text);
            list.CommitCell();
            return row->GetText(1);
        };
        row->GetCell(0)->SetText("I10");
        row->GetCell(1)->SetText("Hypertoni");
        QCOMPARE(type(0, "I10.9"), "Hypertoni");
        QCOMPARE(type(0, "J45"), "");
        QCOMPARE(type(1, "Flimmer"), "Flimmer");
        QCOMPARE(type(0, "R53"), "Flimmer");
    }

    void theDialogOffersWhatTheServerKnows()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVParty party;
        session.Open(party, 720);
        clinic.Add(20, {{"Code", "J06.9"}, {"Name", "Förkylning"}, {"MainDia", true}}, 720);
        clinic.Add(20, {{"Code", "I10"}, {"Name", "Hypertoni"}, {"ChronicDia", true}}, 720);
        TFormGetPatDia dialog;
        dialog.LoadDiagnoses(PatientDiagnoses::Of(party, &IDiagnose::GetPatientDiagnoses));
        QCOMPARE(Items(*dialog.FrameDiagnosis1->ComboDiagnosis), "Chronic diagnoses|Hypertoni|Contact diagnoses|Förkylning");
        AnswerDialog([](QWidget &form) { QVERIFY(!Type(form, "EditDiagnosisCode", "X") && Type(form, "ComboDiagnosis", "Hypertoni") && Trigger(form, "ButtonOK")); });
        QCOMPARE(dialog.ShowModal(), mrOk);
        QCOMPARE(dialog.FrameDiagnosis1->GetDiagnosisCode(), "I10");
        for (const char *const heading : {"Chronic diagnoses", "[Choose from patient´s diagnoses]"}) {
            AnswerDialog([=](QWidget &form) { QVERIFY(Type(form, "ComboDiagnosis", heading) && !Trigger(form, "ButtonOK") && Trigger(form, "ButtonCancel")); });
            QCOMPARE(dialog.ShowModal(), mrCancel);
        }
    }

    void enterTakesThePresetCaseBookOrTheFirst()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const auto choose = [](int preset) {
            TfrmSelectCasebook dialog;
            dialog.SetCaseBookID(CaseBookID(preset));
            AnswerDialog([](QWidget &form) {
                QTest::keyClick(form.findChild<QListWidget *>(), Qt::Key_Return);
                if (form.isVisible())
                    form.close();
            });
            return dialog.ShowModal() == mrOk ? QString("%1 %2").arg(dialog.CaseBookID.value).arg(dialog.CaseBookName) : "none";
        };
        QCOMPARE(choose(9), "9 Barn");
        QCOMPARE(choose(99), "23 Akut");
        clinic.Run("DELETE FROM UnitJournalType WHERE UnitID = 3");
        QCOMPARE(choose(9), "none");
    }

    void usersAndOtherItemsAreSelectedOnce()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TfrmSelectUsers dialog;
        dialog.SetSelectMessage("The receiver %s is already in the list");
        dialog.SetSelectedUsers({{"Bo Strand", UserID(13)}});
        dialog.SetOnFillUsers([](TframeSelectUsers &frame) { frame.AddExtraItem("Rum 1", 13); });
        dialog.AddSelectedItem("Rum 2", 14);
        Answers answers;
        AnswerDialog([](QWidget &form) {
            auto *const users = form.findChild<QListWidget *>("lbUsers");
            for (const char *const name : {"Bo Strand", "Rum 1"}) {
                users->setCurrentItem(users->findItems(name, Qt::MatchExactly).value(0), QItemSelectionModel::ClearAndSelect);
                emit users->itemActivated(users->currentItem());
            }
            QVERIFY(Trigger(form, "btnOK"));
        });
        QCOMPARE(dialog.ShowModal(), mrOk);
        QStringList chosen;
        for (const TZVSelectItem &item : dialog.GetSelectedUsers())
            chosen << QString("%1 %2").arg(item.kind).arg(item.value);
        QCOMPARE(chosen, QStringList({"0 13", "1 14", "1 13"}));
        QCOMPARE(answers.texts, QStringList("The receiver Bo Strand is already in the list"));
        dialog.SetEditable(false);
        QVERIFY(!Trigger(dialog, "btnOK"));
    }
};

TEST_CLASS(TestPickers)
#include "pickers.moc"
