#include "core/base/clinicclock.h"
#include "tests/support/pharmacy.h"
#include "tests/support/run/run.h"

namespace {
QString WithoutDay(QString drugs)
{
    return drugs.replace('\n', ", ").remove(QRegularExpression("\\d{4}-\\d\\d-\\d\\d( \\d\\d:\\d\\d)?, "));
}

// The patient takes both drugs.
struct Lists : Pharmacy {
    Lists()
    {
        Take(0, "1x3");
        Take(1, "1x1");
    }
    void SendAndFetch()
    {
        Send();
        QVERIFY(!network.Fetch().isEmpty());
    }
    // Of each form that is still to be telephoned, what its first drug and its second are: read out, changed, or elsewhere; and how the pharmacy still has it
    QString ToTelephone() const
    {
        QStringList forms;
        for (Recordset waiting = calls->GetWatchList(anna, north); !waiting.Eof(); waiting.Next()) {
            const auto id = waiting.Get<DataRowID>("DataRowID");
            Recordset notes = calls->GetStoppedDrugs(anna, id);
            QString said;
            for (Recordset lines = calls->GetPrescription(anna, id)[1]; !lines.Eof(); lines.Next()) {
                const bool isNoted = notes.Locate("DataRowID", lines.Int("PrescDataRowID"));
                said += !isNoted || notes.Bool("IsReadOut") ? 'r' : notes.Bool("IsInAnother") ? 'e' : 'c';
                said += isNoted ? notes.Text("Former") + notes.Text("ToBeCorrected") + (notes.Text("ToBeCorrected").isEmpty() ? "" : "!")
                                    + (notes.Bool("MayHaveLeft") ? "?" : "") : QString();
            }
            forms << said;
        }
        return WithoutDay(forms.join(' '));
    }
    void TakeBack(int drug)
    {
        Recordset entry = drugs->GetPrescription(anna, taken[drug]);
        entry.Delete();
        drugs->SavePrescription(anna, entry);
        taken[drug] = former;
    }
    QString ToSend() const
    {
        QStringList open;
        for (Recordset rows = messages->GetOwnRowsToSend(anna); !rows.Eof(); rows.Next()) {
            const Sent sent = sender->GetSentVersions(anna, rows.Get<DataRowID>("DataRowID"));
            const QString given = sent.given.section(" (", 0, 0);
            QStringList texts{given.isEmpty() ? "" : given + " already", rows.Text("Open")};
            texts.removeAll("");
            open << (!texts.isEmpty() ? texts.join("; ") : sent.sentSince.isEmpty() ? "corrects" : "asks");
        }
        return open.join(" | ");
    }
};
}

class TestTelephoneList : public QObject {
    Q_OBJECT

private slots:
    // Drugs: D and L change the dosage of Dolprov and of Lipiprov, K takes the former back, G gives Dolprov in another strength. I: what was prescribed has expired.
    // E writes both on an e-prescription and sends it, B writes the last one anew, V with Dolprov alone. A writes one that is only to be sent, N opens and saves it,
    // which asks again, and U takes that back. H hides the last one from her, as another unit's own.
    // T writes both on a telephone form, and P on paper; W writes the first of these anew, Y with Lipiprov alone. S is a telephone form with Dolprov in its former
    // dosage, M one with Dolprov and a drug that stands on no list. O is the call: the first telephone form is marked as done. X deletes the last form.
    // Messages: F fetches the last one, R refuses and C cancels it. Z: the folder falls silent, or answers. <: the next desk has a clock that is five minutes behind.
    // Then: what is to be telephoned, what is to be sent, and whether the pharmacy has Dolprov otherwise than the patient takes it (!: until a correction has left).
    void aDrugIsReadOutOnceAndIsNotForgotten_data()
    {
        QTest::addColumn<QString>("toTelephone");
        QTest::addColumn<QString>("toSend");
        QTest::addColumn<bool>("hasFormer");
        const auto row = [](const char *steps, const char *toTelephone, const char *toSend = "", bool hasFormer = false) {
            QTest::newRow(steps) << toTelephone << toSend << hasFormer;
        };
        // What was changed before the call nobody has read out; afterwards the pharmacy has it.
        row("ETD", "cr", "Dolprov");
        row("ETDK", "rr");
        row("ETDO", "", "Dolprov | Dolprov");
        row("TDO", "", "Dolprov");
        row("TDOK", "", "Dolprov");
        row("TDOO", "", "Dolprov");
        row("TDOW", "rr");
        row("TDOV", "");
        row("ETOD", "", "", true);
        row("ETODK", "");
        row("ETDOWO", "");
        row("ETDOE", "");
        // What had left before he wrote the form told nothing of it. Nor does what leaves later in the former dosage.
        row("EFTDO", "", "Dolprov", true);
        row("VZDAUFZN", "", "Dolprov | Dolprov, Lipiprov", true);
        // While the folder was silent the pharmacy has got both, one of them in the former dosage.
        row("EZDFZ", "", "Dolprov", true);
        // A former one had left, though it was called back, and somebody is to telephone the drugs.
        row("EZT", "r?r?");
        row("EZTFZ", "ee");
        row("EZTFZO", "");
        row("EZTFZR", "rr");
        row("EFDBZLTFZO", "");
        row("EZTFZOR", "", "Dolprov, Lipiprov | Dolprov, Lipiprov");
        row("EZTFZDW", "rDolprov (Apoteket Norr, 1x3)e", "", true);
        // A refused correction gives no more than the pharmacy has by the form, whatever has given its drugs since.
        row("EFBFR", "", "corrects");
        row("EFBFRP", "", "corrects");
        row("EFBFRT", "rr", "corrects");
        row("EFPBFR", "", "corrects");
        row("EFBTFR", "rr", "corrects");
        // Also when he has opened and saved it since, or a colleague has.
        row("EAFZZ", "", "asks");
        row("ENFZZ", "", "corrects");
        row("EAFZZN", "", "asks");
        row("EAUFZZN", "", "asks");
        // Nobody prescribes a drug anew which the pharmacy has by it.
        row("EFBFRPY", "", "corrects");
        row("EFIBFRPY", "", "Dolprov");
        // Nor does a newer prescription leave unasked when the old paper was written anew in its dosage.
        row("PDAW", "", "Lipiprov");
        // A drug that was taken off the form, and is there again, the patient gets since then.
        row("PYAW", "", "Lipiprov");
        row("APY", "", "Dolprov");      // nor does the former paper give it any more
        row("EFPVFAB", "", "Dolprov");
        // Nor when an old e-prescription was corrected to its dosage.
        row("EFDABF", "", "Lipiprov");
        row("EFDTBFZZ", "er");
        row("EFDTBFO", "");
        // What a renewal has taken the place of does not come back when that is corrected.
        row("EEFBFZZ", "");
        // What is sent, printed or telephoned later takes the place of what still waits.
        row("TE", "ee");
        row("E<T", "rr");
        row("EFITBFZZ", "ee");
        row("TEF", "ee");
        row("TEFB", "ee");
        row("TEC", "rr");
        row("TEX", "rr");
        row("TEFR", "rr", "Dolprov, Lipiprov");
        row("TT", "ee rr");
        row("TTYW", "ee rr");
        row("TTX", "rr");
        row("TP", "ee");
        row("TTD", "ce cr");
        row("TEO", "");
        row("TEOC", "", "Dolprov, Lipiprov");
        // Whichever is done first takes the place of the other one.
        row("TEL", "rc", "Dolprov, Lipiprov");
        row("TELO", "", "Lipiprov | Lipiprov");
        row("TEFRO", "");
        // A new dosage that was taken back can have been the renewal of the former one.
        row("EFDEK", "", "Dolprov already; Lipiprov");
        row("EFDEFAK", "", "Dolprov already; Lipiprov", true);
        row("EFDEFBK", "", "Dolprov already", true);
        row("EFDEFBFRK", "", "Dolprov already", true);
        row("AUDEK", "", "Dolprov, Lipiprov");
        // What nobody has sent, and nobody is to send any more, takes the place of nothing.
        row("TA", "rr", "Dolprov, Lipiprov");
        row("TAU", "rr");
        row("ELAU", "", "Dolprov, Lipiprov");
        // Another program may have sent it, unless it waits on "To send" here, or was sent and called back.
        row("AUD", "", "", true);
        row("AD", "", "Dolprov, Lipiprov");
        row("ECD", "");
        // An old form that is written anew in a newer dosage is later than what was sent in the former one.
        row("TEDW", "rr", "Lipiprov");
        row("TEDWO", "");
        row("TEFDW", "rDolprov (Apoteket Norr, 1x3)e", "", true);
        row("TPDW", "re");
        row("TEDEW", "ee");
        row("TEDVW", "er");
        row("TEDVWFR", "rr", "asks");
        row("TEDWODVF", "", "", true);
        // What the patient takes otherwise has taken the place of nothing.
        row("TDEFK", "rDolprov (Apoteket Norr, 1x4)e", "", true);
        row("TDPK", "re");
        row("VDVS", "c");
        row("DSTO", "c");
        row("PEDVW", "");
        // What was telephoned the pharmacy has, also when its form is written anew or deleted, until it hears of the change.
        row("TOW", "rr");
        row("TODW", "rDolprov (Apoteket Norr, 1x3)r", "", true);
        row("TODWE", "eDolprov (Apoteket Norr, 1x3)e", "", true);
        row("TODWEO", "", "", true);
        row("TODWX", "", "", true);
        row("TODWO", "");
        row("ETOWX", "", "Dolprov, Lipiprov", true);
        row("ATOX", "", "Dolprov, Lipiprov", true);
        row("TEFX", "rDolprov (Apoteket Norr, deleted, 1x3)rLipiprov (Apoteket Norr, deleted, 1x1)", "", true);
        // What was not read out is still to be given, unless somebody has taken it off the form. A correction of what the pharmacy had before brings it no sooner.
        row("EFTBFDOKL", "", "Dolprov");
        row("TDLOYLO", "", "Lipiprov");
        row("EFNPD", "", "Dolprov", true);
        row("MO", "");
        // Who telephones a drug hears what the pharmacy has otherwise, if he may read that.
        row("EFDTD", "cDolprov (Apoteket Norr, 1x3)r", "", true);
        row("EFDTOW", "rDolprov (Apoteket Norr, 1x3)r", "", true);
        row("EFDBCT", "rDolprov (Apoteket Norr, 1x3)r", "", true);
        row("EFDZBT", "rDolprov (Apoteket Norr, 1x3)!r", "", true);
        row("EFHDT", "rr");
        row("EFGT", "rDolprov (Apoteket Norr, 1x3)r", "", true);
        row("EFEFHD", "", "", true);
        // The second call of a form told the pharmacy another dosage than the first, so the first one counts no more.
        row("DSKTODWOK", "rDolprov (Apoteket Norr, 1x5)", "", true);
    }
    void aDrugIsReadOutOnceAndIsNotForgotten()
    {
        QFETCH(QString, toTelephone);
        QFETCH(QString, toSend);
        QFETCH(bool, hasFormer);
        Lists clinic;
        DataRowID byHand, sent;
        char way = 0;
        int dose = 3, otherDose = 1;
        for (const char *step = QTest::currentDataTag(); *step; ++step) {
            SetNow(DateTime(Now().Value() + 1 / 86400.0));
            switch (*step) {
            case 'E':
                clinic.Write({}, 'E');
                clinic.Send();
                sent = clinic.form;
                break;
            case 'V':
                clinic.Write(sent, 'E', {clinic.taken[0]});
                clinic.Send();
                break;
            case 'B':
                clinic.Write(sent, 'E');
                clinic.Send();
                break;
            case 'Z':
                QVERIFY(clinic.network.SetSilent(!clinic.network.IsSilent()));
                clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {});          // which looks into it
                break;
            case '<': SetNow(Now().AddMinutes(-5)); break;
            case 'S': clinic.Write({}, 'T', {clinic.former}); break;
            case 'M':
                clinic.Write({}, 'T', {clinic.taken[0], {}});
                byHand = clinic.form, way = 'T';
                break;
            case 'A':
                clinic.Write({}, 'E');
                clinic.Ask("Prescription");
                break;
            case 'N': clinic.Ask("Not sent yet"); break;
            case 'U': clinic.Ask({}); break;
            case 'T':
            case 'P':
                clinic.Write({}, *step);
                if (!byHand)
                    byHand = clinic.form, way = *step;
                break;
            case 'W': clinic.Write(byHand, way); break;
            case 'Y': clinic.Write(byHand, way, {clinic.taken[1]}); break;
            case 'D': clinic.Take(0, QString("1x%1").arg(++dose)); break;
            case 'H': clinic.Run("UPDATE DataRow SET Private = 1, OwnerID = 18, UnitID = 4 WHERE DataRowID = ?", {sent}); break;
            case 'G': clinic.Take(0, QString("1x%1").arg(dose), "500 mg"); break;
            case 'L': clinic.Take(1, QString("1x%1").arg(++otherDose)); break;
            case 'I': clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(Today().AddDays(-1)))}); break;
            case 'K': clinic.TakeBack(0); break;
            case 'C': clinic.messages->CancelOutMessage(clinic.anna, clinic.message); break;
            case 'F': QVERIFY(!clinic.network.Fetch().isEmpty()); break;
            case 'R':
                clinic.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>"
                    + clinic.Value("SELECT MsgID FROM MessageOut WHERE MsgOutID = ?", {clinic.message}).toString() + "</OrgMessageID>", {},
                    clinic.Value("SELECT EID FROM Address WHERE AddressID = 7").toString()));
                clinic.messages->GetInbox(clinic.anna, Now(), Now(), "UPR");
                break;
            case 'X': {
                IPrescSV::Form form = clinic.drugs->GetPrescriptionForm(clinic.anna, clinic.form);
                form[0].Delete();
                clinic.drugs->SavePrescriptionForm(clinic.anna, form[0], form[1], form[2]);
                break;
            }
            case 'O': clinic.calls->SetPrescriptionReady(clinic.anna, byHand); break;
            }
        }
        QCOMPARE(clinic.ToTelephone() + "; " + clinic.ToSend(), toTelephone + "; " + toSend);
        const SentDrug drug = clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {});
        QCOMPARE(!(drug.former.there + drug.former.toBeCorrected).isEmpty(), hasFormer);
        QCOMPARE(!drug.former.toTelephone.isEmpty(), (' ' + toTelephone).contains(" c"));
    }

    // As long as the pharmacy has the form he is not asked.
    void whoSendsAgainWhatCameBackIsAskedAboutACall()
    {
        Lists clinic;
        const auto write = [&](DataRowID changed, char way) {
            SetNow(Now().AddMinutes(1));
            clinic.Write(changed, way);
            if (way == 'E')
                clinic.Send();
            return clinic.form;
        };
        const DataRowID form = write({}, 'E');
        QVERIFY(!clinic.network.Fetch().isEmpty());
        write({}, 'T');
        const auto since = [&] { return clinic.sender->GetSentVersions(clinic.anna, form).sentSince; };
        QCOMPARE(since(), "");
        clinic.Take(0, "1x4");
        write(form, 'E');
        write({}, 'T');
        clinic.messages->CancelOutMessage(clinic.anna, clinic.message);
        QCOMPARE(since(), "Dolprov");           // it has the other one as he takes it
    }

    void aTelephoneFormIsNotSentWhateverIsTypedThere()
    {
        for (const char way : {'E', 'T'}) {
            Lists clinic;
            clinic.Write({}, way, {clinic.taken[0], {}});
            clinic.Take(0, "1x4");
            QCOMPARE(clinic.sender->GetSentVersions(clinic.anna, clinic.form).canBePutRight, way == 'E');
        }
    }

    // It gives no more of the drug.
    void aRenewalIsStillToBeSentWhenTheTermsOfTheFormerFormAreCorrected()
    {
        for (const char *const field : {"Benefit", "Substitute"}) {
            Lists clinic;
            clinic.Write({}, 'E');
            const DataRowID older = clinic.form;
            IPrescSV::Form written = clinic.drugs->GetPrescriptionForm(clinic.anna, older);
            written[2].Append();
            written[2].Set("SortOrder", 1);
            written[2].Post();
            clinic.drugs->SavePrescriptionForm(clinic.anna, written[0], written[1], written[2]);
            clinic.SendAndFetch();
            SetNow(Now().AddMinutes(1));
            clinic.Write({}, 'E');
            clinic.Ask("Prescription");
            SetNow(Now().AddMinutes(1));
            written = clinic.drugs->GetPrescriptionForm(clinic.anna, older);
            Recordset &rows = written[written[2].HasField(QString(field)) ? 2 : 1];
            rows.Edit();
            rows.Set(field, true);
            rows.Post();
            clinic.drugs->SavePrescriptionForm(clinic.anna, written[0], written[1], written[2]);
            clinic.form = older;
            clinic.Send();
            QCOMPARE(clinic.ToSend(), "Dolprov, Lipiprov");
        }
    }

    // He was asked when he typed the new dosage there.
    void whoOpensTheSecondOfTwoCorrectedFormsIsNotAskedAgain()
    {
        Lists clinic;
        QList<DataRowID> forms;
        const auto write = [&](DataRowID changed) {
            SetNow(Now().AddMinutes(1));
            clinic.Write(changed, 'E');
            clinic.SendAndFetch();
            forms << clinic.form;
        };
        write({});
        write({});
        clinic.Take(0, "1x4");
        write(forms[0]);
        const auto isAsked = [&] { return !clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], forms[1]).givenBeside.IsEmpty(); };
        QVERIFY(isAsked());
        clinic.Write(forms[1], 'E');
        clinic.Ask("Prescription");
        QVERIFY(!isAsked());
    }

    // Even if that has brought more since: of two forms one always keeps the drug, also when both are corrected before either leaves.
    void noDrugIsTakenOffAFormForAnOlderOne()
    {
        Lists clinic;
        QList<DataRowID> forms;
        for (const char *const dosage : {"1x2", "1x1"}) {
            clinic.Take(1, dosage);
            SetNow(Now().AddMinutes(1));
            clinic.Write({}, 'E');
            clinic.SendAndFetch();
            forms << clinic.form;
        }
        const auto needed = [&] {
            QSet<DataRowID> entries;
            for (const Sent::Line &line : clinic.sender->GetSentVersions(clinic.anna, forms[1]).lines)
                if (line.isNeeded)
                    entries << line.entry;
            return entries;
        };
        const QSet<DataRowID> both(clinic.taken.begin(), clinic.taken.end());
        QCOMPARE(needed(), both);
        clinic.Take(1, "1x2");
        QCOMPARE(needed(), both);
        clinic.Ask("Prescription");
        clinic.Write(forms[0], 'E');
        clinic.Run("UPDATE PrescSVFormLine SET Iteration = 4 WHERE DataRowID = ? AND Version = 2", {forms[0]});
        clinic.SendAndFetch();
        QCOMPARE(needed(), QSet{clinic.taken[0]});         // the other one has the new dosage now
    }

    // The renewal that was to bring it is cancelled while a colleague deletes it on the older form.
    void aDrugThatNoOtherFormGivesIsNotTakenFromThePharmacy()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        const DataRowID older = clinic.form;
        clinic.SendAndFetch();
        SetNow(Now().AddMinutes(1));
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Send();
        clinic.messages->CancelOutMessage(clinic.anna, clinic.message);
        clinic.Write(older, 'E', {clinic.taken[1]});
        for (const AddressID pharmacy : {AddressID(8), AddressID(7)}) {
            clinic.pharmacy = pharmacy;
            QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
        }
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Send();
        const DataRowID newer = std::exchange(clinic.form, older);
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
        QVERIFY(!clinic.network.Fetch().isEmpty());
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {newer});
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());         // somebody is to call the pharmacy about that one
        clinic.Run("UPDATE DataRow SET Deleted = 0 WHERE DataRowID = ?", {newer});
        clinic.Take(0, "1x4");          // the former dosage is there
        clinic.SendAndFetch();
    }

    // Also when a newer one has come there since
    void aFormThatWasDeletedNamesAllThatThePharmacyHasByIt()
    {
        Lists clinic;
        clinic.Write({}, 'E', {clinic.taken[0], {}});
        const DataRowID older = clinic.form;
        clinic.SendAndFetch();
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {older});
        QCOMPARE(WithoutDay(clinic.sender->GetSentVersions(clinic.anna, older).former.there.join('\n')), "Dolprov (Apoteket Norr, deleted, 1x3), Salvprov (Apoteket Norr, deleted)");
    }

    // Each of them can be fetched, not only the last one. Who renews the present dosage has heard it.
    void allFormerDosagesThatPharmaciesHaveAreNamed()
    {
        for (const bool isDeleted : {false, true}) {
            Lists clinic;
            const auto former = [&](DataRowID beside, bool isChanged = true) {
                return WithoutDay(clinic.sender->GetSentDrug(clinic.Login("anna"), clinic.taken[0], beside, isChanged).former.there.join('\n'));
            };
            const auto send = [&] {
                clinic.Write({}, 'E', {clinic.taken[0]});
                clinic.SendAndFetch();
            };
            clinic.Take(0, "1x2");
            send();
            const DataRowID first = clinic.form;
            clinic.Take(0, "1x3");
            send();
            QCOMPARE(former(clinic.form), "Dolprov (Apoteket Norr, 1x2)");
            if (isDeleted)
                clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {first});
            clinic.TakeBack(0);
            QCOMPARE(former({}), QString(isDeleted ? "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Norr, deleted, 1x2)" : "Dolprov (Apoteket Norr, 1x3)"));
            clinic.Take(0, "1x4");
            const QString both = isDeleted ? "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Norr, deleted, 1x2)"
                                           : "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Norr, 1x2)";
            QCOMPARE(former({}), both);
            send();
            QCOMPARE(former(clinic.form, false), both);
            send();
            QCOMPARE(former(clinic.form, false), "");
            clinic.Take(0, "1x3");      // again
            QCOMPARE(former({}), QString(both).replace("1x3", "1x4").prepend("Dolprov (Apoteket Norr, 1x4), "));         // it was sent twice
            clinic.Take(0, "1x5");
            clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = NULL");
            SetNow(DateTime(Today().ToQDate().addYears(2)));
            QCOMPARE(former({}).count("Norr"), 4);
            SetNow(Now().AddDays(1));
            QCOMPARE(former({}), "");
        }
    }

    // Also for the present dosage: the drug would be missing.
    void whatHasNoLastDayIsDispensedForTwoYearsAfterItWasLastSent()
    {
        Lists clinic;
        const auto wasSentBefore = [&](int months) {
            clinic.Write(clinic.form, 'E', {clinic.taken[0]});
            clinic.SendAndFetch();
            clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = NULL");
            clinic.Run("UPDATE SentVersion SET MsgCreated = ? WHERE MsgOutID = ?", {DateTime(Today().ToQDate().addMonths(-months)), clinic.message});
            return clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {});
        };
        const SentDrug old = wasSentBefore(30), again = wasSentBefore(12);
        QCOMPARE(old.givenSo + old.missing, "Dolprov");
        QCOMPARE(again.givenSo + again.missing, "Dolprov (2023-06-15, Apoteket Norr)");
        clinic.Take(0, "1x1");
        QCOMPARE(WithoutDay(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {}).former.there.join('\n')), "Dolprov (Apoteket Norr, 1x3)");
    }

    void aPaperIsNamedAlsoBehindAPrescriptionThatWasDeleted()
    {
        Lists clinic;
        clinic.Write({}, 'P');
        clinic.Take(0, "1x4");
        for (int i = 0; i < 2; ++i) {
            clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID IN (SELECT DataRowID FROM SentVersion)");
            clinic.Write({}, 'E');
            clinic.SendAndFetch();
            QCOMPARE(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], clinic.form).former.onPaper.join('\n'), "Dolprov (2024-06-15, 1x3)");
        }
    }

    // Who gives the drug otherwise reads that once. Who cancels that must not stop the call, unless that gives a former dosage.
    void whatSomebodyMayBeTelephoningIsNamed()
    {
        for (const bool isFormer : {false, true}) {
            Lists clinic;
            clinic.Write({}, 'T', {clinic.taken[0]});
            if (isFormer)
                clinic.Take(0, "1x4");
            const auto named = [&] { return WithoutDay(clinic.sender->GetSentVersions(clinic.anna, clinic.form).former.toTelephone.join('\n')); };
            for (const QString &expected : {"Dolprov (Apoteket Norr, 1x3)", ""}) {
                clinic.Write({}, 'E', {clinic.taken[0]});
                clinic.Send();
                QCOMPARE(named(), expected);
                clinic.messages->CancelOutMessage(clinic.anna, clinic.message);
                QCOMPARE(named(), isFormer ? expected : "");
                clinic.Send();
                QVERIFY(!clinic.network.Fetch().isEmpty());
                clinic.Write(clinic.form, 'E', {clinic.taken[0]});
                clinic.Send();
                QCOMPARE(named(), "");          // who corrects it has read so
            }
        }
    }

    // A colleague may have gone back from it.
    void whoCorrectsAnOlderFormReadsOfWhatCameSince()
    {
        Lists clinic;
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.SendAndFetch();
        const DataRowID first = clinic.form;
        SetNow(Now().AddMinutes(1));
        clinic.Take(0, "1x2");
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.SendAndFetch();
        clinic.TakeBack(0);
        for (const QString &expected : {"Dolprov (Apoteket Norr, 1x2)", ""}) {
            SetNow(Now().AddMinutes(1));
            clinic.Write(first, 'E', {clinic.taken[0]});
            clinic.SendAndFetch();
            QCOMPARE(WithoutDay(clinic.sender->GetSentVersions(clinic.anna, first).former.there.join('\n')), expected);
        }
    }

    // He may read that the drug goes on, but not how.
    void aPrivateStrengthIsNotNamed()
    {
        for (const bool isGiven : {false, true}) {
            Lists clinic;
            clinic.Take(0, "1x3", "500 mg");
            const DataRowID own = clinic.taken[0];
            clinic.Write({}, 'P', {own});
            clinic.form = {};
            clinic.Take(0, "1x1", "777 mg");
            if (isGiven)
                clinic.Write({}, 'T', {clinic.taken[0]});
            const auto named = [&] {
                const SentDrug sent = clinic.sender->GetSentDrug(clinic.anna, own);
                return sent.missing + sent.givenSo;
            };
            QCOMPARE(named().section(" (", 0, 0), "Dolprov 777 mg");
            clinic.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 15 WHERE DataRowID IN (?, ?)", {clinic.taken[0], clinic.form});
            QCOMPARE(named(), "Dolprov");
        }
        Lists clinic;
        clinic.Take(0, "1x3", "500 mg");
        clinic.Write({}, 'E');
        clinic.Ask("Not sent yet");
        clinic.Take(0, "1x1", "777 mg");
        QCOMPARE(clinic.ToSend(), "Dolprov 777 mg, Lipiprov");
        clinic.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 15 WHERE DataRowID = ?", {clinic.taken[0]});
        QCOMPARE(clinic.ToSend(), "Dolprov, Lipiprov");
        QCOMPARE(clinic.sender->GetSentVersions(clinic.anna, clinic.form).open, "Dolprov, Lipiprov");
    }

    void aPrivateFormIsNotReadByWhoAsksBesideIt()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        const DataRowID secret = clinic.form;
        clinic.Take(0, "1x4");
        clinic.Write({}, 'P');
        const auto former = [&] { return clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], secret).former.there.join('\n'); };
        QVERIFY(former().contains("1x3"));
        clinic.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 15 WHERE DataRowID = ?", {secret});
        QCOMPARE(former(), "");
    }

    void aFormerPaperIsStillWithThePatient()
    {
        Lists clinic;
        const auto given = [&] { return WithoutDay(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0]).givenSo); };
        const auto onPaper = [&](DataRowID beside) { return WithoutDay(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], beside, !beside).former.onPaper.join('\n')); };
        clinic.Write({}, 'P');
        QCOMPARE(given(), "Dolprov (on paper)");
        clinic.Take(0, "1x4");
        for (int i = 0; i < 2; ++i) {               // the second time something else is corrected
            clinic.Write(clinic.form, 'P');
            QCOMPARE(onPaper(clinic.form), "");     // who corrects it knows what it said
        }
        QCOMPARE(given(), "Dolprov (on paper, if that was printed)");
        clinic.Take(0, "1x3");
        QCOMPARE(given() + "; " + onPaper({}), "Dolprov (on paper); Dolprov (1x4)");           // the first one is as he takes it
        const SentDrug first = clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0]);
        QVERIFY(first.missing.isEmpty() && !first.givenBeside.IsEmpty());           // so he is asked whether to prescribe that again
        clinic.Take(0, "1x5");
        QCOMPARE(onPaper({}), "Dolprov (1x4), Dolprov (1x3)");
        clinic.Write(clinic.form, 'P', {clinic.taken[1]});          // a drug that is taken off
        QCOMPARE(onPaper({}), "Dolprov (1x4), Dolprov (1x3)");
        QCOMPARE(given(), "");
    }

    // The pharmacy has it until somebody calls.
    void whoSendsWhatWasDeletedElsewhereIsAsked()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.Ask("Prescription");
        const DataRowID older = clinic.form;
        SetNow(Now().AddMinutes(1));
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {clinic.form});
        QCOMPARE(clinic.sender->GetSentVersions(clinic.anna, older).sentSince, "Dolprov, Lipiprov");
    }

    // It stands nowhere else: neither the outbox nor "To send" names a drug of what was canceled there.
    void whoCancelsTheLastPrescriptionHearsWhichDrugsAreMissing()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.Send();
        const auto isGiven = [&] {
            QStringList told;
            for (const DataRowID drug : clinic.taken) {
                const SentDrug sent = clinic.sender->GetSentDrug(clinic.anna, drug);
                told << (!sent.missing.isEmpty() ? "missing" : !sent.toSend.isEmpty() ? "to send" : sent.givenSo.isEmpty() ? "" : "given");
            }
            return told.join(", ");
        };
        QCOMPARE(isGiven(), "given, given");
        clinic.messages->CancelOutMessage(clinic.anna, clinic.message);
        QCOMPARE(isGiven(), "missing, missing");
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Ask("Not sent yet");
        QCOMPARE(isGiven(), "to send, missing");
        clinic.Write({}, 'P', {clinic.taken[1]});
        QCOMPARE(isGiven(), "to send, given");
    }

    void aCallThatSomebodyDeletesTakesThePlaceOfNothing()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        const DataRowID older = clinic.form;
        clinic.SendAndFetch();
        clinic.Write({}, 'T');
        clinic.calls->SetPrescriptionReady(clinic.anna, clinic.form);
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {clinic.form});
        clinic.Write(older, 'E', {clinic.taken[1]});
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
    }

    // For the new dosage somebody can have called.
    void aDrugOfWhichOnlyACorrectionWaitsIsPrescribedAlready()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Write(clinic.form, 'E');
        clinic.Run("UPDATE PrescSVFormLine SET Iteration = 4 WHERE DataRowID = ? AND Version = 2", {clinic.form});
        clinic.Ask("Prescription");
        clinic.Take(0, "1x4");
        clinic.TakeBack(0);
        const SentDrug sent = clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {});
        QCOMPARE(sent.toSend.size(), 1);
        QCOMPARE(sent.givenSo, "Dolprov (2024-06-15, Apoteket Norr)");
    }

    // An old paper that was printed anew is the last one, though its number is the lowest.
    void whatIsPrescribedAlreadyIsNamedWithTheLastDayThatSheMayRead()
    {
        Lists clinic;
        clinic.Write({}, 'P');
        const DataRowID paper = clinic.form;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        SetNow(Now().AddDays(1));
        clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        clinic.Write(paper, 'P');
        clinic.Take(0, "1x4");
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Send();
        clinic.TakeBack(0);
        const auto given = [&] { return clinic.sender->GetSentVersions(clinic.anna, clinic.form).given; };
        QCOMPARE(given(), "Dolprov (" + Today().ToQDate().toString(Qt::ISODate) + ", on paper)");
        clinic.Run("UPDATE DataRow SET Private = 1, OwnerID = 18, UnitID = 4 WHERE DataRowID = ?", {paper});
        QCOMPARE(given(), "Dolprov");
    }

    // Its renewal was cancelled, and its last day has passed.
    void aTreatmentThatIsOverHoldsNoFormBack()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Write(clinic.form, 'E', {clinic.taken[1]});
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
        clinic.Run("UPDATE PrescSV SET EndDate = ? WHERE DataRowID = ?", {SqlValue::Of(Day("EndDate"), QVariant::fromValue(Today().AddDays(-1))), clinic.taken[0]});
        clinic.Send();
    }

    // The first one was called back for the second, which somebody deletes as the double one. After the call no pharmacy would have the drugs.
    void whatWasDeletedAtThePharmacyIsToldByNothing()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.Send();
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        QCOMPARE(clinic.ToSend(), "");
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {clinic.form});
        QCOMPARE(clinic.ToSend(), "Dolprov, Lipiprov");
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Send();
        QCOMPARE(clinic.ToSend(), "Lipiprov");
    }

    // The call has given the other one, too, but the pharmacy has that by the form already.
    void whatACorrectionGivesNoMoreNobodyIsAskedAbout()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        const DataRowID older = clinic.form;
        clinic.SendAndFetch();
        SetNow(Now().AddMinutes(1));
        clinic.Write({}, 'T');
        const DataRowID call = clinic.form;
        clinic.Write(older, 'E', {clinic.taken[0]});
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
        SetNow(Now().AddMinutes(1));
        clinic.calls->SetPrescriptionReady(clinic.anna, call);
        const auto since = [&] { return clinic.sender->GetSentVersions(clinic.anna, older).sentSince; };
        QCOMPARE(since(), "");
        clinic.Run("UPDATE PrescSVForm SET PrescribersComment = 'Call her' WHERE DataRowID = ? AND Version = 2", {older});
        QCOMPARE(since(), "");
        clinic.pharmacy = AddressID(8);
        clinic.Write(older, 'E', {clinic.taken[0]});
        QCOMPARE(since(), "Dolprov");
    }

    // The last drug of a form cannot be deleted there.
    void whereNoDrugWouldBeLeftNobodyIsToldToDeleteThem()
    {
        for (const char drugs : {1, 2})
            for (const bool isInAnother : {true, false}) {
                Lists clinic;
                clinic.Write({}, 'E', QList{clinic.taken[0], clinic.taken[1]}.first(drugs));
                const DataRowID form = clinic.form;
                clinic.SendAndFetch();
                const auto canBePutRight = [&] { return clinic.sender->GetSentVersions(clinic.anna, form).canBePutRight; };
                for (int drug = 0; drug < drugs; ++drug) {
                    SetNow(Now().AddMinutes(1));
                    if (isInAnother) {
                        clinic.Take(drug, "1x4");
                        QVERIFY(canBePutRight());
                        clinic.Write({}, 'E', {clinic.taken[drug]});
                        clinic.Send();
                    } else {
                        clinic.drugs->DiscontinuePrescription(clinic.anna, clinic.taken[drug], 1, UserID(12), Today(), {});
                    }
                    QCOMPARE(canBePutRight(), drug + 1 < drugs);
                }
            }

        // It was called back, and another form has brought its drugs: there they leave in no dosage.
        Lists clinic;
        clinic.Write({}, 'E');
        const DataRowID former = clinic.form;
        clinic.Send();
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Take(0, "1x4");
        QVERIFY(!clinic.sender->GetSentVersions(clinic.anna, former).canBePutRight);
    }

    // The pharmacy has the form. Dolprov is corrected there, and somebody else is to send that, when Lipiprov ends or gets another dosage.
    void aCorrectionStaysWhateverBecomesOfTheOtherDrug_data()
    {
        QTest::addColumn<QString>("field");             // of Dolprov, or of its package
        QTest::addColumn<QString>("happens");
        QTest::addColumn<QString>("toSend");
        for (const char *const field : {"Iteration", "Quantity", "Package", "ArticleNo", "Benefit", "PrescribersComment", "DeliveryLocation", "AddressID", "Fee", "ValidPeriod"})
            QTest::addRow("%s, discontinued", field) << field << "S" << "Dolprov";
        QTest::newRow("Comment, which no message has, discontinued") << "Comment" << "S" << "";
        for (const auto &[happens, toSend] : {std::pair("K", "Dolprov"), {"E", "Dolprov"}, {"D", "Dolprov, Lipiprov"}, {"DE", "Dolprov"}, {"DP", "Dolprov"}, {"DET", "Dolprov"}, {"G", "Dolprov, Lipiprov 20 mg"}, {"GE", "Dolprov"}, {"GCK", "Dolprov"}, {"DB", ""}})
            QTest::addRow("Iteration, %s", happens) << "Iteration" << happens << toSend;
        QTest::newRow("nothing, new dosage") << "" << "D" << "Lipiprov";
        QTest::newRow("nothing, new dosage by another form") << "" << "DE" << "";
    }
    void aCorrectionStaysWhateverBecomesOfTheOtherDrug()
    {
        QFETCH(QString, field);
        QFETCH(QString, happens);
        QFETCH(QString, toSend);
        Lists clinic;
        clinic.Write({}, 'E');
        const DataRowID form = clinic.form;
        const auto correct = [&](const QMap<QString, QVariant> &values) {
            IPrescSV::Form written = clinic.drugs->GetPrescriptionForm(clinic.anna, form);
            if (written[2].IsEmpty()) {
                written[2].Append();
                written[2].Set("SortOrder", 1);
            }
            for (Recordset &rows : written)
                for (const auto &[name, value] : values.toStdMap())
                    if (rows.HasField(name)) {
                        rows.Edit();
                        rows.Set(name, value);
                    }
            for (Recordset &rows : written)
                rows.Post();
            clinic.drugs->SavePrescriptionForm(clinic.anna, written[0], written[1], written[2]);
        };
        const DateTime next = Today().AddDays(200);
        const QMap<QString, QVariant> corrected{{"Iteration", 4}, {"Quantity", 2}, {"Package", "100 st"}, {"ArticleNo", "123456"}, {"Benefit", true}, {"AddressID", 8}, {"Fee", 50}, {"Comment", "At night"}, {"PrescribersComment", "Call her"},
                                                {"DeliveryLocation", "Norrby"}, {"ValidPeriod", QVariant::fromValue(next)}};
        correct({{"Iteration", 1}, {"Quantity", 1}, {"Package", "30 st"}});
        clinic.SendAndFetch();
        SetNow(Now().AddMinutes(1));
        correct(field.isEmpty() ? QMap<QString, QVariant>() : QMap<QString, QVariant>{{field, corrected[field]}});
        clinic.Ask("Prescription");
        QVERIFY(!clinic.ToSend().isEmpty());
        for (const QChar step : happens) {
            SetNow(Now().AddMinutes(1));
            switch (step.unicode()) {
            case 'S': clinic.drugs->DiscontinuePrescription(clinic.anna, clinic.taken[1], 1, UserID(12), Today(), {}); break;
            case 'D': clinic.Take(1, "1x2"); break;
            case 'G': clinic.Take(1, "1x1", "20 mg"); break;
            case 'E':
                clinic.Write({}, 'E', {clinic.taken[1]});
                clinic.SendAndFetch();
                break;
            case 'P':
            case 'T': clinic.Write({}, step.toLatin1(), {clinic.taken[1]}); break;
            case 'B':                   // Dolprov again, too, as the patient takes it
            case 'C':                   // on the form itself
                clinic.Write(step == 'B' ? DataRowID() : form, 'E');
                clinic.Send();
                break;
            case 'K': clinic.TakeBack(1); break;
            }
        }
        QCOMPARE(clinic.ToSend(), toSend);
        if (toSend.isEmpty())
            return;
        QVERIFY(clinic.sender->GetSentVersions(clinic.anna, form).canBePutRight);

        // What he reads there he can do, and nothing is left.
        const int waiting = clinic.network.Waiting();
        clinic.Write(form, 'E', toSend.contains("Lipiprov") || happens == "GCK" ? QList{clinic.taken[0], clinic.taken[1]} : QList{clinic.taken[0]});
        clinic.Send();
        QCOMPARE(clinic.network.Waiting(), waiting + 1);
        QCOMPARE(clinic.ToSend(), "");
    }

    // The pharmacy has its other drug by this one.
    void whoSendsAnOutdatedFormReadsWhatHasChanged()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Take(0, "1x4");
        const QString refusal = "Dolprov has another form, strength or dosage now. The prescription is not sent.";
        QCOMPARE(clinic.sender->GetSentVersions(clinic.anna, clinic.form).refusal, refusal);
        try {
            clinic.Send();
            QFAIL("It was sent.");
        } catch (const Error &error) {
            QCOMPARE(error.Text(), refusal);
        }
    }

    // The list had it twice by mistake, until somebody stopped one of them.
    void aDrugThatStandsTwiceOnTheFormIsReadOutOnce()
    {
        Lists clinic;
        const DataRowID stopped = std::exchange(clinic.taken[0], {});
        clinic.Take(0, "1x3");
        clinic.Write({}, 'T', {stopped, clinic.taken[0]});
        QCOMPARE(clinic.ToTelephone(), "rr");
        clinic.drugs->DiscontinuePrescription(clinic.anna, stopped, 1, UserID(12), Today(), {});
        QCOMPARE(clinic.ToTelephone(), "cr");
    }

    void whatHasExpiredIsWithNobody()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        const DataRowID sent = clinic.form;
        clinic.Write({}, 'T');
        clinic.Take(1, "1x2");
        for (const bool isValid : {true, false}) {
            // Who corrects the form does not give the drug anew, and who changes the other one hears of the call.
            QCOMPARE(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], sent).versionThere, int(isValid));
            QCOMPARE(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[1], {}).former.toTelephone.isEmpty(), !isValid);
            clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(Today().AddDays(-1)))});
        }
    }

    void whoPrescribesAnewHearsWhatGivesTheDrug()
    {
        Lists clinic;
        const auto isAsked = [&] { return !clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {}).givenBeside.IsEmpty(); };
        clinic.Write({}, 'E');          // which another program has sent
        QVERIFY(isAsked());
        clinic.Send();                  // what is called back he has not got
        clinic.SendAndFetch();
        clinic.messages->GetInbox(clinic.anna, Now(), Now(), "UPR");
        QVERIFY(isAsked());
        clinic.Run("UPDATE DataRow SET Private = 1, OwnerID = 18, UnitID = 4 WHERE DataRowID = ?", {clinic.form});
        clinic.Write({}, 'T');          // nobody has called yet, so the new one takes its place
        QVERIFY(!isAsked());
    }

    // A form that the pharmacy has for another drug gives this one, too, when it is corrected.
    void aDrugThatAnotherFormHasGotDoesNotLeaveElsewhere()
    {
        Lists clinic;
        const auto write = [&](DataRowID changed, const QList<DataRowID> &drugs) {
            clinic.Write(changed, 'E', drugs);
            clinic.SendAndFetch();
            return clinic.form;
        };
        const DataRowID other = write({}, {clinic.taken[1]}), own = write({}, {clinic.taken[0]});
        write(other, {clinic.taken[0], clinic.taken[1]});
        clinic.form = own;
        clinic.pharmacy = AddressID(8);
        QVERIFY_THROWS_EXCEPTION(Error, clinic.Send());
    }

    // It waits when the other form is corrected.
    void aDrugThatAnotherFormGetsDoesNotLeaveTwice()
    {
        Lists clinic;
        clinic.Write({}, 'E', {clinic.taken[1]});
        clinic.SendAndFetch();
        const DataRowID other = clinic.form;
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.Send();
        clinic.Write(other, 'E');
        clinic.Ask("Not sent yet");
        QCOMPARE(clinic.sender->GetSentVersions(clinic.anna, other).sentSince, "");
        clinic.SendAsked();
        QCOMPARE(clinic.network.Waiting(), 1);
    }

    void whatAFormSaysNoMoreLeavesByTheOtherOne()
    {
        Lists clinic;
        clinic.Write({}, 'E', {clinic.taken[0]});
        const DataRowID older = clinic.form;
        clinic.Write({}, 'E');
        const DataRowID first = clinic.form;
        for (const auto &[form, drug] : {std::pair(DataRowID(), 1), {older, 0}, {first, 0}}) {
            clinic.Write(form, 'E', {clinic.taken[drug]});
            clinic.Send();
        }
        QCOMPARE(clinic.network.Waiting(), 2);
    }

    // The numbers know which was first.
    void theClocksOfTheDesksDiffer_data()
    {
        QTest::addColumn<bool>("isTelephoned");
        QTest::newRow("telephoned after it was sent") << true;
        QTest::newRow("sent after it was printed") << false;
    }
    void theClocksOfTheDesksDiffer()
    {
        QFETCH(bool, isTelephoned);
        Lists clinic;
        const auto write = [&](char way) {
            clinic.Write({}, way);
            if (way == 'E')
                clinic.Send();
            return clinic.form;
        };
        const DataRowID first = write(isTelephoned ? 'E' : 'P');
        SetNow(Now().AddMinutes(-5));
        write(isTelephoned ? 'T' : 'E');
        if (isTelephoned)
            QCOMPARE(clinic.ToTelephone() + QString::number(clinic.network.Waiting()), "rr0");
        else                            // who prints the first one anew is asked
            QVERIFY(!clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], first).givenBeside.IsEmpty());
    }

    // A correction waits, and the drug is printed, too. That it leaves then is nothing new to who prints the paper once more.
    void whatWaitedWhenAFormWasWrittenIsOlder()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        clinic.Take(0, "1x4");
        clinic.Write(clinic.form, 'E');
        clinic.Send();
        SetNow(Now().AddMinutes(1));
        clinic.Write({}, 'P');
        for (const bool hasLeft : {false, true}) {
            SetNow(Now().AddMinutes(1));
            QVERIFY(!hasLeft || !clinic.network.Fetch().isEmpty());
            QVERIFY2(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], clinic.form).givenBeside.IsEmpty(), hasLeft ? "left" : "waits");
        }
    }

    // Until the correction has left, nobody knows which of the two pharmacies goes on with what it has. The paper can be fetched all the while.
    void aFormThatMovesTellsOfThePharmacyThatItLeft()
    {
        Lists clinic;
        const auto told = [&] {
            const SentDrug sent = clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], clinic.form);
            return WithoutDay(sent.former.there.join('\n')) + (sent.former.onPaper.isEmpty() ? "" : ", paper") + (sent.isCalledBack ? ", called back" : "");
        };
        clinic.Take(0, "1x2");
        clinic.Take(1, "1x1");
        clinic.Write({}, 'P');
        for (const char *const dosage : {"1x2", "1x3"}) {
            clinic.Take(0, dosage);
            clinic.Write({}, 'E');
            clinic.SendAndFetch();
        }
        clinic.pharmacy = AddressID(8);
        clinic.Write(clinic.form, 'E');
        clinic.Send();
        QCOMPARE(told(), "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Norr, 1x2), paper");
        QVERIFY(!clinic.network.Fetch().isEmpty());
        clinic.Take(0, "1x4");
        clinic.Write(clinic.form, 'E');
        QCOMPARE(told(), "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Söder, 1x3), Dolprov (Apoteket Norr, 1x2), paper");
        clinic.Send();
        QCOMPARE(told(), "Dolprov (Apoteket Norr, 1x3), Dolprov (Apoteket Norr, 1x2), paper");
        clinic.pharmacy = AddressID(7);
        clinic.Write(clinic.form, 'E');
        clinic.Send();                  // what waits for the other one is called back, and leaves all the same
        QCOMPARE(told(), "Dolprov (Apoteket Söder, 1x3), Dolprov (Apoteket Norr, 1x2), paper");
    }

    // The older form lacks the drug, since a newer dosage of it had left.
    void whoTakesAFormerDosageThatNoPharmacyHasAnyMoreIsKnown()
    {
        for (const bool isTakenOff : {false, true}) {
            Lists clinic;
            clinic.Write({}, 'E');
            clinic.SendAndFetch();
            const DataRowID older = clinic.form;
            clinic.Take(0, "1x4");
            const auto isMissing = [&] { return !clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], {}).missing.isEmpty(); };
            QVERIFY(isMissing());
            clinic.Run("UPDATE PrescSV SET ExternalPrescription = 1");
            QVERIFY(!isMissing());                      // another clinic prescribes it
            clinic.Run("UPDATE PrescSV SET ExternalPrescription = 0");
            clinic.Write({}, 'E', {clinic.taken[0]});
            clinic.SendAndFetch();
            if (isTakenOff) {
                clinic.Write(older, 'E', {clinic.taken[1]});
                clinic.SendAndFetch();
            }
            QVERIFY(!isMissing());
            clinic.TakeBack(0);
            QCOMPARE(isMissing(), isTakenOff);
        }
    }

    // Dolprov is taken off the form that moves, since the new pharmacy has it by another one.
    void aNewerPrescriptionHidesNothingOfWhatTheFirstPharmacyKeeps()
    {
        Lists clinic;
        clinic.Write({}, 'E');
        clinic.SendAndFetch();
        const DataRowID form = clinic.form;
        clinic.pharmacy = AddressID(8);
        clinic.Write({}, 'E', {clinic.taken[0]});
        clinic.SendAndFetch();
        clinic.Write(form, 'E', {clinic.taken[1]});
        clinic.Send();
        QCOMPARE(WithoutDay(clinic.sender->GetSentDrug(clinic.anna, clinic.taken[0], form).former.there.join('\n')), "Dolprov (Apoteket Norr, 1x3)");
        const auto told = [&] { return WithoutDay(clinic.sender->GetSentVersions(clinic.anna, form).former.there.join('\n')); };
        QCOMPARE(told(), "Dolprov (Apoteket Norr, 1x3), Lipiprov (Apoteket Norr, 1x1)");
        QVERIFY(!clinic.network.Fetch().isEmpty());
        clinic.Write(form, 'E', {clinic.taken[1]});
        clinic.Send();
        QCOMPARE(told(), "");           // he knows
    }
};

TEST_CLASS(TestTelephoneList)
#include "telephonelist.moc"
