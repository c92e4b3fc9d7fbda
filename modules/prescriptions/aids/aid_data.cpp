#include "modules/prescriptions/aids/aid_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/aids/aid_edit.h"
#include "modules/prescriptions/aids/aid_overview.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/record/ownrecords.h"
#include "shell/definedmacros.h"

TZVAidData::TZVAidData(QObject *container)
    : RecordModuleBase(container, module, {.name = "Aid",
                                           .records = RecordsOf(&IAidProv::NewAid, &IAidProv::GetAidList, &IAidProv::GetAidVersion,
                                                                &IAidProv::SignAid, &IAidProv::SaveAid),
                                           .icon = "aid", .caption = tr("Aid/Provisions (SV)"), .overview = tr("Aid/Provisons"),
                                           .overviewHint = tr("Aid / Provisons overview"), .overviewFrame = Make<TfrmAidOverView>,
                                           .editFrame = Make<TfrmAidEdit>, .viewFrame = Make<TfrmAidView>, .miniFrame = Make<TfrmAidMini>,
                                           .settingsFrame = Make<TZVAidSettingsFrame>, .newFrame = nullptr})
{
    const auto addNew = [this](const char *name, const QString &caption, const QString &hint, const QString &popUp, const char *icon, const char *kind) {
        TZVAction *const action = AddAction(name, "catNew", caption, hint, Icon(icon, "newoverlay"),
                                            [=, this] { OpenFrame(mcNew, vsNew, DataRowID(-1), kind); });
        newMenu->addAction(action);
        QAction *const entry = PopupNavigatorMenu.addAction(action->icon(), popUp);
        on(entry, &QAction::triggered, action, [action] { action->trigger(); });
        on(action, &QAction::enabledChanged, entry, &QAction::setEnabled);
        return action;
    };
    newAction = addNew("act07NewAid", tr("Aid"), tr("New Aid"), tr("New Aid"), "aid", "A");
    addNew("act07NewProvision", tr("Provision"), tr("New Provison"), tr("New Provision"), "provision", "P");
    PopupNavigatorMenu.addAction(overviewAction);
}

QWidget *TZVAidData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    return command.GetFrameKind() == mcNew ? new TfrmAidEdit(parent) : RecordModuleBase::CreateFrame(parent, command, target);
}

QIcon TZVAidData::GetImage(const QString &parameters) const
{
    return Icon(parameters == "1" ? "aid" : "provision");
}

void TZVAidData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1; " + tr("Aid"), "2; " + tr("Provisions")};
}

// Without a kind the form would close at once.
void TZVAidData::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    RecordModuleBase::GetModuleCommands(containerKind, caseBook, commands);
    commands.GetItem(commands.Count() - 1).command.param.SetParamText("A");
}

QMenu *TZVAidData::GetNavigatorPopupMenu(const TZVNavigatorItem &, bool &useDefault)
{
    if (GetParty()->GetContainerKind() != ckCaseBook)
        return nullptr;
    useDefault = false;
    return &PopupNavigatorMenu;
}

void TZVAidData::OpenPatientInfo()
{
    TZVEditPatientInfoMacroCommand command;
    command.SetModuleID(miPrescription);
    ExecuteCommand(command.GetCommandText());
}

bool TZVAidData::ProcessDataRow(DataRowID id)
{
    const RecordRows head = GetRow(id);
    return !head.IsEmpty() && MayBeSent(head, false) && ConfirmPassword(head) && SendAidMessage(id);
}

void TZVAidData::WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview)
{
    for (const TZVArticle &article : FromRows<TZVArticle>(record.children[0])) {
        preview.AddTextRow(tr("Name:"), article.name);
        preview.AddTextRow(tr("Characteristic:"), article.characteristic);
        preview.AddTextRow(tr("Quantity:"), article.quantity < 2 ? article.size : QString("%1 x %2").arg(article.quantity).arg(article.size));
        AddUnlessEmpty(preview, tr("Consumption / 24 h:"), article.dd);
        preview.AddTextRow(tr("Dispenses:"), QString::number(article.dispenses));
        preview.AddTextRow(tr("Article No:"), article.articleNo);
        AddUnlessEmpty(preview, tr("Comment:"), article.comment);
        preview.AddTextRow({}, {});
    }
}

void TZVAidData::WriteEntry(const RecordRows &record, IDataRow &entry)
{
    bool isFirst = true;
    for (const TZVArticle &article : FromRows<TZVArticle>(record.children[0])) {
        if (!isFirst)
            entry.AddText({}, true, {});
        entry.AddText(!isFirst ? QString() : record.Text("RegType") == "A" ? tr("Aid") : tr("Provisions"), !isFirst, article.FullName() + ", " + article.size);
        if (!article.dd.isEmpty())
            entry.AddText(tr("Consumption / 24 h:"), true, article.dd);
        entry.AddText(tr("Dispenses:"), true, QString::number(article.dispenses));
        if (!article.comment.isEmpty())
            entry.AddText(tr("Comment:"), true, article.comment);
        isFirst = false;
    }
}

void TZVAidData::PrintArticles(const QString &reportItem)
{
    TZVReportManager manager(GetParty(), reportItem);
    const QStringList copied{"Name", "ArticleNo", "Size", "GroupCode", "Characteristic", "Quantity", "Interval", "IntervalPeriod", "Comment", "RegType"};
    Recordset rows{QList<FieldDef>()}, source = GetRows();
    TZVReportManager::AddJournalFieldDefs(rows);
    for (const QString &name : copied)
        rows.AddField(source.Fields()[source.Field(name)]);
    rows.AddField({"Sort", FieldType::Integer});
    for (; !source.Eof(); source.Next()) {
        const bool isPrevious = IsPrevious(source.Date("DataDate"));
        if (isPrevious && reportItem == "AidProv_List2")
            continue;
        rows.Append();
        CopyFieldValues(rows, source, copied);
        rows.Set("Sort", isPrevious ? 2 : 1);
        rows.Post();
        manager.FillJournalFields(rows, source);
    }
    rows.SetSort("RegType ASC, Sort ASC");
    manager.AddMainDataSet("Prescriptions", rows);
    manager.Execute();
}

#include "moc_aid_data.cpp"
