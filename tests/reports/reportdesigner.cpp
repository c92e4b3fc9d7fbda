#include "reports/designcanvas.h"
#include "reports/designdialogs.h"
#include "reports/designer.h"
#include "reports/propertylist.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestReportDesigner : public QObject {
    Q_OBJECT

    struct Design {
        Design()
            : rows(QList<FieldDef>{{"Sort", FieldType::String, 10}, {"Text", FieldType::String, 40}}),
              patient(QList<FieldDef>{{"MobilePhone", FieldType::String, 40}})
        {
            rows.AddRow({"a", "one"});
            rows.AddRow({"b", "two"});
            patient.AddRow({"070-12 34"});
            report.setObjectName("Report");
            report.mainPipeline = report.AddPipeline(std::make_unique<TppDBPipeline>("MainDataSet", "Order", rows));
            report.AddPipeline(std::make_unique<TppDBPipeline>("Patient", "Patient", patient));
            report.LoadTemplate("object Report: TppReport; Units = utMillimeters\n  object H: TppBand; Kind = bkHeader; Height = 20; end\n"
                                "  object D: TppBand; Height = 10; object T: TppDBText; Width = 50; DataField = 'Text'; end; end\nend");
            designer = std::make_unique<TppDesigner>(report, "Test", true);
            designer->show();
            canvas = designer->findChild<DesignCanvas *>();
            properties = designer->findChild<PropertyList *>();
            palette = designer->findChild<QTreeWidget *>("treePalette");
        }
        QTreeWidgetItem *Tool(const QString &page, const QString &name)
        {
            for (int i = 0; i < palette->topLevelItemCount(); ++i)
                for (int j = 0; palette->topLevelItem(i)->text(0) == page && j < palette->topLevelItem(i)->childCount(); ++j)
                    if (palette->topLevelItem(i)->child(j)->text(0) == name)
                        return palette->topLevelItem(i)->child(j);
            return nullptr;
        }
        QString Text()
        {
            report.Start();
            return report.GetPage(1).Text().simplified();
        }

        Recordset rows, patient;
        TppReport report;
        std::unique_ptr<TppDesigner> designer;
        DesignCanvas *canvas;
        PropertyList *properties;
        QTreeWidget *palette;
    };

private slots:
    void subreportsHaveTheirTabsFromTheStart()
    {
        TppReport report;
        report.LoadTemplate("object Report: TppReport\n  object D: TppBand; object S: TppSubReport; object R: TppBand; end; end; end\nend");
        TppDesigner designer(report, "Test", false);
        designer.show();
        const auto *tabs = designer.findChild<QTabBar *>("tbsPages");
        QCoreApplication::processEvents();
        QVERIFY(tabs->isVisible() && tabs->height() > 15 && tabs->rect().contains(tabs->tabRect(1).center()));
    }

    void thePreviewTellsWhatDoesNotWork()
    {
        Design d;
        Answers answers;
        const auto preview = [&] {
            AnswerDialog([](QWidget &window) { window.close(); });
            return Trigger(*d.designer, "btnPreview");
        };
        QVERIFY(preview());
        QCOMPARE(answers.texts, QStringList());
        d.report.findChild<TppDBText *>("T")->dataField = "Texxt";
        QVERIFY(preview());
        QVERIFY(answers.texts.value(0).contains("field Order.Texxt"));
    }

    void fieldsAndGroupsAreAddedAndTakenBack()
    {
        Design d;
        const QByteArray before = d.report.SaveTemplate();
        // A field is chosen, and a click puts it where the mouse is.
        emit d.palette->itemClicked(d.Tool("Patient", "MobilePhone"), 0);
        QTest::mouseClick(d.canvas, Qt::LeftButton, {}, QPoint(200, 50));
        auto *phone = d.report.findChild<TppDBText *>("DBText1");
        QVERIFY(phone && phone->parent()->objectName() == "H");
        QCOMPARE(phone->dataPipeline, "Patient");
        QCOMPARE(qRound(phone->left), qRound(200 / 96.0 * 25.4));
        QCOMPARE(d.Text(), "070-12 34 one two");

        d.canvas->Select({d.report.findChild<TppBand *>("D")});
        emit d.palette->itemActivated(d.Tool("Bands", "Group header"), 0);
        d.properties->Set("GroupBy", "Sort");
        emit d.palette->itemActivated(d.Tool("Order", "Sort"), 0);
        QCOMPARE(d.Text(), "070-12 34 a one b two");
        for (int i = 0; i < 4; ++i)
            QVERIFY(Trigger(*d.designer, "btnUndo"));
        QVERIFY(!Trigger(*d.designer, "btnUndo"));
        QCOMPARE(d.report.SaveTemplate(), before);
        QCOMPARE(d.Text(), "one two");
        for (int i = 0; i < 4; ++i)
            QVERIFY(Trigger(*d.designer, "btnRedo"));
        QCOMPARE(d.Text(), "070-12 34 a one b two");
    }

    void componentsAreMovedAndChanged()
    {
        Design d;
        auto *text = d.report.findChild<TppDBText *>("T");
        const auto drag = [&](QPoint from, QPoint to) {
            QTest::mousePress(d.canvas, Qt::LeftButton, {}, from);
            QTest::mouseMove(d.canvas, to);
            QMouseEvent move(QEvent::MouseMove, to, d.canvas->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(d.canvas, &move);
            QTest::mouseRelease(d.canvas, Qt::LeftButton, {}, to);
        };
        // The header is 20 mm high below its caption, then come the caption of the detail and its text.
        const int detail = 20 + qRound(20 / 25.4 * 96) + 20;
        drag({10, detail + 8}, {10 + 38, detail + 8});
        QCOMPARE(text->left, 10.0);
        QTest::keyClick(d.canvas, Qt::Key_Right);
        QTest::keyClick(d.canvas, Qt::Key_Left, Qt::ShiftModifier);
        QCOMPARE(text->left, 11.0);
        QCOMPARE(text->width, 49.0);
        drag({60, detail + 8}, {60, 40});          // into the header
        QCOMPARE(text->parent()->objectName(), "H");

        Answers answers;
        d.properties->Set("Font.Size", "big");
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(text->fontSize, 10.0);
        d.properties->Set("Font.Style", "fsBold, fsItalic");
        QVERIFY(text->fontStyle == (TppTextual::fsBold | TppTextual::fsItalic));
        d.properties->Set("Visible", "=Text <> 'two'");
        QVERIFY(d.report.SaveTemplate().contains("Visible := Text <> 'two'"));
        d.properties->Set("Visible", "True");
        QVERIFY(!d.report.SaveTemplate().contains("Visible"));

        d.properties->Set("UserName", "Dose");
        d.canvas->Select({text});
        QVERIFY(Trigger(*d.designer, "btnCopy") && Trigger(*d.designer, "btnPaste"));
        QCOMPARE(d.report.findChildren<TppDBText *>().size(), 2);
        QCOMPARE(text->GetUserName(), "Dose");
        QVERIFY(d.canvas->Selection().first()->GetUserName() != "Dose");
        QVERIFY(Trigger(*d.designer, "btnCut") && Trigger(*d.designer, "btnDelete"));       // the pasted one; a band stays selected
        QCOMPARE(d.report.findChildren<TppDBText *>().size(), 0);
        // Typed and never left: it counts all the same.
        d.canvas->Select({&d.report});
        QVERIFY(Type(*d.designer, "edtMain", "New title"));
        d.designer->close();
        QCOMPARE(d.report.userName, "New title");
    }

    void fillableComponentsHaveTheirMenus()
    {
        Design d;
        TppBand *band = d.report.findChild<TppBand *>("H");
        QList<TppComponent *> parts;
        for (const char *name : {"Edit", "CheckBox", "Date"}) {
            d.canvas->Select({band});
            emit d.palette->itemActivated(d.Tool("Standard Components", name), 0);
            parts << d.canvas->Selection().first();
        }
        const auto entries = [&](TppComponent *component) {
            QStringList names;
            for (const QAction *action : d.designer->MakeMenu(component)->actions())
                names << action->text();
            return names;
        };
        const QStringList edit = entries(parts[0]);
        QVERIFY(edit.contains("Tab order...") && edit.contains("Edit mask...") && !edit.contains("AutoSize") && !edit.contains("WordWrap"));
        const QStringList box = entries(parts[1]);
        QVERIFY(box.contains("Checked") && box.contains("ReprintOnOverFlow") && box.contains("Tab order..."));
        TmyDBCheckBox data;
        QVERIFY(entries(&data).contains("Settings...") && !entries(&data).contains("Checked"));

        const auto order = [&](const std::function<void(QWidget &)> &answer) {
            AnswerDialog(answer);
            QMenu *menu = d.designer->MakeMenu(parts[0]);
            menu->findChild<QAction *>("TabOrder")->trigger();
            return QList<int>{parts[0]->tag, parts[1]->tag, parts[2]->tag};
        };
        d.canvas->Select({parts[1]});
        QCOMPARE(order([](QWidget &dialog) { Trigger(dialog, "btnCancel"); }), (QList<int>{3, 4, 5}));
        QCOMPARE(d.canvas->Selection(), parts.mid(1, 1));       // Delete takes away what was chosen before
        QCOMPARE(order([](QWidget &dialog) {
            dialog.findChild<QListWidget *>("ListBoxObjects")->setCurrentRow(2);
            Trigger(dialog, "ButtonUp");
            Trigger(dialog, "btnOK");
        }), (QList<int>{1, 3, 2}));

        // The second page of a form has an order of its own.
        d.canvas->Select({band});
        emit d.palette->itemActivated(d.Tool("Standard Components", "SubReport"), 0);
        TppComponent *const page = d.canvas->Selection().first();
        d.canvas->SetOwner(page);
        d.canvas->Select({page->Parts<TppBand>().first()});
        emit d.palette->itemActivated(d.Tool("Standard Components", "Date"), 0);
        const QString added = d.canvas->Selection().first()->GetUserName();
        AnswerDialog([&](QWidget &dialog) {
            const auto *const fields = dialog.findChild<QListWidget *>("ListBoxObjects");
            QCOMPARE(fields->count(), 1);
            QCOMPARE(fields->item(0)->text(), added);
            Trigger(dialog, "btnCancel");
        });
        d.designer->MakeMenu(d.canvas->Selection().first())->findChild<QAction *>("TabOrder")->trigger();
    }
};

TEST_CLASS(TestReportDesigner)
#include "reportdesigner.moc"
