#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "core/session/codenumber.h"
#include "framework/modulesettings.h"
#include "modules/drawing_dictation/dictation/dictate_edit.h"
#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "modules/drawing_dictation/dictation/dictate_view.h"

TZVDictateData::TZVDictateData(QObject *container)
    : RecordModule(container, module, {.name = "Dictate", .classID = IDictate::classID, .icon = "dictation", .newAction = "act07NewDicate",
                                       .overviewAction = "act0FDictationsOverView", .card = "Dictate_Card_CaseBook1", .list = "Dictate_List_Casebook1",
                                       .caption = tr("Dictation"), .newHint = tr("New dictate"), .overview = tr("Dictations"),
                                       .overviewHint = tr("Dictations overview"), .overviewFrame = Make<TfrmDictateOverView>,
                                       .editFrame = Make<TfrmDictateEdit>, .viewFrame = Make<TfrmDictateView>, .miniFrame = Make<TfrmDictateMini>,
                                       .settingsFrame = Make<TZVDictateSettingsFrame>}),
      caseBookPlayer_(AddPlayerAction("act36MediaPLayer")), myWorkPlayer_(AddPlayerAction("act3AMediaPLayer"))
{
    newAction->setText(tr("Dictate"));
    OfferBarButton();
    // The container that comes to the front may have no dictations: this patient's voice must not go on behind it.
    Events().OnMessage = [this](const AppMessage &message, bool &) {
        if (message.number == amVisiblePartyChanged && !IsActive() && IsOpen(tape_))
            TzvDictationClient::Instance().CloseCurrentTape();
    };
}

TZVCustomSettings TZVDictateData::Settings()
{
    return ModuleSettings(miDictate);
}

// The recorder

TZVAction *TZVDictateData::AddPlayerAction(const QString &name)
{
    TZVAction *const action = AddAction(name, "Diktering", name, {}, Icon("dictation"), [] {});
    on(action, &QAction::triggered, this, [this, action] {
        auto *const place = qobject_cast<QWidget *>(action->property("tag").value<QObject *>());
        if (!place || qobject_cast<QToolBar *>(place))      // the window offers an empty tool bar too, and deletes it at once
            return;
        holder_ = new DictationHolder;
        place->layout()->addWidget(holder_);
        ShowRecorder();
    });
    return action;
}

void TZVDictateData::ShowRecorder()
{
    if (!IsActive())
        return;
    TzvDictationClient &client = TzvDictationClient::Instance();
    if (!IsOpen(tape_))
        client.CloseCurrentTape();
    client.PlacePanel(holder_);
    if (tape_)
        client.OpenTape(*tape_);
}

void TZVDictateData::Insert(TzvDictationTape &tape, const Dictation &dictation)
{
    if ((tape.isReadOnly && tape_ && !tape_->isReadOnly) || !TzvDictationClient::Instance().EnsureServer())
        return;
    const QString name = QString("%1_%2").arg(dictation.id.value).arg(dictation.recordingID);
    if (tape.name != name && tape.state != TzvDictationTape::Changed) {
        const WaitCursor wait;
        Eject(tape);                    // when the sound cannot be read, the one before must not pass for it
        tape.name.clear();
        QByteArray sound = dictation.recordingID ? Ask(&IDictate::GetAudio, dictation.id, dictation.recordingID).Bytes("Audio") : QByteArray();
        QBuffer source(&sound);
        source.open(QIODevice::ReadOnly);
        tape.LoadFromStream(source);
        tape.length = dictation.duration;
        tape.name = name;
    }
    tape_ = &tape;
    ShowRecorder();
}

void TZVDictateData::Eject(TzvDictationTape &tape)
{
    if (tape_ == &tape)
        tape_ = nullptr;
    if (IsOpen(&tape))
        TzvDictationClient::Instance().CloseCurrentTape();
}

bool TZVDictateData::CanChangeContainer()
{
    if (!IsOpen(tape_) || tape_->isReadOnly)
        return true;
    MessageDlgDefault(tr("One can not change active casebook while dictating.\r\n It is always wise to save the dictation prior to opening another casebook."),
                      mtWarning, mbOK);
    return false;
}

// Records

RecordRows TZVDictateData::NewRow()
{
    RecordRows row = RecordModule::NewRow();
    row.Set("Priority", "M");
    row.Post();
    return row;
}

DataRowID TZVDictateData::SaveDictationWithAudio(const Recordset &row, const QByteArray &sound)
{
    const WaitCursor wait;
    Recordset audio = Ask(&IDictate::NewAudio);
    audio.Append();
    audio.Set("Audio", QVariant(sound));
    audio.Post();
    return Ask(&IDictate::SaveDictation, row, audio);
}

bool TZVDictateData::MayTake(const Dictation &dictation)
{
    const TZVPerson &creator = FrameData()->GetUser(dictation.createdBy);
    const DictationStatus status = StatusCodeToIndex(dictation.status);
    if (creator.userID != FrameData()->user.userID && status != dsCompleted) {
        QString question = status == dsStarted
            ? tr("You have chosen to work with a dictate that is marked as uncompleted.\r\n%s has started the "
                 "dictation.\r\nAre you sure you want to continue working with this dictate?")
            : status == dsTranscribing
            ? tr("You have chosen to continue a transcription from a dictate\r\nthat %s has already started to transcribe.\r\nAre you sure this is what you want to do?")
            : tr("You have chosen to continue a transcription\r\nthat %s has completed.\r\nAre you sure this is what you want to do?");
        return MessageDlgCaption(tr("Attention"), question.replace("%s", creator.name), mtConfirmation, mbOK | mbCancel, {}, mbOK) == mrOk;
    }
    return true;
}

void TZVDictateData::WorkWithDictation(QObject *frame, DataRowID id)
{
    const auto dictation = FromRow<Dictation>(GetRow(id));
    if (!dictation.deleted && !DictationUseCaption(dictation.status).isEmpty() && MayTake(dictation))       // else a colleague was faster
        ExecuteCommand(frame, BuildWorkWithDictationCommand(dictation));
}

QStringList TZVDictateData::Guidelines(int templateID)
{
    QStringList lines;
    QHash<int, int> levels;
    for (Recordset terms = Ask(&IDictate::GetTemplateTerms, templateID); !terms.Eof(); terms.Next()) {
        const int parent = terms.Int("ParentTtermID"), level = parent ? levels.value(parent) + 1 : 0;
        levels[terms.Int("TTermID")] = level;
        lines << QString(2 * level, ' ') + FrameData()->GetTerm(terms.Get<TermID>("TermID")).termName;
    }
    return lines;
}

void TZVDictateData::ShowDictation(TfrmDataRowPreViewRich &preview, const Recordset &row, const QString &creator)
{
    const auto dictation = FromRow<Dictation>(row);
    preview.BeginUpdate();
    preview.SetImage(Icon("dictation"));
    preview.SetCaption(tr("Dictation"));
    preview.LoadDataRowInfo(row);
    AddUnlessEmpty(preview, tr("Template:"), dictation.name);
    preview.AddTextRow(tr("Priority:"), PriorityCodeToText(dictation.priority));
    preview.AddTextRow(tr("State: "), (StatusCodeToText(dictation.status) + "  " + creator).trimmed());
    preview.AddTextRow(tr("Comment to chronological records:"), dictation.comment);
    preview.AddTextRow(tr("Guidelines:"), dictation.instruction);
    if (dictation.deleted)
        preview.AddTextRow({}, tr("Deleted"));
    preview.EndUpdate();
}

void TZVDictateData::Preview(const Dictation &dictation, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Status"), StatusCodeToText(dictation.status));
    preview.AddTextRow(tr("Priority"), PriorityCodeToText(dictation.priority));
    preview.AddTextRow(tr("Duration"), QTime(0, 0).addSecs(dictation.duration).toString("HH:mm:ss"));
    AddUnlessEmpty(preview, tr("Comment"), dictation.comment);
    AddUnlessEmpty(preview, tr("Instruction"), dictation.instruction);
}

void TZVDictateData::Entry(const Dictation &dictation, IDataRow &entry)
{
    entry.AddText(tr("Dictation"), false,
                  dictation.name.isEmpty() ? " " : dictation.name + "  " + tr("Length") + ' ' + DictationLengthText(dictation.duration));
    if (!dictation.comment.isEmpty())
        entry.AddText({}, true, dictation.comment);
}

Recordset TZVDictateData::PrintFields(const RecordRows &records) const
{
    Recordset fields, source = records;
    QStringList copied{"Name", "Comment", "Priority", "Duration", "Instruction", "TemplateID", "UnitID", "CreatedBy", "Created"};
    if (records.HasField(u"PatientName"))
        copied << "PatientName" << "CodeNumber" << "JournalName";
    CopyFieldDefs(fields, records, copied);
    for (const char *name : {"Status", "PriorityText", "Length"})
        fields.AddField({name, FieldType::String, 50});
    for (source.First(); !source.Eof(); source.Next()) {
        fields.Append();
        CopyFieldValues(fields, source, copied);
        if (copied.contains("CodeNumber"))
            fields.Set("CodeNumber", FormatCodeNumber(source.Text("CodeNumber"), source.Text("CodeNumberType"), source.Date("BirthDate")));
        if (const qsizetype rank = QStringList{"H", "M", "L"}.indexOf(source.Text("Priority")) + 1)
            fields.Set("Priority", QString::number(rank));
        fields.Set("Status", StatusCodeToText(source.Text("Status")));
        fields.Set("PriorityText", PriorityCodeToText(source.Text("Priority")));
        fields.Set("Length", DictationLengthText(source.Int("Duration")));
        fields.Post();
    }
    return fields;
}

// Its place in the window

QWidget *TZVDictateData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const TModuleClass kind = command.GetFrameKind();
    if (IsMyWork() && kind == mcOverView)
        return new TfrmDictateOverView(parent, true);
    return IsMyWork() && (kind == mcNew || kind == mcEdit) ? nullptr : RecordModule::CreateFrame(parent, command, target);
}

void TZVDictateData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    if (containerKind == ckMyWork)
        info.options = {"1;" + tr("Started dictations"), "2;" + tr("Untranscribed dictations")};
    else if (containerKind == ckCaseBook)
        info.options = {"3;" + tr("Dictation")};
}

QList<QAction *> TZVDictateData::GetActionManager(int containerKind)
{
    using Actions = QList<QAction *>;
    return containerKind == ckMyWork ? Actions{myWorkPlayer_, overviewAction}
           : containerKind == ckCaseBook ? Actions{caseBookPlayer_, newAction, overviewAction} : Actions();
}

ModuleMenu *TZVDictateData::GetMainMenu(int containerKind)
{
    if (containerKind == ckMyWork) {
        MainMenu->mnuCreate->removeAction(newAction);
        MoveMenuItemToCategory(overviewAction, mcaTracking);
    }
    return containerKind == ckPatAdmin ? nullptr : MainMenu;
}

void TZVDictateData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (IsMyWork())
        navigator.AddModuleItem(ngTracking, GetModuleID(), nullptr, -1, overviewAction);
    else
        RecordModule::AddNavigatorNode(navigator);
}

void TZVDictateData::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    if (containerKind == ckMyWork)
        AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
    else
        RecordModule::GetModuleCommands(containerKind, caseBook, commands);
}

#include "moc_dictate_data.cpp"
