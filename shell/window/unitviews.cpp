#include "shell/window/unitviews.h"
#include "controls/layout.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "framework/container.h"
#include "framework/module.h"
#include "framework/storefrom.h"
#include "shell/window/window.h"

TfrmUnitPrivate::TfrmUnitPrivate(QWidget *owner)
    : TZVStoredPosForm(owner, "frmUnitPrivate"), rdoConcent(new QRadioButton(tr("&Has patient consent"))),
      rdoEmergensy(new QRadioButton(tr("&Emergency reason"))), memComment(new QPlainTextEdit)
{
    using namespace ui;
    helpContext = HelpContext(107);
    setWindowTitle(tr("Open patient private casebook entries"));
    rdoConcent->setObjectName("rdoConcent");
    rdoEmergensy->setObjectName("rdoEmergensy");
    memComment->setObjectName("memComment");
    memComment->setTabChangesFocus(true);
    auto *const warning = new QLabel;
    warning->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32, 32));
    auto *const text = new QLabel(tr("You are about to open casebook entries stated as private by the patient. "
                                     "Please select consent by the patient or state emergency reason."));
    text->setWordWrap(true);
    auto *const head = new QHBoxLayout;
    head->setSpacing(16);
    head->addWidget(warning, 0, Qt::AlignTop);
    head->addWidget(text, 1);
    setLayout(column(head, rdoConcent, rdoEmergensy, line(tr("Emergency &reason:"), memComment), ButtonRow({.cancelName = "brnCancel"})));
    for (QRadioButton *const choice : {rdoConcent, rdoEmergensy})
        on(choice, &QRadioButton::toggled, this, &TfrmUnitPrivate::UpdateControls);
    UpdateControls();
}

void TfrmUnitPrivate::UpdateControls()
{
    memComment->setEnabled(rdoEmergensy->isChecked());
    ui::CaptionOf(memComment)->setEnabled(rdoEmergensy->isChecked());
    OKButton()->setEnabled(rdoConcent->isChecked() || rdoEmergensy->isChecked());
}

UnitViews::UnitViews(TfrmMain &main) : main_(main)
{
    for (const bool isPrivate : {false, true}) {
        TZVDropDownButton *const button = isPrivate ? main.form.PrivateUnitButton : main.form.NotPrivateUnitButton;
        on(button, &TZVDropDownButton::PopUp, this, [=, this] { FillUnits(*button, isPrivate); });
        on(button, &TZVDropDownButton::CloseUp, this, [=, this] { ApplyUnits(*button, isPrivate); });
    }
}

void UnitViews::FillUnits(TZVDropDownButton &button, bool isPrivate)
{
    TZVFrameData &session = *main_.frameData;
    TZVParty &party = *main_.GetActiveContainer()->GetParty();
    button.Clear();
    if (isPrivate && !AskUnitPrivateReason(party))
        return;
    const WaitCursor wait;
    const auto server = CoFrameSet::CreateRemote(session.host);
    const PatientID patient = party.GetPatient().patientID;
    Recordset units = isPrivate ? server->GetPartyUnitsForMenu(session.ticket, patient, party.GetCaseBookID())
                                : server->GetPartyUnits(session.ticket, patient, party.GetCaseBookID());
    button.SetOwnItem(session.unitID.value);
    button.AddItem(session.unitName, session.unitID.value);
    for (units.First(); !units.Eof(); units.Next())
        if (const UnitID unit = units.Get<UnitID>("UnitID"); unit != session.unitID)
            button.AddItem(session.GetUnit(unit).name, unit.value);
    QList<int> shown;
    for (const UnitID unit : isPrivate ? party.privateUnits : party.units)
        shown << unit.value;
    button.SetCheckedItems(shown);
}

void UnitViews::ApplyUnits(const TZVDropDownButton &button, bool isPrivate)
{
    TZVFramesetContainer &container = *main_.GetActiveContainer();
    TZVParty &party = *container.GetParty();
    QList<UnitID> &units = isPrivate ? party.privateUnits : party.units;
    QList<int> shown;
    for (const UnitID unit : units)
        shown << unit.value;
    if ((isPrivate && !party.reasonGiven) || !button.CheckedDiffers(shown))
        return;
    const QList<UnitID> before = units;
    units.clear();
    for (const int unit : button.GetCheckedItems())
        units << UnitID(unit);
    try {
        container.SaveCaseBookUnitPrivacy();
    } catch (const FacadeError &e) {
        units = before;
        if (e.Number() == erNoReadAccess)
            party.reasonGiven = false;          // the reason holds for a day only: the next time the user is asked for it again
        throw;
    }
    PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
    container.RebuildNavigator();
}

bool UnitViews::AskUnitPrivateReason(TZVParty &party)
{
    if (party.reasonGiven)
        return true;
    TfrmUnitPrivate dialog(&main_);
    dialog.SetComment(party.lastComment);
    const auto store = [&] {
        const TZVFrameData &session = *main_.frameData;
        CoFrameSet::CreateRemote(session.host)->SaveUnitPrivateReason(session.ticket, party.GetPatient().patientID, party.GetCaseBookID(),
                                                                     dialog.GetReasonCode(), dialog.GetComment());
    };
    if (!StoreFrom(dialog, store))
        return false;
    party.lastComment = dialog.GetComment();
    party.reasonKind = dialog.GetReasonCode();
    party.reasonGiven = true;
    return true;
}

void UnitViews::Restore(TZVFramesetContainer &container)
{
    if (container.GetKind() == ckMyWork || !container.IsActivated())
        return;
    TZVParty &party = *container.GetParty();
    const TZVFrameData &session = *main_.frameData;
    CoFrameSet::CreateRemote(session.host)->OpenCasebook(session.ticket, party.GetPatient().patientID, party.GetCaseBookID());
    try {
        container.SaveCaseBookUnitPrivacy();
    } catch (const FacadeError &e) {
        if (e.Number() != erNoReadAccess)
            throw;
        party.reasonGiven = false;
        party.privateUnits.clear();
        container.SaveCaseBookUnitPrivacy();
    }
}

#include "moc_unitviews.cpp"
