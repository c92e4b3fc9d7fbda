#include "modules/prescriptions/danish/prescdk_data.h"
#include "modules/prescriptions/medicationmodule.h"
#include "tests/support/prescint.h"
#include "tests/support/prescriber.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"

// What the prescriber is asked before a drug is saved, and what the patient takes then. It follows from where the line comes from, what the medication
// list says of its drug when the editor opens, what a colleague does while it is open, what is typed, and where the prescription goes.
namespace {
struct Country {
    const char *module;
    int moduleID, entryClass;
    bool hasForms;
};
constexpr Country sweden{"miPrescription", miPrescription, rcPrescSV, true}, denmark{"miPrescriptionDk", miPrescriptionDk, rcPrescDk, true},
    elsewhere{"miPresc", miPresc, rcPresc, false};

// By what each question or message says
const std::pair<char, QString> questions[] = {
    {'c', "has been changed since the list was read"},
    {'d', "has been discontinued since the list was read"},
    {'g', "is no longer on the medication list"},
    {'h', "which you may not read"},
    {'e', "which then ends"},
    {'f', "is not on the medication list as a current drug"},
    {'i', "Does the new prescription take its place"},
    {'o', "Type that here"},
    {'r', "has been replaced by another one"},
    {'t', "has been telephoned, the pharmacy goes on with it"},
};

// From: an entry of the list, a form, or what is copied onto a new one: a current drug, one that has ended, a line of a form. "told": the pharmacy hears of the
// form (by telephone, which reads out only what the list has, or on paper). "renewal alone": where there are no forms.
// List: the drug as it was prescribed (1 tablet, 20 mg), corrected (2 tablets), with another strength (40 mg), changed (2 tablets take its place; hidden:
// another unit keeps them private; far: behind 3 tablets), both (2 tablets beside it, of one origin: it belongs to another unit), split (the same, and that unit has changed its
// dosage to 3 tablets), stopped, prescribed anew (2 tablets), past its end, or unknown to the form (unlisted). With "+" a colleague does that while the editor is open.
// What follows when the drug stays as it is shown, then for "2 tabletter", "3 tabletter", "40 mg" and another name: what is asked (before "/" when the
// editor opens), and the list when all is answered by Yes. "(1)2": 1 tablet before, 2 now; "*" another strength, "'" another name; "!": nothing is saved.
// A single answer holds whatever is typed. In Denmark ("ended-dk") a drug past its end is still a current one.
struct Row {
    const char *from, *list, *follows;
};
constexpr Row table[] = {
    {"entry", "same ended", "1 2 3 1* 1'"},
    {"entry", "corrected", "2 2 3 2* 2'"},
    {"entry", "strength", "1* 2* 3* 1* 1*'"},
    {"entry", "changed", "(1)2 r:(2)2 r:(3)2 r:(1*)2 r:(1')2"},
    {"entry", "both", "1+2 2+2 3+2 1*+2 1'+2"},
    {"entry", "split", "(1)3+2 r:(2)3+2 r:(3)3+2 r:(1*)3+2 r:(1')3+2"},
    {"entry", "hidden", "(1) r:(2) r:(3) r:(1*) r:(1')"},
    {"entry", "stopped", "(1) (2) (3) (1*) (1')"},
    {"entry", "anew", "(1)2 (2)2 (3)2 (1*)2 (1')2"},
    {"entry", "+comment +corrected +ended", "E!"},
    {"entry", "+changed", "c!"},
    {"entry", "+stopped", "d!"},
    {"entry", "+hidden", "h!"},
    {"entry", "+deleted", "g!"},
    {"told entry", "same", "1 t:2 t:3 t:1* t:1'"},
    {"told entry", "corrected", "2 2 t:3 t:2* t:2'"},
    {"told entry", "strength", "1* t:2* t:3* 1* t:1*'"},
    {"told entry", "changed", "(1)2 rt:(2)2 rt:(3)2 rt:(1*)2 rt:(1')2"},
    {"told entry", "both", "1+2 t:2+2 t:3+2 t:1*+2 t:1'+2"},
    {"told entry", "split", "(1)3+2 rt:(2)3+2 rt:(3)3+2 rt:(1*)3+2 rt:(1')3+2"},
    {"told entry", "hidden", "(1) rt:(2) rt:(3) rt:(1*) rt:(1')"},
    {"told entry", "stopped", "(1) t:(2) t:(3) t:(1*) t:(1')"},
    {"told entry", "anew", "(1)2 t:(2)2 t:(3)2 t:(1*)2 t:(1')2"},
    {"told entry", "ended", "1 t:2 t:3 t:1* t:1'"},
    {"told entry", "+comment +ended", "E!"},
    {"told entry", "+corrected", "E!"},
    {"told entry", "+changed", "c!"},
    {"told entry", "+stopped", "d!"},
    {"told entry", "+hidden", "h!"},
    {"told entry", "+deleted", "g!"},
    {"form", "same ended +comment +ended", "1 (1)2 (1)3 (1)1* (1)1'"},
    {"form", "corrected +corrected", "2 2 e:(2)3 e:(2)1* e:(2)1'"},
    {"form", "strength", "1* e:(1*)2 e:(1*)3 1* e:(1*)1'"},
    {"form", "changed +changed", "(1)2 (1)2 e:(1)(2)3 e:(1)(2)1* e:(1)(2)1'"},
    {"form", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* (1)2+1'"},
    {"form", "split", "(1)3+2 e:(1)(3)2+2 (1)3+2 e:(1)(3)2+1* e:(1)(3)2+1'"},
    {"form", "anew", "(1)2 f:(1)2 f:(1)2 f:(1)2 f:(1)2"},
    {"form", "stopped +stopped", "(1) f:(1) f:(1) f:(1) f:(1)"},
    {"form", "hidden +hidden", "(1) h:(1) h:(1) h:(1) h:(1)"},
    {"form", "+deleted", "- f:- f:- f:- f:-"},
    {"form", "unlisted", "1 1 1 1 1"},
    {"told form", "same ended +comment +ended", "1 (1)2 (1)3 (1)1* (1)1'"},
    {"told form", "corrected +corrected", "f:2 2 e:(2)3 e:(2)1* e:(2)1'"},
    {"told form", "strength", "f:1* e:(1*)2 e:(1*)3 1* e:(1*)1'"},
    {"told form", "changed +changed", "f:(1)2 (1)2 e:(1)(2)3 e:(1)(2)1* e:(1)(2)1'"},
    {"told form", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* (1)2+1'"},
    {"told form", "split", "f:(1)3+2 e:(1)(3)2+2 (1)3+2 e:(1)(3)2+1* e:(1)(3)2+1'"},
    {"told form", "anew", "f:(1)2 f:(1)2 f:(1)2 f:(1)2 f:(1)2"},
    {"told form", "stopped +stopped", "f:(1) f:(1) f:(1) f:(1) f:(1)"},
    {"told form", "hidden +hidden", "h:(1) h:(1) h:(1) h:(1) h:(1)"},
    {"told form", "+deleted", "f:- f:- f:- f:- f:-"},
    {"told form", "unlisted", "1 1 1 1 1"},
    {"told telephone form", "same ended +comment +ended", "1 (1)2 (1)3 (1)1* (1)1'"},
    {"told telephone form", "corrected +corrected", "o! 2 e:(2)3 e:(2)1* e:(2)1'"},
    {"told telephone form", "strength", "o! e:(1*)2 e:(1*)3 1* e:(1*)1'"},
    {"told telephone form", "changed +changed", "o! (1)2 e:(1)(2)3 e:(1)(2)1* e:(1)(2)1'"},
    {"told telephone form", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* (1)2+1'"},
    {"told telephone form", "split", "o! e:(1)(3)2+2 (1)3+2 e:(1)(3)2+1* e:(1)(3)2+1'"},
    {"told telephone form", "stopped +stopped", "(1) d! d! d! d!"},
    {"told telephone form", "anew", "(1)2 d! d! d! d!"},
    {"told telephone form", "hidden +hidden", "(1) h! h! h! h!"},
    {"told telephone form", "+deleted", "- g! g! g! g!"},
    {"told telephone form", "unlisted", "1 1 1 1 1"},
    {"renewal", "same +comment", "1 (1)2 (1)3 (1)1* i:(1)1'"},
    {"renewal", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* i:(1)2+1'"},
    {"renewal", "split", "c!"},
    {"renewal", "corrected", "2 2 (2)3 (2)2* i:(2)2'"},
    {"renewal", "strength", "1* (1*)2* (1*)3* 1* i:(1*)1*'"},
    {"renewal", "changed +corrected +changed +ended", "c!"},
    {"renewal", "stopped anew +stopped", "d!"},
    {"renewal", "hidden +hidden", "h!"},
    {"renewal", "ended", "(1)1 (1)2 (1)3 (1)1* (1)1'"},
    {"renewal", "+deleted", "g!"},
    {"expired", "same +comment", "1 (1)2 (1)3 (1)1* i:(1)1'"},
    {"expired", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* i:(1)2+1'"},
    {"expired", "split", "e/(1)(3)2+1 e/(1)(3)2+2 e/(1)3+2 e/(1)(3)2+1* e/i:(1)(3)2+1'"},
    {"expired", "corrected", "2 2 (2)3 (2)2* i:(2)2'"},
    {"expired", "strength", "1* (1*)2* (1*)3* 1* i:(1*)1*'"},
    {"expired", "changed anew", "e/(1)(2)1 e/(1)2 e/(1)(2)3 e/(1)(2)1* e/i:(1)(2)1'"},
    {"expired", "stopped", "(1)1 (1)2 (1)3 (1)1* (1)1'"},
    {"expired", "ended", "1+1 1+2 1+3 1+1* 1+1'"},
    {"expired", "+corrected +changed +ended", "c!"},
    {"expired", "+stopped", "d!"},
    {"expired", "hidden far +hidden", "h!"},
    {"expired", "+deleted", "g!"},
    {"line", "same +comment", "1 (1)2 (1)3 (1)1* i:(1)1'"},
    {"line", "both", "1+2 (1)2+2 (1)2+3 (1)2+1* i:(1)2+1'"},
    {"line", "split", "e/(1)(3)2+1 e/(1)(3)2+2 e/(1)3+2 e/(1)(3)2+1* e/i:(1)(3)2+1'"},
    {"line", "corrected", "e/(2)1 e/2 e/(2)3 e/(2)1* e/i:(2)1'"},
    {"line", "strength", "e/(1*)1 e/(1*)2 e/(1*)3 e/1* e/i:(1*)1'"},
    {"line", "changed anew", "e/(1)(2)1 e/(1)2 e/(1)(2)3 e/(1)(2)1* e/i:(1)(2)1'"},
    {"line", "stopped", "f/(1)1 f/(1)2 f/(1)3 f/(1)1* f/(1)1'"},
    {"line", "ended", "1+1 1+2 1+3 1+1* 1+1'"},
    {"line", "+corrected +changed +ended", "c!"},
    {"line", "+stopped", "d!"},
    {"line", "hidden far +hidden", "h!"},
    {"line", "+deleted", "g!"},
    {"line", "ended-dk", "(1)1 (1)2 (1)3 (1)1* (1)1'"},
    {"renewal alone", "same +comment", "(1)1 i:(1)2 i:(1)3 i:(1)1* i:(1)1'"},
    {"renewal alone", "both", "(1)2+1 i:(1)2+2 i:(1)2+3 i:(1)2+1* i:(1)2+1'"},
    {"renewal alone", "split", "f/i:(1)(3)2+1 f/i:(1)(3)2+2 f/(1)(3)2+3 f/i:(1)(3)2+1* f/i:(1)(3)2+1'"},
    {"renewal alone", "corrected", "(2)2 (2)2 i:(2)3 i:(2)2* i:(2)2'"},
    {"renewal alone", "strength", "(1*)1* i:(1*)2* i:(1*)3* (1*)1* i:(1*)1*'"},
    {"renewal alone", "changed", "f/i:(1)(2)1 f/(1)(2)2 f/i:(1)(2)3 f/i:(1)(2)1* f/i:(1)(2)1'"},
    {"renewal alone", "stopped", "f/(1)1 f/(1)2 f/(1)3 f/(1)1* f/(1)1'"},
    {"renewal alone", "anew", "f/(1)2+1 f/(1)2+2 f/(1)2+3 f/(1)2+1* f/(1)2+1'"},
    {"renewal alone", "ended +ended", "1+1 1+2 1+3 1+1* 1+1'"},
    {"renewal alone", "+corrected", "fi:(2)1 (2)2 fi:(2)3 fi:(2)1* fi:(2)1'"},
    {"renewal alone", "+changed", "fi:(1)(2)1 (1)(2)2 fi:(1)(2)3 fi:(1)(2)1* fi:(1)(2)1'"},
    {"renewal alone", "+stopped", "f:(1)1 f:(1)2 f:(1)3 f:(1)1* f:(1)1'"},
    {"renewal alone", "hidden far +hidden", "h!"},
    {"renewal alone", "+deleted", "f:1 f:2 f:3 f:1* f:1'"},
};

QStringList Follows(const QString &from, const QString &list)
{
    const auto row = std::ranges::find_if(table, [&](const Row &row) { return from == row.from && QString(row.list).split(' ').contains(list); });
    return row == std::end(table) ? QStringList() : QString(row->follows).split(' ');
}

class Desk : public Prescriber {
public:
    explicit Desk(const Country &country) : country_(country)
    {
        TZVPrescSettings settings;
        settings.remindNoDiagnosis = settings.savePrint = false;
        settings.Save();
        Show(516);
    }

    QString Try(const QString &from, const QString &list, const QString &typed)
    {
        const QString editors = from.section(' ', 0, 0) == "renewal" ? "renewal" : from.section(' ', -1);
        const bool isStored = editors == "entry" || editors == "form", isTold = from.startsWith("told");
        drug_ = QString("Prov%1").arg(++count_);
        entry_ = AddEntry("1 tablett");
        const QString told = country_.moduleID == miPrescription ? "T" : "P";
        const DataRowID form = country_.hasForms ? MakeForm(isTold ? told : "N") : DataRowID();
        if (!list.startsWith('+'))
            Change(list);
        asked_.clear();
        agrees_ = true;
        givesPaper_ = isTold;
        const Answerer former = SetAnswerer([this](const Question &question) { return Answer(question); });
        TZVFrame *editor = nullptr;
        const auto end = qScopeGuard([&] {
            if (editor)
                editor->CloseFrame();
            SetAnswerer(former);
            clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID >= ?", {entry_});
        });
        editor = isStored ? Open<TZVFrame>(QString("%1;mcEdit;vsEdit:%2:Edit").arg(country_.module).arg((editors == "form" ? form : entry_).value))
                          : Copy(editors, form);
        if (!editor || !editor->findChild<TZVTreeList *>("TreeListDrugArt")->GetRowCount())
            return asked_ + '!';
        if (!isStored && country_.hasForms)
            Type(*editor, "cmbOutput", "None");
        if (list.startsWith('+'))
            Change(list.mid(1));
        QWidget &line = PageInFront(*editor);
        Type(line, "memComment", "x");
        const char *const dosage = line.findChild<QWidget *>("memDosage") ? "memDosage" : "edtDosage";
        if (!typed.isEmpty() && !Type(line, typed.endsWith("mg") ? "edtStrength" : typed == "Annat" ? "edtName" : dosage, typed))
            return "not typed";

        // Whoever does not agree has stored nothing.
        const QString atOpening = asked_.isEmpty() ? QString() : std::exchange(asked_, {}) + '/', before = Taken();
        agrees_ = false;
        bool isSaved = Save(*editor);
        if (!isSaved && Taken() != before)
            return "stored";
        if (!isSaved) {
            asked_.clear();
            agrees_ = true;
            isSaved = Save(*editor);
        }
        return atOpening + asked_ + (isSaved ? (asked_.isEmpty() ? "" : ":") + Taken() : "!");
    }

private:
    MedicationModule &Module() { return static_cast<MedicationModule &>(*active->GetParty()->FindModule(country_.moduleID)); }
    DataRowID AddEntry(const QString &dosage, DataRowID former = {})
    {
        const QDate day(2024, 5, 6);
        QVariantMap fields{{"DataDate", day}, {"Name", drug_}, {"Strength", "20 mg"}, {"Form", "tablett"}, {"Dosage", dosage}, {"StartDate", day}};
        if (former)
            fields["ChangesDataRowID"] = former.value;
        if (former && country_.hasForms)
            fields["OriginDataRowID"] = former.value;
        return clinic.Add(country_.entryClass, fields, 516);
    }
    DataRowID MakeForm(const QString &delivery)
    {
        RecordRows form = Module().GetForm({}, -1);
        Module().WriteHead(form);
        form.Set("DeliveryType", delivery);
        form.Post();
        Recordset &line = form.children[0], &package = form.children[1];
        line.Append();
        for (const auto &[field, value] : std::initializer_list<std::pair<const char *, QString>>{
                 {"Name", drug_}, {"Strength", "20 mg"}, {"Form", "tablett"}, {"Dosage", "1 tablett"}})
            line.Set(field, value);
        line.Set("SortOrder", 1);
        line.Set("PrescDataRowID", entry_);
        line.Set("Iteration", 1);
        if (line.HasField(u"ValidPeriod"))
            line.Set("ValidPeriod", QDate(2025, 1, 1));
        line.Post();
        package.Append();
        package.Set("SortOrder", 1);
        package.Set("ArticleNo", "1");
        package.Set("Quantity", 1);
        package.Post();
        return Module().SaveRows(form);
    }
    void Change(const QString &how)
    {
        const auto correct = [&](const char *field, const QVariant &value) {
            RecordRows row = Module().GetRow(entry_);
            row.Set(field, value);
            row.Post();
            Module().SaveRows(row);
        };
        if (how == "comment")
            correct("Comment", "Till maten");
        else if (how == "corrected")
            correct("Dosage", "2 tabletter");
        else if (how == "strength")
            correct("Strength", "40 mg");
        else if (how == "ended")
            correct("EndDate", QVariant::fromValue(DateTime(QDate(2024, 6, 1))));
        else if (how == "deleted")
            clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {entry_});
        else if (how == "unlisted")
            for (const char *const table : {"PrescSVFormLine", "PrescDkSetLine"})
                clinic.Run(QString("UPDATE %1 SET PrescDataRowID = NULL WHERE PrescDataRowID = ?").arg(table), {entry_});
        else if (how == "stopped" || how == "anew")
            clinic.Run("UPDATE DataRow SET CancelDataRowID = DataRowID WHERE DataRowID = ?", {entry_});
        if (how == "changed")
            AddEntry("2 tabletter", entry_);
        if (how == "split")
            AddEntry("3 tabletter", entry_);
        if (how == "both" || how == "split")
            for (const DataRowID beside = AddEntry("2 tabletter", entry_); const char *const table : {"PrescSV", "PrescDk", "Presc"})
                clinic.Run(QString("UPDATE %1 SET ChangesDataRowID = NULL WHERE DataRowID = ?").arg(table), {beside});
        else if (how == "hidden" || how == "far")
            clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = ? WHERE DataRowID = ?",
                       {true, AddEntry("2 tabletter", how == "far" ? AddEntry("3 tabletter", entry_) : entry_)});
        else if (how == "anew")
            AddEntry("2 tabletter");
    }
    TZVFrame *Copy(const QString &from, DataRowID form)
    {
        const bool isLine = from == "line";
        Module().CopyList = {{isLine ? form : entry_, isLine ? 1 : -1, isLine ? "F" : from == "renewal" ? "A" : "E"}};
        return Open<TZVFrame>(QString(country_.module) + ";mcNew;vsNew:-1:NewFormCopy");
    }
    bool Save(TZVFrame &editor)
    {
        try {
            return editor.Save();
        } catch (const std::exception &) {
            asked_ += 'E';
            return false;
        }
    }
    TModalResult Answer(const Question &question)
    {
        for (const auto &[letter, text] : questions)
            if (question.text.contains(text)) {
                asked_ += letter;
                return !agrees_ ? question.Harmless() : question.buttons & mbYes ? mrYes : mrOk;
            }
        if (question.text.contains("print modified"))
            return givesPaper_ ? mrYes : mrNo;
        if (question.text.contains("close without") || question.text.contains("same as previous patient"))
            return mrYes;
        if (question.text.startsWith("Former prescriptions on paper"))          // is no question
            return mrOk;
        asked_ += '<' + question.text + '>';
        return mrOk;
    }
    // Former entries stand in brackets.
    QString Taken()
    {
        QStringList told;
        auto entries = KnownOfRows<PrescEntry>(Module().GetRows());
        std::ranges::sort(entries, {}, &PrescEntry::id);
        for (const PrescEntry &entry : entries)
            if (entry.id.value >= entry_.value)
                told << QString(entry.IsStopped() ? "(%1%2%3)" : "%1%2%3")
                            .arg(entry.dosage.left(1), entry.strength == "20 mg" ? "" : "*", entry.name == drug_ ? "" : "'");
        return told.isEmpty() ? "-" : told.join('+').replace(")+", ")");
    }

    const Country &country_;
    int count_ = 0;
    QString drug_, asked_;
    DataRowID entry_;
    bool agrees_ = true, givesPaper_ = false;
};
}

class TestMedicationQuestions : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescData>();
        RegisterModuleDataClass<TZVPrescriptionDkData>();
    }

    void followTheTable_data()
    {
        QTest::addColumn<const Country *>("country");
        QTest::addColumn<QString>("from");
        const auto add = [](const Country &country, const QStringList &lines) {
            for (const QString &from : lines)
                QTest::addRow("%s, %s", country.module, qPrintable(from)) << &country << from;
        };
        add(sweden, {"entry", "told entry", "form", "told telephone form", "renewal", "expired", "line"});
        add(denmark, {"entry", "form", "told form", "renewal", "line"});
        add(elsewhere, {"entry", "renewal alone"});
    }
    void followTheTable()
    {
        QFETCH(const Country *, country);
        QFETCH(const QString, from);
        const TestPrinter printer;
        QTimer confirming;
        connect(&confirming, &QTimer::timeout, this, [] {
            if (QWidget *const dialog = QApplication::activeModalWidget())
                Trigger(*dialog, "btnOk") || Trigger(*dialog, "btnOK");
        });
        confirming.start(5);
        Desk desk(*country);
        QStringList wrong;
        QStringList lists{"same", "corrected", "strength", "changed", "both", "split", "hidden", "stopped", "anew", "ended",
                          "+comment", "+corrected", "+changed", "+ended", "+hidden", "+stopped", "+deleted"};
        if (from.endsWith("form"))
            lists << "unlisted";
        else if (!from.endsWith("entry") && from != "renewal")
            lists << "far";
        for (const QString &list : lists) {
            const bool isDanish = country == &denmark;          // where a drug that has ended is a current one
            const QStringList expected = Follows(from, isDanish && list == "ended" && from == "line" ? "ended-dk" : list);
            const QStringList typed{"", "2 tabletter", "3 tabletter", "40 mg", "Annat"};
            for (int i = 0; i < std::max(1, int(expected.size())); i += isDanish ? 2 : 1)           // the rest follows by the same code
                if (const QString follows = desk.Try(from, list, typed[i]); follows != expected.value(i))
                    wrong << QString("%1, typed \"%2\": %3 in place of %4").arg(list, typed[i], follows, expected.value(i));
        }
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join('\n')));
    }
};

TEST_CLASS(TestMedicationQuestions)
#include "medicationquestions.moc"
