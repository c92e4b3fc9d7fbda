#include "formats/registers/zrkdata.h"
#include "framework/errors.h"
#include "shell/settings/registerimport.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribing.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"

namespace {
bool Name(QWidget &dialog, const char *command, const QString &name)
{
    AnswerDialog([=](QWidget &question) {
        question.findChild<QLineEdit *>()->setText(name);
        static_cast<QDialog &>(question).accept();
    });
    return Trigger(dialog, command);
}

void Click(QWidget &form, const char *link)
{
    QLabel *const label = PageInFront(form).findChild<QLabel *>(link);
    QTest::mouseClick(label, Qt::LeftButton, {}, {10, label->height() / 2});
}

QString Exported(const TemplateList &list)
{
    const auto document = NewZRKData();
    ExportTemplateList(list, document.Data().RegPrSvTemplate().Add());
    return document.OwnerDocument().XML();
}

QString KeepLineAsTemplate(QWidget &form)
{
    QString failed = "not opened";
    AnswerDialog([&](QWidget &dialog) {
        failed.clear();
        for (const auto &[command, name] : {std::pair{"miNewPrivateList", "Sommar"}, {"miNewGroup", "Smärta"}, {"tbSaveItem", "Värk <lätt>"}})
            if (!Name(dialog, command, name))
                failed += command;
        dialog.close();
    });
    Click(form, "lblAddDrugTemplate");
    return failed;
}
}

class TestDrugTemplates : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPrescriptionData>(); }

    void aLineIsKeptPrescribedAgainAndUpdated()
    {
        CaseBooks desk;
        const SampleSil sil(desk.clinic);
        QWidget &form = *desk.Open<TfrmPrescriptionEdit>(newPrescription);
        QVERIFY(Prescribe(form, "dol", 1) && Type(form, "edtDosage", "1x3") && Trigger(form, "cbNecessary"));
        QVERIFY(Type(form, "SpinEditRepeat", "2") && Type(form, "SpinEditRepeatInter", "2") && Type(form, "cmbInterval", "months"));
        QVERIFY(Type(form, "SpinEditRepeatInter", "0") && Type(form, "SpinEditRepeatInter", "1"));
        QCOMPARE(form.findChild<QComboBox *>("cmbInterval")->currentText(), "month");        // of a day the patient could fetch all at once
        QVERIFY(Type(form, "cmbInterval", "day") && Type(form, "SpinEditRepeatInter", "30"));
        QCOMPARE(form.findChild<QSpinBox *>("SpinEditRepeatInter")->value(), 30);       // without the limit of months
        QVERIFY(Type(form, "SpinEditRepeatInter", "2") && Type(form, "cmbInterval", "weeks"));
        QCOMPARE(KeepLineAsTemplate(form), "");
        QVERIFY(Trigger(form, "btnDelete"));

        form.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
        QVERIFY(Type(form, "cmbTemplateGroupCx", "Sommar"));
        auto *const templates = form.findChild<TZVTreeList *>("cxTreeListTemplate");
        templates->SetSelectedRow(templates->FindRow(0, "Smärta"));
        QVERIFY(!Trigger(form, "btnPrescribe"));
        templates->SetSelectedRow(templates->FindRow(0, "Värk <lätt>"));
        QVERIFY(Trigger(form, "btnPrescribe"));
        const TZVPrescTemplate line = static_cast<TZVPrescriptionBase &>(PageInFront(form)).FillTemplate();
        QCOMPARE(line.dosage, "1 tablett 3 gånger om dagen when necessary");
        QVERIFY(line.whenNecessary && line.iteration == 2 && line.iterationInterval == 2 && line.iterationIntervalPeriod == "W");
        QCOMPARE(line.articles.value(0).nplPackID, "P0012");

        const Answers answers{mrYes};
        QVERIFY(TypeQuantity(form, 1, "0"));
        Click(form, "lblUpdateDrugTemplate");
        QCOMPARE(answers.texts, QStringList{"Would you like to update template:\r\nVärk <lätt>"});
        const Recordset stored = Ask(&IPrescSV::GetTemplateItem, line.itemID);
        QVERIFY(stored.IsNull("Article") && stored.Int("ParentItemID") == line.parentItemID);

        // At another desk: what the list shows is what is prescribed, or nothing is.
        QVERIFY(Trigger(form, "btnDelete"));
        for (const char *const change : {"UPDATE PrescSVTemplateItem SET Dosage = '4 tabletter' WHERE ItemID = ?",
                                         "DELETE FROM PrescSVTemplateItem WHERE ItemID = ?"}) {
            templates->SetSelectedRow(templates->FindRow(0, "Värk <lätt>"));
            desk.clinic.Run(change, {line.itemID});
            QVERIFY(Trigger(form, "btnPrescribe") && !form.findChild<TZVTreeList *>("TreeListDrugArt")->GetRowCount());
        }
        QCOMPARE(templates->FindRow(0, "Värk <lätt>"), -1);
    }

    void anImportReplacesTheListOnlyWhenItIsWhole()
    {
        CaseBooks desk;
        const SampleSil sil(desk.clinic);
        QWidget &form = *desk.Open<TfrmPrescriptionEdit>(newPrescription);
        QVERIFY(Prescribe(form, "dol", 1) && Type(form, "memDosage", "En rad\noch en till") && Trigger(form, "cbExchange"));
        QCOMPARE(KeepLineAsTemplate(form), "");
        const TemplateServer server = SwedishTemplates();
        const TemplateList first = server.ListsOfUser().at(0);
        const QString file = Exported(first);
        QVERIFY(file.contains("P0012") && file.contains("och en till"));
        const auto read = [](const QString &text) { return GetXMLRoot<ZRKData::TXMLZRKData>(LoadXMLText(text), "ZRKData"); };
        TZVRegisterImport checked;
        checked.resourceFolder = QCoreApplication::applicationDirPath() + '/';
        QVERIFY(checked.LoadFromDocument(read(file)));

        const QString damaged = QString(file).replace("<Quantity>1", "<Quantity>x");
        QVERIFY_THROWS_EXCEPTION(std::exception, ImportTemplateList(read(damaged).Data().RegPrSvTemplate().Items(0), first.userID));
        QVERIFY_THROWS_EXCEPTION(std::exception, read(file.chopped(40)));
        const QString groups = QString("<PrSvTemplateItem><Name>G</Name>").repeated(100000) + QString("</PrSvTemplateItem>").repeated(100000);
        const QString deep = QString(file).insert(file.indexOf("<PrSvTemplateItem>"), groups);
        QVERIFY_THROWS_EXCEPTION(std::exception, ImportTemplateList(read(deep).Data().RegPrSvTemplate().Items(0), first.userID));
        QCOMPARE(server.ListsOfUser().size(), 2);
        QCOMPARE(server.ListsOfUser().at(0).listID, first.listID);

        ImportTemplateList(read(file).Data().RegPrSvTemplate().Items(0), first.userID);
        QCOMPARE(server.ListsOfUser().size(), 2);
        QVERIFY(server.ListsOfUser().at(0).listID != first.listID);
        QCOMPARE(Exported(server.ListsOfUser().at(0)), file);
    }

    void templatesAreMovedRenamedAndDeleted()
    {
        CaseBooks desk;
        TZVFormManageTemplate ofUser(nullptr);
        desk.session.adminLevel = 0;
        ofUser.show();
        QCOMPARE(ofUser.findChild<TZVTreeList *>("TreeListFolder")->GetRowCount(), 0);
        QVERIFY(!Trigger(ofUser, "miNewCommonList") && !Trigger(ofUser, "miImportCommon") && !Trigger(ofUser, "tbSaveItem"));

        TZVFormManageTemplate dialog(nullptr, TZVPrescTemplate{.name = "Te", .drugName = "Te"});
        dialog.show();
        auto *const folders = dialog.findChild<TZVTreeList *>("TreeListFolder"), *const items = dialog.findChild<TZVTreeList *>("TreeListItem");
        QVERIFY(Name(dialog, "miNewPrivateList", "Ett") && Name(dialog, "miNewGroup", "Grupp") && Name(dialog, "miNewPrivateList", "Två"));
        QVERIFY(Name(dialog, "tbSaveItem", "A") && Name(dialog, "tbSaveItem", "B"));
        items->SubTreeList->selectAll();
        bool allow = true;
        emit items->SubTreeList->StartDrag(allow);
        emit folders->SubTreeList->DragDrop(nullptr, folders->GetRow(folders->FindRow(0, "Grupp")));
        QCOMPARE(items->GetRowCount(), 0);
        folders->SetSelectedRow(folders->FindRow(0, "Grupp"));
        QCOMPARE(items->GetRowCount(), 2);

        InstallErrorHandler();
        const Answers answers{mrYes, mrYes, mrOk, mrYes};
        items->SetSelectedRow(items->FindRow(0, "A"));
        QVERIFY(Trigger(dialog, "miDeleteTemplate"));
        items->SetSelectedRow(0);
        QVERIFY(Name(dialog, "miEditTemplate", "C") && Name(dialog, "miEdit", "Ny grupp"));
        QVERIFY(items->GetRowCount() == 1 && items->FindRow(0, "C") == 0);
        const TemplateServer server = SwedishTemplates();
        Recordset colleagues = server.NewItem(server.ListsOfUser().at(0).listID, 0);
        colleagues.Set("Name", "D");
        colleagues.Post();
        server.saveItem(colleagues);
        QVERIFY(Trigger(dialog, "miDelete"));
        QVERIFY(answers.texts.value(2).startsWith("A colleague has changed the templates") && folders->GetRowCount() == 3);
        QVERIFY(Trigger(dialog, "miDelete"));
        QCOMPARE(answers.texts.value(3), "Would you like to delete group: Ny grupp and all of it's childnodes ?");
        QCOMPARE(folders->GetRowCount(), 2);
    }
};

TEST_CLASS(TestDrugTemplates)
#include "drugtemplates.moc"
