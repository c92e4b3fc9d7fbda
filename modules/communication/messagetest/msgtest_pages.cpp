#include "modules/communication/messagetest/msgtest_pages.h"
#include "controls/fields/monthcalendar.h"
#include "controls/pane.h"
#include "core/base/dates.h"
#include "core/facade/frameset.h"
#include "core/session/ask.h"
#include "frames/selectcasebook.h"
#include "framework/container.h"
#include "shell/definedmacros.h"
#include "shell/patients/getpatient.h"
#include "shell/patients/registerpatient.h"

using namespace ui;

QPushButton *TestButton(const char *name, const QString &caption, std::function<void()> click)
{
    QPushButton *const made = button(name, caption);
    on(made, &QPushButton::clicked, made, [click = std::move(click)] { click(); });
    return made;
}

QLineEdit *TestEdit(const char *name, const QString &text, Wide width)
{
    auto *const edit = MakeField<QLineEdit>(name, {}, width);
    edit->setText(text);
    return edit;
}

QCheckBox *TestBox(const char *name, const QString &caption, bool checked)
{
    auto *const box = MakeField<QCheckBox>(name, caption);
    box->setChecked(checked);
    return box;
}

QComboBox *TestChoice(const char *name, const QStringList &items)
{
    auto *const box = MakeField<QComboBox>(name, {}, Wide::Choice);
    box->addItems(items);
    return box;
}

QComboBox *ModuleChoice(const char *name)
{
    QStringList names;
    for (int number = miNone; number <= miAll; ++number)
        if (IntToModuleID(number) == number)
            names << ModuleIDIntToName(number);
    names.removeDuplicates();
    QComboBox *const box = TestChoice(name, names);
    box->setCurrentText(ModuleIDToName(miTest));
    return box;
}

TZVTreeList *TestList(const char *name, const QList<std::pair<QString, int>> &columns)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    for (const auto &[caption, width] : columns)
        list->AddColumn(caption, width).SetSingleLine(true);
    return list;
}

TZVTreeListRow *FillTestRow(TZVTreeListRow *row, const QStringList &texts)
{
    for (int column = 0; column < texts.size(); ++column)
        row->GetCell(column)->SetText(texts[column]);
    return row;
}

namespace {
QListWidget *Lines(const char *name)
{
    auto *const list = new QListWidget;
    list->setObjectName(name);
    list->setFixedHeight(6 * list->fontMetrics().lineSpacing());
    return list;
}

// Builds a command text from its parts as they are changed.
class CommandStringPage : public QWidget {
public:
    explicit CommandStringPage(TZVFrame &frame)
    {
        QComboBox *const users = TestChoice("cmbWorkFor", {});
        users->addItem("Ingen", -1);
        for (Recordset user = Ask(&IFrameSet::GetUnitUsers, FrameData()->unitID); !user.Eof(); user.Next())
            users->addItem(user.Text("Name"), user.Int("UserDataID"));
        date_->SetDate(Today());
        QLineEdit *const name = TestEdit("edtParamName"), *const value = TestEdit("edtParamValue");
        QGroupBox *const workFor = group("Arbeta för", row(workFor_, silent_), row(line("ArbetaförID:", user_), users),
                                         row(date_, TestButton("btnNoDate", "Noll datum", [this] { date_->SetDate(EmptyDate), Show(); })));
        setLayout(areas(page(
            row(command_, decode_, TestButton("btnRun", "Kör", [this, &frame] { frame.ExecuteCommand(command_->text()); })),
            group("Journal", row(journal_, noPopUps_, noMacro_), row(line("JournalTypeID:", caseBook_), line("PatientID:", patient_))), workFor,
            group("Öppna modul", row(open_, module_), line("DataRowID:", row_), row(line("ViewState", state_), line("ModuleCommand", kind_)),
                  row(line("ParamName", name), line("ParamValue", value)), line("OptionParamList", parameters_),
                  row(TestButton("btnAddParam", "Add", [=, this] { parameters_->addItem(name->text() + '=' + value->text()), Show(); }),
                      TestButton("btnDelParam", "Del", [this] { delete parameters_->currentItem(), Show(); }))),
            group("Macro", steps_,
                  row(TestButton("btnAddToMacro", "AddToMacro", [this] { steps_->addItem(ModuleCommand().GetText()); }),
                      TestButton("btnDeleteStep", "Delete", [this] { delete steps_->currentItem(); }),
                      TestButton("btnCreateMacroStr", "CreateMacroStr", [this] { CreateMacro(); }),
                      TestButton("btnExtractMacro", "ExtractMacro", [this] { ExtractMacro(); }), sequence_)))));
        workFor->setEnabled(false);
        on(journal_, &QCheckBox::toggled, workFor, [workFor](bool isOn) { workFor->setEnabled(isOn); });
        on(users, &QComboBox::currentIndexChanged, this, [=, this] { user_->setText(users->currentData().toString()); });
        for (QWidget *const field : QList<QWidget *>{journal_, noPopUps_, noMacro_, caseBook_, patient_, workFor_, silent_, user_, date_,
                                                     open_, module_, row_, state_, kind_, decode_})
            changes_.Watch(field);
        on(&changes_, &Changes::Changed, this, [this] { Show(); });
    }

private:
    TZVOpenJournalCommand Journal() const
    {
        TZVOpenJournalCommand journal;
        if (!journal_->isChecked())
            return journal;
        journal.SetJournalTypeID(CaseBookID(caseBook_->text().toInt()));
        journal.SetPatientID(PatientID(patient_->text().toInt()));
        journal.SetShowPopUps(!noPopUps_->isChecked());
        return journal;
    }
    TZVOpenModuleCommand ModuleCommand() const
    {
        TZVOpenModuleCommand command(ModuleIDFromName(module_->currentText()), ModuleClassFromName(kind_->currentText()));
        command.param.SetDataRowID(DataRowID(row_->text().toInt()));
        command.param.SetViewState(ViewStateFromName(state_->currentText()));
        for (int i = 0; i < parameters_->count(); ++i)
            command.param.params.Add(parameters_->item(i)->text().section('=', 0, 0), parameters_->item(i)->text().section('=', 1));
        return command;
    }
    void Show()
    {
        TZVMacroCommand step(Journal(), open_->isChecked() ? ModuleCommand() : TZVOpenModuleCommand());
        step.journal.SetRunMacro(!noMacro_->isChecked());
        if (workFor_->isChecked()) {
            step.journal.workFor.SetUserID(UserDataID(user_->text().toInt()));
            step.journal.workFor.SetDate(date_->GetDate() == Today() ? EmptyDate : date_->GetDate());
            step.journal.workFor.SetShow(!silent_->isChecked());
        }
        command_->setText(decode_->isChecked() ? DecodeCommandText(step.GetText()) : step.GetText());
    }
    void CreateMacro()
    {
        TZVMacroListCommand macro;
        macro.journal = Journal();
        macro.SetHaltBetweenSteps(sequence_->isChecked());
        for (int i = 0; i < steps_->count(); ++i)
            if (const QString step = steps_->item(i)->text(); !step.startsWith('*'))
                macro.Add(step);
        command_->setText(macro.GetText());
    }
    void ExtractMacro()
    {
        const TZVMacroListCommand macro(command_->text());
        const auto truth = [](bool value) { return QString(value ? "True" : "False"); };
        steps_->clear();
        steps_->addItems({"*PopUp=" + truth(macro.journal.GetShowPopUps()), "*Sequence=" + truth(macro.GetHaltBetweenSteps()),
                          "*PatID=" + QString::number(macro.journal.GetPatientID().value),
                          "*JournalTypeID=" + QString::number(macro.journal.GetJournalTypeID().value)});
        for (int i = 0; i < macro.Count(); ++i)
            steps_->addItem(macro.GetStep(i));
        steps_->addItem("*End*");
    }

    QCheckBox *const journal_ = TestBox("chkJournal", "Journal"), *const noPopUps_ = TestBox("chkNoPopUps", "Inga popupper"),
              *const noMacro_ = TestBox("chkNoDefaultMacro", "NoDefaultMacro"), *const workFor_ = TestBox("chkWorkFor", "Arbeta för"),
              *const silent_ = TestBox("chkSilent", "Silent"), *const open_ = TestBox("chkOpenModule", "Öppna modul"),
              *const decode_ = TestBox("chkDecode", "Decode"),
              *const sequence_ = TestBox("chkSequence", "Sequence");
    QLineEdit *const command_ = TestEdit("edtCommand", {}, Wide::Page), *const caseBook_ = TestEdit("edtJournalTypeID", "-1", Wide::Code),
              *const patient_ = TestEdit("edtPatientID", "-1", Wide::Code), *const user_ = TestEdit("edtWorkForID", "-1", Wide::Code),
              *const row_ = TestEdit("edtDataRowID", "-1", Wide::Code);
    TZVDropDownMonthCalendar *const date_ = MakeField<TZVDropDownMonthCalendar>("edtWorkForDate");
    QComboBox *const module_ = ModuleChoice("ComboBox2"), *const state_ = TestChoice("cmbViewState", {"vsNone", "vsView", "vsEdit"}),
              *const kind_ = TestChoice("cmbModuleCommand", {"mcOverView", "mcEdit", "mcNew", "mcView"});
    QListWidget *const parameters_ = Lines("lstOptionParams"), *const steps_ = Lines("lstMacro");
    Changes changes_;
};

// The dialogs that other systems open with what they know of a patient.
class DivPage : public QWidget {
public:
    DivPage(TZVFrame &frame, QLineEdit *command)
    {
        QLineEdit *const module = TestEdit("edtInfoModule", ModuleIDToName(miPatAttributes)), *const option = TestEdit("edtInfoParam");
        auto *const lblClass = MakeField<QLabel>("lblClassName"), *const lblName = MakeField<QLabel>("lblComponentName");
        setLayout(areas(page(
            group("Patient", line("Name", name_), row(line("BirthDate", birthDate_), line("CodeNumber", codeNumber_)),
                  row(useXML_, deceased_, relatives_, codes_),
                  row(patientList_, caseBooks_), row(mayRegister_, defaultCaseBook_),
                  row(TestButton("btnGetPatient", "Open Get Patient with xml", [this] { GetPatient(); }),
                      TestButton("btnRegNew", "RegNew", [this] { Run(TRegNewPatient()); }),
                      TestButton("btnUpdatePatient", "UpdatePatient", [this] { Run(TUpdatePatient()); }))),
            group("EditPatientInfo", row(line("ModuleID", module), line("Param", option), TestButton("btnMakeEditPatientInfo", "Make Command", [=] {
                TZVEditPatientInfoMacroCommand edit;
                edit.SetModuleID(ModuleIDFromName(module->text()));
                edit.Params().Add("Param", option->text());
                command->setText(edit.GetCommandText());
            }))),
            group("SelectCaseBook", row(TestButton("btnSelectCaseBook", "SelectCaseBook", [this] { SelectCaseBook(); }), caseBookID_, caseBookName_)),
            group("Focus", lblClass, lblName), stretch())));
        on(qApp, &QApplication::focusChanged, this, [=, frame = QPointer(&frame)](QWidget *, QWidget *now) {
            if (!now || !frame || !frame->isAncestorOf(now))
                return;
            lblClass->setText(QString("ClassName.....: ") + now->metaObject()->className());
            lblName->setText("ComponentName.: " + now->objectName());
        });
    }

private:
    PatientAttributes::TXMLPatientAttributes FillTestPatientData() const
    {
        const auto data = NewPatientAttributes();
        const auto fill = [](const TXMLNode &node, std::initializer_list<std::pair<const char *, QString>> values) {
            for (const auto &[name, value] : values)
                node.Child(name).SetNodeText(value);
        };
        const auto place = [&](const TXMLNode &address) { fill(address, {{"Address1", "Provgatan 1"}, {"ZipCode", "111 11"}, {"City", "Norrstad"}, {"Country", "Sverige"}}); };
        const auto patient = data.Patient();
        fill(patient, {{"Name", name_->text()}, {"BirthDate", birthDate_->text()}, {"CodeNumber", codeNumber_->text()}, {"Sex", "F"}, {"Nationality", "Svensk"},
                       {"Language", "Svenska"}, {"MartialStatus", "Gift"}, {"PhoneNumber", "08-465 004 90"}, {"WorkPhone", "08-465 004 91"},
                       {"MobilePhone", "070-174 06 90"}, {"Email", "tora.prov@post.example"}, {"FamilyDoctorCodeSystem", "HSA"}, {"FamilyDoctorCode", "12"},
                       {"FamilyDoctorUnitCodeSystem", "HSA"}, {"FamilyDoctorUnitCode", "3"}, {"FamilyDoctorStatus", "Listad"}});
        place(patient.Address());
        if (deceased_->isChecked()) {
            patient.SetDeceased(true);
            patient.SetDeceasedDate(DateTimeToXMLDate(Today()));
        }
        for (int i = 1; relatives_->isChecked() && i <= 3; ++i) {
            const auto relative = patient.Relative().Add();
            fill(relative, {{"Name", QString("Prov, Barn %1").arg(i)}, {"RelativeType", "Barn"}, {"MobilePhone", QString("070-174 06 9%1").arg(i)}});
            place(relative.Address());
        }
        for (int i = 1; codes_->isChecked() && i <= 5; ++i) {
            const auto code = patient.Code().Add();
            code.SetName(QString("Kod %1").arg(i));
            code.SetValue(QString::number(1000 + i));
        }
        return data;
    }
    void Run(auto dialog) const
    {
        dialog.SetPatientData(FillTestPatientData());
        dialog.Execute();
    }
    void GetPatient() const
    {
        TGetPatientInterfaceImplementor choice;
        choice.SetFindPatient(patientList_->isChecked());
        choice.SetSelectCaseBook(caseBooks_->isChecked());
        choice.UseDefaultCaseBook = defaultCaseBook_->isChecked();
        if (useXML_->isChecked())
            choice.SetPatientData(FillTestPatientData());
        const QScopedValueRollback registering(TRegNewPatient::dialog, mayRegister_->isChecked() ? TRegNewPatient::dialog : nullptr);
        MessageDlgDefault(choice.Execute() ? "Selected" : "Not.. Selected", mtInformation, mbOK);
    }
    void SelectCaseBook()
    {
        TfrmSelectCasebook dialog(this);
        dialog.SetCaseBookID(CaseBookID(caseBookID_->text().toInt()));
        if (dialog.ShowModal() != mrOk)
            return;
        caseBookID_->setNum(dialog.CaseBookID.value);
        caseBookName_->setText(dialog.CaseBookName);
    }

    QLineEdit *const name_ = TestEdit("edtName", "Prov, Tora", Wide::Name), *const birthDate_ = TestEdit("edtBirthDate", "1975-03-09"),
              *const codeNumber_ = TestEdit("edtCodeNumber", "19750309T024");
    QCheckBox *const useXML_ = TestBox("chkUseXML", "UseXML", true), *const deceased_ = TestBox("chkDeceased", "Deceased"),
              *const relatives_ = TestBox("chkAddRelatives", "Add Relatives"), *const codes_ = TestBox("chkAddCodes", "Add Codes"),
              *const patientList_ = TestBox("chkPatientList", "PatientListVisible", true),
              *const caseBooks_ = TestBox("chkJournalSelect", "JournalSelectVisible", true),
              *const mayRegister_ = TestBox("chkRegNewPat", "RegNewPatVisible", true),
              *const defaultCaseBook_ = TestBox("chkDefaultJournaltype", "UseDefaultJournaltypeID");
    QLabel *const caseBookID_ = MakeField<QLabel>("lblCaseBookID"), *const caseBookName_ = MakeField<QLabel>("lblCaseBookName");
};
}

QWidget *MakeCommandStringPage(TZVFrame &frame)
{
    return new CommandStringPage(frame);
}

QWidget *MakeDivPage(TZVFrame &frame, QLineEdit *command)
{
    return new DivPage(frame, command);
}

QWidget *MakeDefinedCommandsPage(TZVFrame &frame, QLineEdit *command)
{
    QLineEdit *const address = TestEdit("edtURL", "http://127.0.0.1:8001/", Wide::Name), *const caption = TestEdit("edtTabCaption", "Test"),
              *const report = TestEdit("edtReportGUID", QUuid().toString(), Wide::Name), *const parameter = TestEdit("edtRunParam", "-1", Wide::Number);
    QCheckBox *const hidePath = TestBox("chkHideURLPath", "Hide URL Path", true), *const silent = TestBox("chkURLSilent", "Silent");
    return page(row(command, TestButton("btnExecuteDefined", "Execute", [command, &frame] { frame.ExecuteCommand(command->text()); })),
                group("URL", line("URL", address), line("Caption", caption), row(hidePath, silent, TestButton("btnMakeURL", "Make Command", [=] {
                    TZVURLMacroCommand web;
                    web.URL = address->text();
                    web.Caption = caption->text();
                    web.HideURLPath = hidePath->isChecked();
                    web.Silent = silent->isChecked();
                    command->setText(web.GetCommandText());
                }))),
                group("Report", line("GUID", report), line("RunParam (integer)", parameter, TestButton("btnMakeReport", "Make Command", [=] {
                    TZVRunReportMacroCommand run;
                    run.SetDllID(QUuid(report->text()));
                    run.SetRunParam(parameter->text().toInt());
                    command->setText(run.GetCommandText());
                }))), stretch());
}

QWidget *MakeRunListPage(TZVFrame &frame)
{
    QCheckBox *const jobList = TestBox("chkJobList", "JobList"), *const all = TestBox("chkAll", "All", true);
    QPlainTextEdit *const text = MakeField<QPlainTextEdit>("memRunList");
    return pane(column(row(jobList, all, TestButton("btnRunList", "Execute", [=, &frame] {
        text->setPlainText(ContainerOf(*frame.GetParty()).GetLayoutCommand(jobList->isChecked(), all->isChecked()).replace("#", "#\n"));
    })), text));
}

QWidget *MakeTestSettingsPage()
{
    QLineEdit *const path = TestEdit("edtPath", {}, Wide::Name), *const data = TestEdit("edtData", {}, Wide::Name);
    return page(line("Path", path), line("Data", data), row(TestButton("btnCreateRegistPath", "CreateRegistPath", [=] {
        if (!path->text().remove('\\').isEmpty())
            FrameData()->settings->GetItem(path->text())->SetValue(data->text());
    })), stretch());
}
