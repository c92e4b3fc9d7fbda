#include "modules/economy/claims/claimdiagnose.h"
#include "controls/layout.h"
#include "core/facade/diagnose.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/codenumber.h"
#include "core/session/registrations.h"
#include "modules/economy/session/economyfunctions.h"

TFormClaimDiagnoseAndConfirm::TFormClaimDiagnoseAndConfirm(const QList<Diagnosis> &diagnoses, const Recordset &claims, DateTime day,
                                                           const QString &formerCode)
    : TZVStoredPosForm(nullptr, "FormClaimDiagnoseAndConfirm"), formerCode_(formerCode),
      cxComboBoxDiagnoses(ui::MakeField<QComboBox>("cxComboBoxDiagnoses", {}, ui::Wide::Page)),
      cxGridClaims(new DataGrid("cxGridClaims", {{"ArticleDate", tr("Visit date"), 70}, {"EcArticleCode", tr("Art no"), 45}, {"ArticleName", tr("Article"), 0},
                                                 {"EcContractName", tr("Agreement"), 100}, {"EcModuleName", tr("Economy application"), 100}})),
      CheckBoxConfirmed(ui::MakeField<QCheckBox>("CheckBoxConfirmed", tr("&Confirm claim")))
{
    setWindowTitle(tr("Add diagnosis / Confim claim"));
    helpContext = HelpContext(113042);
    auto *const label = new QLabel(tr("Select clai&m:"));
    label->setBuddy(cxGridClaims);
    auto *const why = new QLabel(tr("The diagnosis %1 was corrected or deleted, but this claim still has it.").arg(formerCode));
    if (formerCode.isEmpty())
        why->hide();
    setLayout(ui::column(why, ui::line(tr("&Diagnosis:"), cxComboBoxDiagnoses), label, cxGridClaims, CheckBoxConfirmed,
                         ButtonRow({.onOK = [this] { return MayTakeDiagnosis(); }})));
    if (!PositionRestored())
        resize(680, 320);
    for (const Diagnosis &diagnosis : diagnoses)
        cxComboBoxDiagnoses->addItem(diagnosis.code.isEmpty() && diagnosis.name.isEmpty() ? tr("[No diagnosis]") : diagnosis.code + ' ' + diagnosis.name);
    cxComboBoxDiagnoses->setCurrentIndex(0);
    cxComboBoxDiagnoses->installEventFilter(this);
    cxComboBoxDiagnoses->view()->installEventFilter(this);
    const auto showConfirmed = [this] {
        const bool confirmed = !cxGridClaims->Current().IsNull("Confirmed");
        CheckBoxConfirmed->setChecked(confirmed);
        CheckBoxConfirmed->setEnabled(!confirmed);
    };
    cxGridClaims->Show(claims);
    SelectVisit(day);
    showConfirmed();
    on(cxGridClaims->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, showConfirmed);
}

// That of the day to which the diagnosis belongs, first one without a diagnosis or with that which is gone. It goes to another visit only when the user
// chooses that.
void TFormClaimDiagnoseAndConfirm::SelectVisit(DateTime day)
{
    int visit = -1;
    for (int i = cxGridClaims->GetRowCount(); i--;)
        if (const Recordset claim = cxGridClaims->At(cxGridClaims->GetRow(i)); claim.Date("ArticleDate").Day() == day.Day())
            if (visit < 0 || claim.Text("DiagnoseCode").trimmed() == formerCode_)
                visit = i;
    cxGridClaims->SubTreeList->selectionModel()->clear();
    cxGridClaims->SetSelectedRow(visit);
}

bool TFormClaimDiagnoseAndConfirm::MayTakeDiagnosis()
{
    if (!cxGridClaims->GetFocusedRow())
        return ui::Refuse(cxGridClaims), false;
    const Recordset claim = cxGridClaims->Current();
    const QString stored = (claim.Text("DiagnoseCode") + ' ' + claim.Text("DiagnoseName")).trimmed();
    const bool isGone = !formerCode_.isEmpty() && claim.Text("DiagnoseCode").trimmed() == formerCode_;
    return stored.isEmpty() || isGone || stored == cxComboBoxDiagnoses->currentText()
        || MessageDlgHelp(tr("The visit has the diagnosis %1. Do you want to replace it?").arg(stored), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TFormClaimDiagnoseAndConfirm::changeEvent(QEvent *event)
{
    TZVStoredPosForm::changeEvent(event);
    // Not earlier: a list that drops down before that keeps the window from becoming the active one.
    if (event->type() != QEvent::ActivationChange || !isActiveWindow() || std::exchange(activated_, true))
        return;
    if (cxComboBoxDiagnoses->count() == 1)
        return GoToClaims();
    OKButton()->setDefault(false);      // Enter must not take the first of several unseen
    cxComboBoxDiagnoses->setFocus();
    QTimer::singleShot(0, cxComboBoxDiagnoses, &QComboBox::showPopup);
}

bool TFormClaimDiagnoseAndConfirm::eventFilter(QObject *object, QEvent *event)
{
    // The list that has dropped down takes its Enter already when it is asked about shortcuts.
    const bool inList = qobject_cast<QAbstractItemView *>(object);
    if ((inList || object == cxComboBoxDiagnoses) && event->type() == (inList ? QEvent::ShortcutOverride : QEvent::KeyPress))
        if (const int key = static_cast<QKeyEvent *>(event)->key(); key == Qt::Key_Return || key == Qt::Key_Enter) {
            QTimer::singleShot(0, this, &TFormClaimDiagnoseAndConfirm::GoToClaims);
            return !inList;
        }
    return TZVStoredPosForm::eventFilter(object, event);
}

void TFormClaimDiagnoseAndConfirm::GoToClaims()
{
    cxGridClaims->setFocus();
    OKButton()->setDefault(true);
}

void TFormClaimDiagnoseAndConfirm::Offer(PatientID patient, const QList<Diagnosis> &diagnoses, DateTime day, const QString &formerCode)
{
    if (diagnoses.isEmpty())
        return;
    const Recordset claims = Ask(&IEcClient::GetPatientTrArticleClaims, FrameData()->user.userID, patient);
    if (claims.IsEmpty())
        return;
    TFormClaimDiagnoseAndConfirm dialog(diagnoses, claims, day, formerCode);
    // A diagnosis that is saved as its casebook is left brings the dialog up in front of another.
    dialog.setWindowTitle(dialog.windowTitle() + " - " + NameAndNumber(FrameData()->LoadPerson(patient)));
    if (dialog.ShowModal() != mrOk || dialog.cxComboBoxDiagnoses->currentIndex() < 0)
        return;
    const Diagnosis &chosen = diagnoses[dialog.cxComboBoxDiagnoses->currentIndex()];
    Recordset claim = dialog.cxGridClaims->Current();
    CheckSamePerson(patient, claim.Get<PatientID>("PatientID"));
    claim.Set("DiagnoseCode", chosen.code);
    claim.Set("DiagnoseName", chosen.name);
    claim.Post();
    TellIfOvertaken(dialog.windowTitle(), [&] { Ask(&IEcClient::SaveTrArticleDiagnosis, claim, dialog.CheckBoxConfirmed->isChecked()); });
}

void TFormClaimDiagnoseAndConfirm::OfferInPlaceOf(DataRowID changed, PatientID patient, CaseBookID caseBook)
{
    for (Recordset claims = Ask(&IEcClient::GetPatientTrArticleClaims, FrameData()->user.userID, patient); !claims.Eof(); claims.Next()) {
        if (!claims.Bool("DiagnosisGone"))
            continue;
        const DateTime day = claims.Date("ArticleDate").Day();
        QList<Diagnosis> diagnoses;
        for (Recordset standing = Ask(&IDiagnose::GetDiagnoses, patient, caseBook)[0]; !standing.Eof(); standing.Next())
            if (standing.Get<DataRowID>("DataRowID") == changed || standing.Date("DataDate").Day() == day)
                diagnoses.append({standing.Text("Code").trimmed(), standing.Text("Name")});
        Offer(patient, diagnoses << Diagnosis(), day, claims.Text("DiagnoseCode").trimmed());
    }
}

#include "moc_claimdiagnose.cpp"
