#include "modules/drawing_dictation/dictation/dictate_edit.h"
#include "frames/rowcommand.h"

TfrmDictateEdit::TfrmDictateEdit(QWidget *parent)
    : RecordEdit(parent, tr("New dictation"), tr("Edit dictate")), ComboBox1(ui::MakeField<QComboBox>("ComboBox1", {}, ui::Wide::Name)),
      ListBox1(new QListWidget)
{
    using namespace ui;
    using D = Dictation;
    helpContext = 12002;
    ListBox1->setObjectName("ListBox1");
    ListBox1->setSelectionMode(QAbstractItemView::NoSelection);
    SetForm(page(line(tr("Select name/template for dictation:"), ComboBox1), line(tr("Template:"), ListBox1),
                 line(tr("Priority"), bind("rdoLow", tr("Low"), &D::priority, QString("L")), bind("rdoNormal", tr("Normal"), &D::priority, QString("M")),
                      bind("rdoHigh", tr("High"), &D::priority, QString("H"))),
                 bind(MakeField<QPlainTextEdit>("Memo1"), tr("Comment (displayed in medical records):"), &D::comment),
                 bind(MakeField<QPlainTextEdit>("Memo2"), tr("Guidelines:"), &D::instruction), stretch()));
    for (QWidget *const field : QWidgetList{ListBox1, bind.FieldOf(&D::comment), bind.FieldOf(&D::instruction)})      // all three in a low window
        field->setMaximumHeight(7 * fontMetrics().height());
    AddTool("btnSaveAsDraft", tr("Draft"), "draft", [this] {
        const QScopedValueRollback draft(asDraft_, true);
        SaveAndClose();
    }, ttSave, "btnSign");
    on(ComboBox1, &QComboBox::currentIndexChanged, this, [this](int index) {
        ListBox1->clear();
        if (index >= 0)
            ListBox1->addItems(TZVDictateData::Guidelines(ComboBox1->currentData().toInt()));
        if (index >= 0 && IsIdle()) {
            pickedTemplate_ = ComboBox1->currentText();
            StoreInputs();
        }
    });
    tape_.OnModified = [this] { DataChanged(); };
}

void TfrmDictateEdit::InitFrame()
{
    RecordEdit::InitFrame();
    if (rows.IsEmpty())
        return;
    if (!IsNew() && IsInMyWorkFlow(TZVModuleParamCommand(GetCommandParams())))
        setWindowTitle(tr("Work with this dictation"));
    if (const QString key = RememberedTemplateKey(); IsNew() && !key.isEmpty())
        if (const int index = ComboBox1->findText(TZVDictateData::Settings().ReadString(key, {})); index > 0)
            ComboBox1->setCurrentIndex(index);
    TakeRecorder();
}

QString TfrmDictateEdit::RememberedTemplateKey() const
{
    return TZVDictateData::ReadOption("RemeberTemplateType", false)
        ? QString("TemplateName_ByJournalTypeID_%1").arg(GetParty()->GetCaseBookID().value) : QString();
}

void TfrmDictateEdit::FillChoices()
{
    for (Recordset templates = Ask(&IDictate::GetTemplates, GetParty()->GetCaseBookID()); !templates.Eof(); templates.Next())
        ComboBox1->addItem(templates.Text("TemplateName"), templates.Int("TemplateID"));
}

void TfrmDictateEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    const int named = ComboBox1->findText(record.name);
    ComboBox1->setCurrentIndex(named >= 0 ? named : ComboBox1->findData(record.templateID));
    if (ComboBox1->currentIndex() < 0)          // no longer offered: it stays until another is chosen
        ComboBox1->setPlaceholderText(record.name);
}

void TfrmDictateEdit::StoreInputs()
{
    if (ComboBox1->currentIndex() >= 0) {
        record.name = ComboBox1->currentText();
        record.templateID = ComboBox1->currentData().toInt();
    }
    RecordEdit::StoreInputs();
}

// The secretary would find a completed one with nothing to write down. A recorder without a microphone begins, too, and hears nothing.
bool TfrmDictateEdit::MayBeSaved()
{
    if (asDraft_)
        return true;
    Module().Eject(tape_);              // which tells its length
    if ((tape_.state == TzvDictationTape::Changed ? tape_.length : record.recordingID)
        || MessageDlgHelp(tr("Nothing has been recorded.\r\nDo you want to save the dictation without sound?"), mtConfirmation,
                          mbYes | mbNo, {}, mbNo) == mrYes)
        return true;
    TakeRecorder();
    return false;
}

DataRowID TfrmDictateEdit::StoreRows()
{
    // Also after a failure the user can listen and go on; after a success the record is read anew first.
    const auto reopen = qScopeGuard([this] {
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { TakeRecorder(); }); }, Qt::QueuedConnection);
    });
    Module().Eject(tape_);
    const bool hasNewSound = tape_.state == TzvDictationTape::Changed;
    // What is being written down, or has been, goes back to the secretaries with new sound only.
    if (const int status = StatusCodeToIndex(record.status); hasNewSound || (status != dsTranscribing && status != dsTranscribed))
        rows.Set("Status", StatusIndexToCode(asDraft_ ? dsStarted : dsCompleted));
    rows.Set("Comment", record.comment.trimmed());
    rows.Set("Instruction", record.instruction.trimmed());
    if (hasNewSound)
        rows.Set("Duration", tape_.length);
    rows.Post();
    if (const QString key = RememberedTemplateKey(); !key.isEmpty() && !pickedTemplate_.isEmpty())
        TZVDictateData::Settings().WriteString(key, pickedTemplate_);
    if (!hasNewSound)
        return RecordEdit::StoreRows();
    const bool isApart = !IsNew() && !FollowTranscription();
    const DataRowID id = Module().SaveDictationWithAudio(isApart ? Apart() : rows, tape_.Sound());
    tape_.state = TzvDictationTape::Stored;
    if (isApart) {
        storedApart_ = id;
        tape_.name.clear();             // the editor goes on with the colleague's sound
    }
    return id;
}

// What a colleague has written or spoken meanwhile stays, and so does what was spoken here: as a dictation of its own.
RecordRows TfrmDictateEdit::Apart()
{
    RecordRows apart = Module().NewRow();
    Module().CopyRecord(apart, rows);
    apart.Edit();
    CopyFieldValues(apart, rows, {"PatientID", "JournalTypeID", "OwnedBy", "DataDate", "UseTime", "Private", "SignedBy"});
    // Its sound begins with the former one's, which would be written down twice.
    if (const auto former = FromRow<Dictation>(Module().GetRow(dataRowID)); StatusCodeToIndex(former.status) == dsTranscribed)
        apart.Set("Instruction", (tr("This continues a dictation of %1 that has been transcribed.").arg(DictationLengthText(former.duration)) + '\n'
                                  + apart.Text("Instruction")).trimmed());
    apart.Post();
    return apart;
}

void TfrmDictateEdit::Stored(DataRowID)
{
    if (const DataRowID apart = std::exchange(storedApart_, {})) {
        PostDataRowNew(apart);
        MessageDlgDefault(tr("A colleague has changed this dictation meanwhile.\r\nWhat you have dictated is stored as a new dictation."), mtInformation, mbOK);
    }
}

// A secretary who begins the transcription makes a version. Refused for that, what was spoken meanwhile could never be stored.
bool TfrmDictateEdit::FollowTranscription()
{
    const auto newest = FromRow<Dictation>(Module().GetRow(dataRowID));
    if (!newest.id || newest.deleted)
        return false;
    if (newest.version == rows.Int("Version"))
        return true;
    auto opened = FromRow<Dictation>(Module().GetRow(dataRowID, rows.Int("Version")));
    if (StatusCodeToIndex(newest.status) == dsTranscribed)
        return false;                   // nobody would know that its beginning is written
    opened.status = newest.status;
    if (!HasSameFields(opened, newest) || opened.recordingID != newest.recordingID || opened.ownedBy != newest.ownedBy
        || opened.dataDate != newest.dataDate || opened.useTime != newest.useTime)
        return false;
    rows.Set("Version", newest.version);
    rows.Post();
    return true;
}

void TfrmDictateEdit::TakeRecorder()
{
    if (!isClosed_ && !rows.IsEmpty())
        Module().Insert(tape_, record);
}

void TfrmDictateEdit::BeforeClose()
{
    RecordEdit::BeforeClose();
    if (HasFocus())
        guarded(this, [this] { TakeRecorder(); });
}

// The frame is being closed, and the one that gets the focus next wants the recorder.
void TfrmDictateEdit::SaveLocalSettings(TRegItem *settings)
{
    RecordEdit::SaveLocalSettings(settings);
    isClosed_ = true;
    Module().Eject(tape_);
}

bool TfrmDictateEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    const TViewState state = command.GetViewState() == vsNone && !command.GetDataRowID() ? vsNew : command.GetViewState();
    if (state != vsNew && state != vsEdit && state != vsView)
        return false;
    const bool isShown = state == viewState && (IsNew() ? !HasUnsavedChanges() : command.GetDataRowID() == dataRowID);
    if (isShown)
        return true;
    const bool isWaiting = !pendingCommand_.isEmpty();
    pendingCommand_ = OpenFrameText(GetModuleID(), state == vsView ? mcView : mcEdit, state, command.GetDataRowID(), command.GetParamText());
    if (!isWaiting)
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { RunPendingCommand(); }); }, Qt::QueuedConnection);
    return true;
}

void TfrmDictateEdit::RunPendingCommand()
{
    const auto drop = qScopeGuard([this] { pendingCommand_.clear(); });
    if (isClosed_)
        return;
    if (HasUnsavedChanges()) {
        const TModalResult answer = MessageDlgDefault(tr("Do you want to save the changes in the dictation before it closes ?"),
                                                      mtConfirmation, mbYes | mbNo | mbAbort);
        if (answer == mrNo)
            DataSaved();
        else if (answer != mrYes || !Save())
            return;
    }
    ReplaceFrame(*this, pendingCommand_);
}

#include "moc_dictate_edit.cpp"
