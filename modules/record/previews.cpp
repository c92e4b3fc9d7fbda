#include "modules/record/previews.h"
#include "core/facade/errors.h"
#include "core/session/colours.h"
#include "core/session/framedata.h"
#include "core/session/party.h"
#include "framework/macrocommand.h"
#include "framework/module.h"

namespace {
struct Previews {
    Q_DECLARE_TR_FUNCTIONS(Previews)
};

// The name, and behind it, apart from it, the addition.
QString PersonText(const TZVPerson &person, const QString &addition = {})
{
    const QString more = person.deceased ? Previews::tr("[Deceased]") : addition;
    return person.GetCodeNumberText() + ", " + person.name + (more.isEmpty() ? QString() : "    " + more);
}

TZVOpenJournalCommand OpenCaseBook(PatientID patient, CaseBookID caseBook)
{
    TZVOpenJournalCommand journal;
    journal.SetJournalTypeID(caseBook);
    if (patient)
        journal.SetPatientID(patient);
    return journal;
}

void AddAttachment(TfrmPreViewRich &preview, TZVdaModule &module, DataRowID id, const TZVOpenJournalCommand &journal, bool link)
{
    bool mayRead = !(FrameData()->GetCaseBookAccess(journal.GetJournalTypeID()) & noReadAccess);
    TfrmPreViewRich *record = nullptr;
    try {
        if (mayRead)
            record = PreviewOf(&module, id);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        mayRead = false;
    }
    if (!mayRead)
        return preview.AddControlRow(module.GetCaption(), CreateNoAccessPreview(module.GetCaption()));
    const TZVOpenModuleCommand view(OpenFrameText(module.GetModuleID(), mcView, vsView, id));
    const QString jump = link ? TZVMacroCommand(journal, view).GetText() : QString();
    const int tag = link ? id.value : 0;
    if (!record)
        return preview.AddTextRow(module.GetCaption(), {}, jump, tag);
    record->OnJump = [&preview](TRichView *view, int tag, const QString &command) {
        if (preview.OnJump)
            preview.OnJump(view, tag, command);
    };
    preview.AddControlRow(module.GetCaption(), record, jump, tag);
}
}

QString ModuleText(const TZVParty &party, int module)
{
    if (const TZVdaModule *const found = party.FindModule(module))
        return found->GetCaption();
    return Previews::tr("Module %s is not available").replace("%s", QString::number(module) + ':' + ModuleIDIntToName(module));
}

TfrmPreViewRich *PreviewOf(TZVdaModule *module, DataRowID id)
{
    if (!module)
        return nullptr;
    const TZVOpenModuleCommand command(OpenFrameText(module->GetModuleID(), mcPreView, vsNone, id));
    std::unique_ptr<QWidget> frame(module->CreateModuleFrame(nullptr, command));
    return qobject_cast<TfrmPreViewRich *>(frame.get()) ? static_cast<TfrmPreViewRich *>(frame.release()) : nullptr;
}

TfrmPreViewRich *CreateNoAccessPreview(const QString &caption)
{
    auto *const preview = new TfrmPreViewRich;
    preview->BeginUpdate();
    preview->Head->SetCols(2);
    int column = 0;
    for (const QString &text : {caption, Previews::tr("Sorry, but you are not allowed to read this data!")}) {
        preview->Head->GetColumn(column)->SetCaption(text);
        preview->Head->GetColumn(column++)->SetColor(FrameData()->Colors().Div().GetHighLightTextColor());
    }
    preview->AddTextRow({}, Previews::tr("No read access"));
    preview->EndUpdate();
    return preview;
}

void AddPatientLinkRow(TfrmPreViewRich &preview, PatientID patient, bool link, const QString &text)
{
    if (link)
        preview.AddTextRow(Previews::tr("Patient:"), text, TZVMacroCommand(OpenCaseBook(patient, CaseBookID(-1))).GetText(), patient.value);
    else
        preview.AddTextRow(Previews::tr("Patient:"), text);
}

void AddPersonLine(TfrmPreViewRich &preview, PatientID patient, bool link)
{
    AddPatientLinkRow(preview, patient, link, PersonText(FrameData()->LoadPerson(patient)));
}

void AddPatientLines(TfrmPreViewRich &preview, const Recordset &patients, bool link)
{
    Recordset rows = patients;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        const auto id = rows.Get<PatientID>("PatientID");
        const TZVPatient patient = FrameData()->LoadPatient(id);
        const QString phone = !patient.homePhone.isEmpty()     ? Previews::tr("Phone:") + ' ' + patient.homePhone
                              : !patient.mobilePhone.isEmpty() ? Previews::tr("Mobile:") + ' ' + patient.mobilePhone : QString();
        AddPatientLinkRow(preview, id, link, PersonText(patient, phone));
    }
}

void AddAttachmentLinks(TfrmPreViewRich &preview, const QIcon &picture, const Recordset &attachments, const QList<TZVdaModule *> &modules,
                        bool link, const Recordset &owner)
{
    Recordset rows = attachments, first = owner;
    first.First();
    bool headed = false;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        if (rows.IsNull("ModuleID"))
            continue;
        if (!std::exchange(headed, true))
            preview.AddGraphicRow(Previews::tr("Attachment:"), picture.pixmap(16).toImage());
        const auto journal = OpenCaseBook(first.Get<PatientID>("PatientID"), rows.Get<CaseBookID>("JournalTypeID"));
        for (TZVdaModule *const module : modules)
            if (module->GetModuleID() == rows.Int("ModuleID"))
                AddAttachment(preview, *module, rows.Get<DataRowID>("DataRowID"), journal, link);
    }
}
