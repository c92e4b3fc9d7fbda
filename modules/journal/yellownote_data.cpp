#include "modules/journal/yellownote_data.h"
#include "controls/imagelists.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "controls/sethead.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/note.h"
#include "core/session/party.h"
#include "framework/modulemenus.h"
#include "framework/modulesettings.h"
#include "modules/journal/yellownote_overview.h"
#include "shell/printing/reportmanager.h"

TZVYellowNoteData::TZVYellowNoteData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Yellow note"));
    SetImage(Icon("yellownote"));
    newAction_ = AddAction("act07NewYellowNote", "catNew", tr("Yellow note"), tr("New yellow note"), Icon("yellownote", "newoverlay"),
                           [this] { OpenFrame(mcNew, vsNew); });
    viewAction_ = AddAction("act07ViewYellowNote", "catOverView", tr("Yellow notes"), tr("Yellow notes overview"), Icon("yellownote"),
                            [this] { OpenFrame(mcOverView); });
    MainMenu->mnuCreate->addAction(newAction_);
    MainMenu->mnuVisa->addAction(viewAction_);
}

namespace {
std::shared_ptr<INote> Server() { return CoNote::CreateRemote(FrameData()->host); }
}

bool TZVYellowNoteData::HasNotes() const
{
    return Server()->GetNoteCount(FrameData()->ticket, GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID(), FrameData()->unitID) > 0;
}

Recordset TZVYellowNoteData::GetNotes() const
{
    return Server()->GetNotes(FrameData()->ticket, GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID(), FrameData()->unitID);
}

Recordset TZVYellowNoteData::GetNote(int id) const
{
    return Server()->GetNote(FrameData()->ticket, QString::number(id));
}

Recordset TZVYellowNoteData::NewNote() const
{
    Recordset note = Server()->NewNote(FrameData()->ticket);
    note.Append();
    note.Set("PatientID", GetParty()->GetPatient().patientID);
    note.Post();
    return note;
}

int TZVYellowNoteData::SaveNotes(const Recordset &notes) const
{
    return Server()->SaveNotes(FrameData()->ticket, notes);
}

void TZVYellowNoteData::DeleteNotes(const std::vector<YellowNote> &listed) const
{
    Recordset notes = GetNotes();
    for (const YellowNote &note : listed)
        if (notes.Locate("NoteID", note.id)) {
            notes.Set("RowVersion", note.version);
            notes.Delete();
        }
    SaveNotes(notes);
}

void TZVYellowNoteData::FillPreview(TfrmPreViewRich &preview, int id) const
{
    const WaitCursor wait;
    const Recordset rows = GetNote(id);
    if (rows.IsEmpty())
        return preview.ClearPreview();
    const auto note = FromRow<YellowNote>(rows);
    preview.BeginUpdate();
    SetHead(*preview.Head, Icon("yellownote"), {tr("Yellow note"), DateTimeToShortString(note.createdDate), FrameData()->GetUser(note.createdBy).initial});
    preview.SetTextRow(0, tr("Show for users of:"), note.IsForUnit() ? tr("Unit") : tr("Casebook"));
    preview.SetTextRow(1, tr("Text:"), note.text);
    preview.EndUpdate();
}

bool TZVYellowNoteData::PrintNotes(const QString &reportName, bool direct, const Recordset &notes) const
{
    Recordset printed(QList<FieldDef>{{"CreatedBy", FieldType::String, 50}, {"JournalTypeID", FieldType::String, 50},
                                      {"Text", FieldType::Memo}, {"CreatedDate", FieldType::DateTime}});
    for (const YellowNote &note : FromRows<YellowNote>(notes))
        printed.AddRow({FrameData()->GetUser(note.createdBy).name, FrameData()->GetCaseBookName(note.caseBookID), note.text,
                        QVariant::fromValue(note.createdDate)});
    printed.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("Yellow_note", printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(reportName == "YellowNote_Card1");        // further cards follow the first
    return manager.Execute();
}

bool TZVYellowNoteData::ShowPopUp(bool forced)
{
    std::vector<YellowNote> notes;
    {
        const WaitCursor wait;
        notes = FromRows<YellowNote>(GetNotes());
    }
    if (ModuleBar())
        ModuleBar()->SetButtonVisible(GetModuleID(), !notes.empty());
    if (notes.empty() || !(forced || ModuleSettings(miYellowNote).Read<YellowNoteSettings>().autoPopUp))
        return false;
    TfrmYellowNotePopUp(QApplication::activeWindow(), notes).ShowModal();
    return true;
}

QWidget *TZVYellowNoteData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcSettings: return new TZVYellowNoteSettingsFrame(parent);
    case mcOverView: return new TfrmYellowNoteOverView(parent, *this);
    case mcNew: case mcEdit: return new TfrmYellowNoteEdit(parent, *this);
    case mcPopUp: ShowPopUp(command.GetText().contains("ForcePopUp")); return nullptr;
    default: return nullptr;
    }
}

ModuleMenu *TZVYellowNoteData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook || containerKind == ckPatAdmin)
        for (QAction *const action : {newAction_, viewAction_})
            MoveMenuItemToCategory(action, mcaOther);
    return MainMenu;
}

void TZVYellowNoteData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngOther, GetModuleID(), newAction_, -1, viewAction_);
}

void TZVYellowNoteData::AttachModuleBar(TZVImageViewList *bar)
{
    TZVdaModule::AttachModuleBar(bar);
    if (bar)
        bar->AddActionButton(GetModuleID(), false, viewAction_);        // Deactivate follows, and reads the notes anyway
}

void TZVYellowNoteData::Deactivate(bool popUpsAllowed)
{
    TZVdaModule::Deactivate(popUpsAllowed);
    if (ModuleBar())
        ModuleBar()->SetButtonVisible(GetModuleID(), true);             // when the notes cannot be read now, there may be some
    if (popUpsAllowed)
        ShowPopUp(false);
    else if (ModuleBar())
        ModuleBar()->SetButtonVisible(GetModuleID(), HasNotes());
}

void TZVYellowNoteData::Notify(int message, TModuleID sender, int value)
{
    TZVdaModule::Notify(message, sender, value);
    if (!ModuleBar())
        return;
    if (message == amDataRowNew)
        ModuleBar()->SetButtonVisible(GetModuleID(), true);
    else if (message == amDataRowDeleted || message == amDataRowsChanged || message == amDataRowUpdated)        // one may have gone to another casebook
        ModuleBar()->SetButtonVisible(GetModuleID(), HasNotes());
}

TZVYellowNoteSettingsFrame::TZVYellowNoteSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Yellow note"))
{
    using namespace ui;
    helpContext = 106006;
    setLayout(column(
        group(tr("Default for new yellow note"),
              bind("rdoUnit", tr("Show for users of unit"), &YellowNoteSettings::defaultNewUnit, 0),
              bind("rdoJournal", tr("Show for users of casebook"), &YellowNoteSettings::defaultNewUnit, 1)),
        group(tr("Open casebook"), bind("chkShowPopUp", tr("Popup automatically"), &YellowNoteSettings::autoPopUp)),
        stretch()));
}

TfrmYellowNotePopUp::TfrmYellowNotePopUp(QWidget *owner, const std::vector<YellowNote> &notes)
    : TZVStoredPosForm(owner, "frmYellowNotePopUp"), ScrollBox1(new QScrollArea)
{
    using namespace ui;
    setWindowTitle(tr("Yellow note"));
    helpContext = HelpContext(106008);
    auto *const blocks = new QVBoxLayout;
    for (const YellowNote &note : notes) {
        auto *const head = new TZVPanelHead;
        SetHead(*head, ImageModule2().Common_Images16.Get(note.IsForUnit() ? 6 : 4),
                {DateTimeToShortString(note.createdDate), FrameData()->GetUser(note.createdBy).initial});
        QWidget *const text = MakeField("lblText", {}, QMetaType::fromType<QString>());
        SetFieldValue(text, note.text);
        text->setContentsMargins(8, 4, 8, 12);
        blocks->addWidget(head);
        blocks->addWidget(text);
    }
    blocks->addStretch(1);
    blocks->setContentsMargins(0, 0, 0, 0);
    blocks->setSpacing(0);
    auto *const all = new QWidget;
    all->setLayout(blocks);
    ScrollBox1->setWidgetResizable(true);
    ScrollBox1->setWidget(all);
    ScrollBox1->viewport()->setBackgroundRole(QPalette::ToolTipBase);
    setLayout(column(ScrollBox1, ButtonRow({.okCaption = tr("Close"), .okName = "Button1", .cancelName = nullptr})));
    if (!PositionRestored())
        resize(393, 252);
    OKButton()->setFocus();
}

void TfrmYellowNotePopUp::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        ScrollBox1->verticalScrollBar()->triggerAction(event->key() == Qt::Key_PageDown ? QAbstractSlider::SliderPageStepAdd
                                                       : QAbstractSlider::SliderPageStepSub);
    else
        TZVStoredPosForm::keyPressEvent(event);
}

#include "moc_yellownote_data.cpp"
