#include "controls/lists/treelist.h"
#include "core/facade/report.h"
#include "frames/selection.h"
#include "reports/pagefile.h"
#include "reports/printdialog.h"
#include "reports/zvreport.h"
#include "shell/printing/reportmanager.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Desk : OpenCaseBook {
    explicit Desk(const char *login = "anna")
    {
        AddFinding("First entry", DateTime(QDate(2024, 6, 1)));
        AddFinding("Second entry", DateTime(QDate(2024, 6, 2)), true);
        session.ticket = clinic.Login(login, 3);
        session.adminLevel = QString(login) == "admin" ? 2 : 0;
        TZVReportManager::AddJournalFieldDefs(rows);
        rows.AddField({"Name", FieldType::String, 100});
        for (Recordset source = findings.GetDataRows(); !source.Eof(); source.Next()) {
            rows.Append();
            rows.Set("Name", source.Text("Name"));
            rows.Post();
            TZVReportManager(&party).FillJournalFields(rows, source);
        }
    }
    int Logged(const char *condition = "1 = 1")
    {
        clinic.store.Begin(false);
        const int count = clinic.store.Value(QString("SELECT COUNT(*) FROM PrintoutLog WHERE ReportName LIKE 'XXXX%' AND %1").arg(condition)).toInt();
        clinic.store.Rollback();
        return count;
    }

    Recordset rows;
};
}

class TestPrinting : public QObject {
    Q_OBJECT

private slots:
    void aListIsPrintedAndLogged()
    {
        Desk desk;
        TestPrinter printer;
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        TestPrinter::Confirm();
        QVERIFY(manager.Execute());
        for (const char *text : {"Norra enheten", "Persson, Karl", "19510630-T055", "First entry", "Second entry", "2024-06-01", "Anna Berg, Läkare", "1 (1)"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        QCOMPARE(desk.Logged("ReportName = 'XXXX_List1' AND ReportDefName = 'XXXX' AND PatientID = 516 AND JournalTypeID = 7 "
                             "AND CreatedBy = 100012 AND UnitID = 3"), 1);
        QCOMPARE(desk.rows.RecNo(), 2);         // the module's own row stays
        QCOMPARE(printer.printerName, "Laser");
    }

    void eachRecordTellsItsState()
    {
        Desk desk;
        const QString anna = "2024-06-15 08:05 by Anna Berg, Läkare";
        const std::tuple<QVariantMap, QString> cases[] = {
            {{{"Draft", true}}, "Not signed"},             // that it is a draft is its state
            {{{"Version", 2}, {"FirstSignedVersion", 1}}, "Changed after signing"},
            {{{"Version", 2}, {"FirstSignedVersion", 1}, {"SignedBy", 100012}, {"SignedDate", QVariant::fromValue(Now())}}, "Signed again " + anna},
            {{{"Version", 1}, {"FirstSignedVersion", 2}}, "Not signed"},        // an old version of what was signed later
            {{{"Private", true}}, "Not signed"},
            {{{"Private", true}, {"Deleted", true}}, "Not signed"}};
        for (const auto &[values, text] : cases) {
            Recordset source = desk.findings.GetDataRows();
            QVERIFY(source.Locate("Name", "First entry"));
            for (auto value = values.cbegin(); value != values.cend(); ++value)
                source.Set(value.key(), *value);
            TZVReportManager(&desk.party).FillJournalFields(desk.rows, source);
            QCOMPARE(desk.rows.Text("SignText"), text);
            // On paper for others it would tell them that the patient hides something.
            const QString state = values.contains("Deleted") ? "Deleted" : values.contains("Draft") ? "Draft" : "";
            QCOMPARE(desk.rows.Text("RecordState"), state);
            QCOMPARE(desk.rows.Text("ClinicState"), !values.contains("Private") ? state : state.isEmpty() ? "Private" : "Deleted, Private");
        }
    }

    void onlyWholePrintsAreLogged()
    {
        Desk desk;
        TestPrinter printer;
        const auto print = [&](const std::function<void(QWidget &)> &answer) {
            TZVReportManager manager(&desk.party, "XXXX_List1");
            manager.AddMainDataSet("XXXX", desk.rows);
            AnswerDialog(answer);
            return manager.Execute();
        };
        Answers answers;
        QVERIFY(print([](QWidget &dialog) {
            Trigger(dialog, "rdbPages");
            Trigger(dialog, "btnOK");           // "No pages entered.", and the dialog stays
            QVERIFY(dialog.isVisible());
            QVERIFY(Type(dialog, "edtPageRange", "1") && Type(dialog, "cbxPrinters", "Label printer"));
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(answers.texts, QStringList{"No pages entered."});
        QCOMPARE(printer.jobs, 1);
        QCOMPARE(desk.Logged(), 0);
        QVERIFY(!print([](QWidget &dialog) { Trigger(dialog, "btnCancel"); }));
        QVERIFY(!print([](QWidget &dialog) {    // a page that the report does not have
            Type(dialog, "edtPageRange", "7-9");
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(answers.texts, QStringList(2, "No pages entered."));
        QCOMPARE(printer.jobs, 1);
        QVERIFY(print([](QWidget &dialog) {
            Trigger(dialog, "rdbCurrentPage");
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(desk.Logged(), 1);
        QCOMPARE(printer.printerName, "Label printer");     // the last one is offered again
        QVERIFY(!print([](QWidget &dialog) { dialog.close(); }));
        QCOMPARE(desk.Logged(), 1);
        TZVppPrintDialog::SetLastPrinterName("Switched off");
        QVERIFY(print([](QWidget &dialog) { Trigger(dialog, "btnOK"); }));
        QCOMPARE(printer.printerName, "Laser");             // the standard one: the first of the list may stand in another ward
    }

    // Also a printout of the clinic's own, which has no place for it.
    void eachPageSaysWhatNarrowsTheList()
    {
        Desk desk;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket admin = desk.clinic.Login("admin");
        Recordset own = facade->GetReportDefs(admin, "XXXX_List1");
        own = facade->GetReportDef(admin, own.Int("ReportDefID"));
        own.Edit();
        own.Set("Template", QVariant(QByteArray("object Report: TppReport; object T: TppBand; Height = 700; object L: TppLabel; Caption = 'Row'; end; end; end")));
        own.Post();
        facade->SaveReportDef(admin, own);

        QWidget panel;
        auto *const choice = new QCheckBox("&Hide outgoing", &panel);
        choice->setChecked(true);
        TestPrinter printer;
        for (const bool isNarrowed : {true, false}) {
            TZVReportManager manager(&desk.party, "XXXX_List1");
            manager.AddMainDataSet("XXXX", desk.rows);
            const auto print = [&] {
                TestPrinter::Confirm();
                QVERIFY(manager.Execute());
            };
            if (isNarrowed) {
                const auto told = TellOnPaper(panel);
                print();
            } else {
                print();
            }
            QCOMPARE(printer.words, isNarrowed ? "Hide outgoing Row Hide outgoing Row" : "Row Row");
        }
    }

    void theUserChoosesAmongPrintouts()
    {
        Desk desk;
        TestPrinter printer;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket admin = desk.clinic.Login("admin");
        Recordset copy = facade->NewReportDef(admin);
        copy.Append();
        copy.Set("ReportName", "XXXX_List1");
        copy.Set("Name", "Kort lista");
        copy.Set("Active", true);
        copy.Set("Template", QVariant(QByteArray("object Report: TppReport; object T: TppBand; object L: TppLabel; Caption = 'Short'; end; end; end")));
        copy.Post();
        facade->SaveReportDef(admin, copy);

        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        AnswerDialog([](QWidget &list) {
            TestPrinter::Confirm();
            Trigger(list, "btnPrint");
        });
        QVERIFY(manager.Execute());
        QCOMPARE(printer.text.count("Short"), 2);           // once a row
        QCOMPARE(desk.Logged("ReportDefName = 'Kort lista'"), 1);

        // The same printout again for the next patient, without a question: the card is his, and so is the row in the log.
        TZVReportManager next(&desk.party, "XXXX_List1");
        next.AddMainDataSet("XXXX", desk.rows);
        next.SetKeepLastReport(true);
        next.SetDirectPrint(true);
        next.SetPatientID(PatientID(4711));
        QVERIFY(next.Execute());
        QCOMPARE(printer.jobs, 2);
        QCOMPARE(desk.Logged("ReportDefName = 'Kort lista' AND PatientID = 4711"), 1);
        AnswerDialog([](QWidget &list) { Trigger(list, "btnClose"); });
        next.SetKeepLastReport(false);                      // without a kept printout there is the list
        QVERIFY(!next.Execute());
        QCOMPARE(printer.jobs, 2);
    }

    void whatCannotBePrintedSaysWhy()
    {
        Desk desk;
        Answers answers;
        QVERIFY(!TZVReportManager(&desk.party, "Nothing_List1").Execute());
        QVERIFY(!TZVReportManager(&desk.party).Execute());
        QVERIFY(!TZVReportManager(&desk.party).PrintReportDef(99, "XXXX_List1"));
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("", desk.rows);
        const TestPrinter none(QStringList{});
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("cbxPrinters")->isVisible() && dialog.findChild<QWidget *>("lblNoPrinters")->isVisible());
            Trigger(dialog, "btnOK");
            QVERIFY(dialog.isVisible());
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(!manager.Execute());
        QCOMPARE(answers.texts,
                 (QStringList{"No data in report item", "No printouts defined", "AddMainDataSet: \"DataSet.Name\" not assigned",
                              "No printers installed !"}));
    }

    // The module's options stand in the dialog, change what is printed, and stay the module's.
    void optionsOfTheModule()
    {
        Desk desk;
        TestPrinter printer;
        QCheckBox options("Only the first");
        options.setObjectName("chkFirst");
        connect(&options, &QCheckBox::toggled, this, [&](bool on) {
            desk.rows.SetFilter("Name = 'First entry'");
            desk.rows.SetFiltered(on);
        });
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        manager.SetOwnerFrame(&options);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Trigger(dialog, "chkFirst"));
            Trigger(dialog, "btnOK");
        });
        QVERIFY(manager.Execute());
        QVERIFY(printer.text.contains("First entry") && !printer.text.contains("Second entry"));
        QVERIFY(!options.parent());
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("chkFirst"));
            Trigger(dialog, "btnOK");
        });
        QVERIFY(TZVReportManager(&desk.party, "XXXX_List1").Execute());
    }

    void whatTwoDesignAtOnceIsStoredTwice()
    {
        Desk desk("admin");
        Answers answers{mrYes, mrOk};
        AnswerDialog([&](QWidget &dialog) {
            AnswerDialog([&](QWidget &admin) {
                AnswerDialog([&](QWidget &designer) {
                    desk.clinic.Run("UPDATE ReportDef SET RowVersion = RowVersion + 1");
                    QVERIFY(Type(designer, "edtMain", "Mine"));
                    designer.findChild<QWidget *>("canvas")->setFocus();
                    designer.close();
                });
                QVERIFY(Trigger(admin, "btnDesign"));
                admin.close();
            });
            QVERIFY(Trigger(dialog, "btnDesign"));
        });
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        QVERIFY(!manager.Execute());
        QVERIFY2(answers.texts.value(1).startsWith("Somebody else has changed or deleted it"), qPrintable(answers.texts.join('|')));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM ReportDef WHERE INSTR(CAST(Template AS TEXT), 'Mine') > 0 AND Active = 0").toInt(), 1);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM ReportDef WHERE INSTR(CAST(Template AS TEXT), 'Mine') > 0").toInt(), 1);
    }

    // "Design" in the print dialog: the title of the list is changed, a copy is made and both are put out of use.
    void administratorsChangePrintouts()
    {
        Desk desk("admin");
        TestPrinter printer;
        const auto print = [&] {
            TZVReportManager manager(&desk.party, "XXXX_List1");
            manager.AddMainDataSet("XXXX", desk.rows);
            return manager.Execute();
        };
        const auto isShipped = [&] {
            return desk.clinic.Value("SELECT d.Template FROM ReportDef d JOIN ReportItem i ON i.ReportItemID = d.ReportItemID "
                                     "WHERE i.ReportName = 'XXXX_List1' AND d.Name = 'XXXX'").toByteArray().contains("include 'ClinicHead'");
        };
        Answers answers{mrYes, mrYes, mrYes};
        AnswerDialog([&](QWidget &dialog) {
            AnswerDialog([&](QWidget &admin) {
                QCOMPARE(admin.windowTitle(), "Edit printouts");
                AnswerDialog([](QWidget &designer) { designer.close(); });
                QVERIFY(Trigger(admin, "btnDesign"));       // only looked at: it is still the shipped one
                QVERIFY(isShipped());
                AnswerDialog([](QWidget &designer) {
                    QCOMPARE(designer.windowTitle(), "XXXX");
                    QVERIFY(Type(designer, "edtMain", "All findings"));
                    designer.findChild<QWidget *>("canvas")->setFocus();
                    designer.close();
                });
                QVERIFY(Trigger(admin, "btnDesign"));
                AnswerDialog([](QWidget &properties) {
                    QVERIFY(Type(properties, "edtRepoName", " Kort lista ") && Trigger(properties, "cbxActive") && Trigger(properties, "cbxActive"));
                    AnswerDialog([](QWidget &designer) { designer.close(); });
                    Trigger(properties, "btnOK");
                });
                QVERIFY(Trigger(admin, "btnCopy"));
                QCOMPARE(admin.findChild<TZVTreeList *>("lvRepo")->GetFocusedRow()->GetText(0), "Kort lista");
                admin.close();
            });
            QVERIFY(Trigger(dialog, "btnDesign"));
        });
        QVERIFY(!print());
        QCOMPARE(answers.texts, QStringList(3, "Do you want to save changes?"));
        QVERIFY(!isShipped());
        AnswerDialog([](QWidget &list) {
            auto *names = list.findChild<QListWidget *>("lbReportList");
            QCOMPARE(names->count(), 2);
            QCOMPARE(names->item(0)->text(), "Kort lista");
            TestPrinter::Confirm();
            Trigger(list, "btnPrint");
        });
        QVERIFY(print());
        QVERIFY2(printer.text.contains("All findings"), qPrintable(printer.text));

        AnswerDialog([](QWidget &list) {
            AnswerDialog([](QWidget &admin) {
                for (int i = 0; i < 2; ++i) {
                    admin.findChild<TZVTreeList *>("lvRepo")->SetSelectedRow(i);
                    AnswerDialog([](QWidget &properties) {
                        Trigger(properties, "cbxActive");
                        Trigger(properties, "btnOK");
                    });
                    QVERIFY(Trigger(admin, "btnEdit"));
                }
                QVERIFY(Trigger(admin, "cbxHideInactive"));
                QVERIFY(!Trigger(admin, "btnDesign"));          // nothing is left in the list
                admin.close();
            });
            QVERIFY(Trigger(list, "btnDesign"));
        });
        QVERIFY(!print());
        AnswerDialog([](QWidget &list) {
            QCOMPARE(list.findChild<QListWidget *>("lbReportList")->count(), 0);
            Trigger(list, "btnClose");
        });
        QVERIFY(!print());
        desk.session.adminLevel = 0;
        answers.texts.clear();
        QVERIFY(!print());
        QCOMPARE(answers.texts, QStringList{"No printouts defined"});
    }

    void formsAreDrawnShownAndDeleted()
    {
        Desk desk("admin");
        TZVReportManager manager(&desk.party);
        QVERIFY(!manager.CreateFormReport(0) && !manager.CreateFormReport(99));
        Answers answers{mrYes, mrNo, mrYes};
        QStringList shown;
        FormInputHook = [&](QDialog &, TZVReport &report) { shown << report.GetReport().findChild<TZVppEdit *>()->GetUserName(); };
        AnswerDialog([&](QWidget &admin) {
            QCOMPARE(admin.windowTitle(), "Forms design");
            AnswerDialog([](QWidget &properties) {
                Type(properties, "edtRepoName", "Aaa");
                AnswerDialog([](QWidget &designer) {
                    auto *palette = designer.findChild<QTreeWidget *>("treePalette");
                    emit palette->itemActivated(palette->findItems("Edit", Qt::MatchExactly | Qt::MatchRecursive).first(), 0);
                    designer.close();
                });
                Trigger(properties, "btnOK");
            });
            QVERIFY(Trigger(admin, "btnNew"));
            admin.findChild<TZVTreeList *>("lvRepo")->SetSelectedRow(0);
            AnswerDialog([](QWidget &window) { window.close(); });
            QVERIFY(Trigger(admin, "btnPrint"));
            QVERIFY(Trigger(admin, "btnDelete") && Trigger(admin, "btnDelete"));       // No, then Yes
            admin.close();
        });
        manager.EditPrintouts();
        FormInputHook = nullptr;
        QCOMPARE(shown, QStringList{"Edit1"});
        QCOMPARE(answers.texts.last(), "Do you want to delete selected printout?");
        QVERIFY(!CoReport::CreateRemote("localhost")->GetForms(desk.session.ticket).Locate("FormName", "Aaa"));
    }

    void aFormThatDocumentsUseIsDesignedTwice()
    {
        Desk desk("admin");
        desk.clinic.Run("UPDATE DocumentAttachment SET DocFormID = 901");
        const auto facade = CoReport::CreateRemote("localhost");
        const int before = facade->GetForms(desk.session.ticket).RecordCount();
        Answers answers{mrYes, mrYes};
        AnswerDialog([&](QWidget &admin) {
            auto *const list = admin.findChild<TZVTreeList *>("lvRepo");
            list->SetSelectedRow(list->FindRow(0, "Hälsointyg"));
            for (const char *const part : {"Edit", "Memo"}) {
                AnswerDialog([part](QWidget &designer) {
                    auto *palette = designer.findChild<QTreeWidget *>("treePalette");
                    emit palette->itemActivated(palette->findItems(part, Qt::MatchExactly | Qt::MatchRecursive).first(), 0);
                    designer.close();
                });
                QVERIFY(Trigger(admin, "btnDesign"));
            }
            admin.close();
        });
        TZVReportManager(&desk.party).EditPrintouts();
        const QByteArray designed = facade->GetForm(desk.session.ticket, 901).Bytes("Form");
        QVERIFY2(designed.contains("Edit1") && designed.contains("Memo1"), designed);
        QCOMPARE(facade->GetForms(desk.session.ticket).RecordCount(), before);
    }

    void twoWhoDesignOneFormAtOnceBothKeepTheirWork()
    {
        Desk desk("admin");
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket colleague = desk.clinic.Login("admin");
        const Recordset before = facade->GetForms(colleague);
        Answers answers{mrYes};
        AnswerDialog([&](QWidget &admin) {
            AnswerDialog([&](QWidget &designer) {
                Recordset form = facade->GetForm(colleague, before.Int("DocFormID"));
                form.Set("Form", QVariant(QByteArray("the colleague's")));
                form.Post();
                facade->SaveForm(colleague, form);
                designer.close();
            });
            QVERIFY(Trigger(admin, "btnDesign"));
            admin.close();
        });
        TZVReportManager(&desk.party).EditPrintouts();
        QCOMPARE(answers.texts.size(), 2);
        QVERIFY(answers.texts[1].contains("stored as a new one"));
        const auto active = [](Recordset forms) {
            int count = 0;
            for (forms.First(); !forms.Eof(); forms.Next())
                count += forms.Bool("Active");
            return count;
        };
        QCOMPARE(facade->GetForms(colleague).RecordCount(), before.RecordCount() + 1);
        QCOMPARE(active(facade->GetForms(colleague)), active(before));         // nobody who writes a letter has to choose between them
        QCOMPARE(facade->GetForm(colleague, before.Int("DocFormID")).Bytes("Form"), "the colleague's");
    }

    void templatesOfPlugins()
    {
        Desk desk("admin");
        const QString id = "{0B1C7A52-3D54-4C62-9C0E-5A5E3F0F2C11}";
        desk.clinic.store.Begin(true);
        desk.clinic.store.Insert("PluginReport", {{"PluginReportID", id}, {"Name", "Patients"}});
        desk.clinic.store.Insert("PluginReportTemplate", {{"PluginReportID", id}, {"TemplateName", "Main"},
                                                          {"Template",
                                                           QByteArray("object R: TppReport; object D: TppBand; object T: TppDBText; "
                                                                      "DataField = 'Name'; end; end; end")}});
        desk.clinic.store.Commit();
        TestPrinter printer;
        Answers answers;
        TZVReportManager manager(&desk.party);
        manager.AddMainDataSet("XXXX", desk.rows);
        const QTemporaryDir folder;
        QVERIFY(!manager.RunReportByGUID(id, "XXXX_List1", TZVReportManager::gmArchive, {}, {}, "Main"));
        QCOMPARE(answers.texts, QStringList{"Filename is empty"});
        QVERIFY(!manager.RunReportByGUID(QUuid().toString(), "XXXX_List1", TZVReportManager::gmArchive, folder.filePath("a.raf"), {}, "Main"));
        QVERIFY(manager.RunReportByGUID(id, "XXXX_List1", TZVReportManager::gmArchive, folder.filePath("a.raf"), {}, "Main"));
        QCOMPARE(PageFileReader(folder.filePath("a.raf")).ReadPage(1).Text().count("entry"), 2);
        QCOMPARE(desk.Logged(), 0);
        TestPrinter::Confirm();
        QVERIFY(manager.PrintReportByGUID(id, "XXXX_List1", "Patients of today", "Main"));
        QCOMPARE(desk.Logged("ReportDefName = 'Patients of today'"), 1);
    }

    // The second is told, and only another Yes replaces what the first one has designed.
    void ofTwoWhoDesignATemplateOfAPluginNoneLosesItUnasked()
    {
        Desk desk("admin");
        const QString id = "{0B1C7A52-3D54-4C62-9C0E-5A5E3F0F2C11}";
        desk.clinic.Run("INSERT INTO PluginReport (PluginReportID, Name) VALUES (?, 'Patients')", {id});
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket colleague = desk.clinic.Login("admin");
        const QByteArray theirs = "object R: TppReport; object D: TppBand; end; end";
        for (const TModalResult again : {mrNo, mrYes}) {
            const Answers answers{mrYes, again};
            AnswerDialog([&](QWidget &designer) {
                Recordset now = facade->GetReportDefByGUID(colleague, id, "Main");
                now.Set("Template", QVariant(theirs));
                now.Post();
                facade->SaveReportDefByGUID(colleague, now);
                designer.close();
            });
            TZVReportManager(&desk.party).DesignReportByGUID(id, "XXXX_List1", "Patients", "Main");
            QCOMPARE(answers.texts.size(), 2);
            QCOMPARE(facade->GetReportDefByGUID(colleague, id, "Main").Bytes("Template") == theirs, again == mrNo);
            SetNow(Now().AddMinutes(1));
        }
    }
};

TEST_CLASS(TestPrinting)
#include "printing.moc"
