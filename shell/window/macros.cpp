#include "shell/window/macros.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/macrodialogs.h"
#include "framework/module.h"
#include "shell/window/commands.h"
#include "shell/window/messages.h"
#include "shell/window/window.h"

TfrmSelectMacro::TfrmSelectMacro(QWidget *owner, const MacroPlace &place)
    : TZVStoredPosForm(owner, "frmSelectMacro"), kind_(place.kind), lstMacroList(new QListWidget)
{
    helpContext = HelpContext(23);
    setWindowTitle(tr("Macro list"));
    lstMacroList->setObjectName("lstMacroList");
    for (const bool user : {true, false})
        for (const QString &id : store_.GetAttached(user, place)) {
            macros_.append({id, user});
            new QListWidgetItem(Icon(user ? "macro" : "macrocommon"), store_.FindMacroByName(user, kind_, id), lstMacroList);
        }
    setLayout(ui::column(lstMacroList, ButtonRow({.helpCaption = tr("&Help")})));
    lstMacroList->setCurrentRow(0);
    OKButton()->setEnabled(!macros_.isEmpty());
    on(lstMacroList, &QListWidget::itemSelectionChanged, OKButton(), [=, this] { OKButton()->setEnabled(!lstMacroList->selectedItems().isEmpty()); });
    on(lstMacroList, &QListWidget::itemDoubleClicked, OKButton(), &QPushButton::click);
}

QString TfrmSelectMacro::GetSelectedMacroCommand() const
{
    const TCommandIDRec chosen = macros_.value(lstMacroList->currentRow());
    return store_.GetMacroCommandCaption(chosen.user, kind_, chosen.id);
}

TfrmMacroSimpleCreate::TfrmMacroSimpleCreate(QWidget *owner, const MacroPlace &place, const QString &placeName, const QString &command, bool isStartMacro)
    : TZVStoredPosForm(owner, "frmMacroSimpleCreate"),
      edtMacroName(static_cast<QLineEdit *>(ui::MakeField("edtMacroName", {}, QMetaType::fromType<QString>(), ui::Wide::Name))),
      chkSetStartup(new QCheckBox(tr("Use as start macro")))
{
    helpContext = HelpContext(34);
    setWindowTitle(tr("Create module macro"));
    auto *const Label2 = ui::title(placeName);
    Label2->setObjectName("Label2");
    chkSetStartup->setObjectName("chkSetStartup");
    chkSetStartup->setChecked(isStartMacro);
    chkSetStartup->setEnabled(!isStartMacro);
    auto *const btnAdvanced = ui::button("btnAdvanced", tr("Adva&nced >>"));
    const auto store = [=, this] {
        const bool isStored = AddUserMacro(place, GetMacroName(), command, GetStartup());
        if (!isStored)
            edtMacroName->setFocus();
        return isStored;
    };
    setLayout(ui::column(ui::line(tr("Create module macro for:"), Label2), ui::line(tr("Macro name:"), edtMacroName), chkSetStartup,
                         ButtonRow({.onOK = store, .first = {btnAdvanced}})));
    on(btnAdvanced, &QPushButton::clicked, this, [this] { done(mrRetry); });
}

// In the main window

MacroPlace MacroActions::Place() const
{
    const CaseBookID caseBook = main_.GetActiveContainer()->GetParty()->GetCaseBookID();
    return caseBook == myWork ? MacroPlace(main_.frameData->unitID) : MacroPlace(caseBook);
}

void MacroActions::ChooseMacro()
{
    if (!main_.GetActiveContainer())
        return;
    if (main_.messages->GetBusyState()) {
        if (MessageDlgHelp(tr("Macro running. Do you want the macro to stop?"), mtInformation, mbOK | mbCancel, {}, mbOK) != mrOk)
            return;
        main_.commands->AbortMacro();
    }
    TfrmSelectMacro dialog(&main_, Place());
    if (dialog.ShowModal() == mrOk)
        main_.ExecuteCommandText(main_.commands->GetActiveJournalCommand() + dialog.GetSelectedMacroCommand());
}

void MacroActions::CreateMacro(bool isStartMacro)
{
    const TZVFramesetContainer *const active = main_.GetActiveContainer();
    if (!active)
        return;
    const CaseBookID caseBook = active->GetParty()->GetCaseBookID();
    const QString command = active->GetLayoutCommand(false, false);
    TfrmMacroSimpleCreate dialog(&main_, Place(),
                                 caseBook == myWork ? main_.frameData->unitName : main_.frameData->GetCaseBookName(caseBook), command,
                                 isStartMacro);
    if (dialog.ShowModal() == mrRetry)
        TfrmMacroEdit(&main_, dialog.GetMacroName(), dialog.GetStartup(), command, active->GetKind(), caseBook).ShowModal();
}

void MacroActions::StoreCommonRunList()
{
    if (const TZVFramesetContainer *const active = main_.GetActiveContainer())
        SaveCommonRunList(active->GetParty()->GetCaseBookID(), active->GetLayoutCommand(false, false));
}

#include "moc_macros.cpp"
