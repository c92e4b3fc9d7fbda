#include "modules/communication/messagetest/msgtest_overview.h"
#include "controls/pane.h"
#include "core/base/dates.h"
#include "core/bus/bus.h"
#include "core/session/party.h"
#include "formats/messages/modulemessage.h"

using namespace ui;

namespace {
constexpr int noParameter = -1, hasPayload = -100;

QTabWidget *Tabs(const char *name, const QList<std::pair<QString, QWidget *>> &pages)
{
    auto *const tabs = new QTabWidget;
    tabs->setObjectName(name);
    for (const auto &[caption, page] : pages)
        tabs->addTab(page, caption);
    return tabs;
}

QString ClockText(DateTime time)
{
    return time.ToQTime().toString("HH:mm:ss");
}
}

TfrmMSGTestOverView::TfrmMSGTestOverView(QWidget *parent, TZVMSGTestData &module)
    : TZVSlideFrame(parent), module_(module),
      TreeList(TestList("TreeList", {{"Row", 50}, {"ModulID", 110}, {"Parameter", 70}, {"Text", 120}, {"Caption", 110}, {"Tid", 80}})),
      ComboBox1(ModuleChoice("ComboBox1")),
      chkChangeParty(TestBox("chkChangeParty", "Ej byte av party", true)), chkReceiveString(TestBox("chkReceiveString", "onReceiveString", true)),
      chkReceiveNewWithData(TestBox("chkReceiveNewWithData", "onNewWithData", true)), chkReceiveObject(TestBox("chkReceiveObject", "onReceiveObject")),
      memReceive(MakeField<QPlainTextEdit>("memReceive")), lstQueue(new QListWidget), lblQueueTime(MakeField<QLabel>("lblQueueTime"))
{
    setWindowTitle("MSG_TEST");
    SetCanPrint(true);
    SetCanRefresh(true);
    constexpr int colText = 3;
    TreeList->GetColumn(colText)->SetAutoWidth(true);
    QPlainTextEdit *const whole = MakeField<QPlainTextEdit>("memLogText");       // a module message is longer than any cell
    whole->setReadOnly(true);
    whole->setFixedHeight(7 * fontMetrics().lineSpacing());
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, whole,
       [whole](TZVTreeListRow *row) { whole->setPlainText(row ? row->GetText(colText) : QString()); });

    QLineEdit *const defined = TestEdit("edtDefinedCommand", {}, Wide::Page);
    QTabWidget *const messages = Tabs("pcMessages", {{"Msg", pane(areas(TreeList, whole))}, {"CommandString", MakeCommandStringPage(*this)},
                                                     {"Send message", MakeSendPage()}, {"DefinedCommands", MakeDefinedCommandsPage(*this, defined)},
                                                     {"RunList", MakeRunListPage(*this)}, {"ReceiveMsg", memReceive}, {"Div", MakeDivPage(*this, defined)},
                                                     {"Exchange XML", MakeField<QPlainTextEdit>("memExchange")}});
    QWidget *const queue = MakeQueuePage();
    QTabWidget *const pages = Tabs("pcMain",
                                   {{"Messages", messages}, {"Actions", MakeActionsPage(*this)}, {"Images", MakeImagesPage(*this)},
                                    {"Message Queue", queue},
                                              {"Modules", MakeModulesPage(*this)}, {"Settings", MakeTestSettingsPage()}});
    SetWorkSpace(toolBar({}), pages);
    AddTool("btnAvbryt", "Stäng", "close", [this] { CloseFrame(); });
    AddTool("btnClear", "Clr msg", "eraser", [this] { TreeList->Clear(); });
    ShowSlidePanel(MakeFilterPanel());
    on(pages, &QTabWidget::currentChanged, ZVSlidePanel,
       [=, this] { ZVSlidePanel->setVisible(pages->currentWidget() == messages || pages->currentWidget() == queue); });
    eventObject_->callback = [object = eventObject_.get()] { MessageDlgDefault(object->answer ? "Va bra" : "Varför", mtInformation, mbOK); };
    Events().OnDataRowNew = [this](TModuleID sender, DataRowID id) { LogMessage(sender, id.value, "New With id"); };
}

QLayout *TfrmMSGTestOverView::MakeFilterPanel()
{
    const auto filter = [this](HubFilter bit, const char *name, const QString &caption, bool checked = false) { return filters_[bit] = TestBox(name, caption, checked); };
    // Under the module's own number, whichever one the frame listens as.
    const auto permission = [this](const char *name, const QString &caption, bool isGiven, TZVMSGTestData::Update give, TZVMSGTestData::Update ask) {
        auto *const yes = MakeField<QRadioButton>("True", "True"), *const no = MakeField<QRadioButton>("False", "False");
        QGroupBox *const box = group(caption, row(yes, no));
        box->setObjectName(name);
        (isGiven ? yes : no)->setChecked(true);
        on(yes, &QRadioButton::toggled, this, [=, this](bool isOn) {
            PostAppMessage({.number = amPrivateUpdate, .sender = miTest, .value = isOn ? give : ask, .party = GetParty()->Key()});
        });
        return box;
    };
    using D = TZVMSGTestData;
    QLayout *const panel = column(
        group("Events", above("Meddelanden från modulID:", ComboBox1), filter(hfNotCaseBookModules, "CheckBox1", "Ej Journalmoduler"),
              filter(hfCaseBookModules, "CheckBox2", "Ej icke Journalmoduler"),
              filter(hfAnyParty, "CheckBox3", "Alla Containrar", module_.GetParty()->GetContainerKind() == ckMyWork),
              filter(hfWhileInactive, "CheckBox4", "Ingen kö Cache"), filter(hfDropQueue, "CheckBox5", "ClearList"),
              filter(hfKeepEqual, "CheckBox6", "mtCacheSame", true),
              filter(hfArrivalOrder, "CheckBox7", "Kör i meddelane ordning", true), chkChangeParty,
              filter(hfOwnPosts, "CheckBox8", "Lysnar på egna meddelanden"),
              chkReceiveString, chkReceiveNewWithData, chkReceiveObject),
        permission("rdoChangeContainer", "Får byta container", module_.CanChangeFlag, D::MayChange, D::AskOnChange),
        permission("rdoCanCloseContainer", "Får stänga container", module_.CanCloseFlag, D::MayClose, D::AskOnClose), stretch());
    QList<QCheckBox *> boxes{chkReceiveString, chkReceiveNewWithData, chkReceiveObject};
    for (const auto &[bit, box] : filters_)
        boxes << box;
    for (QCheckBox *const box : boxes)
        on(box, &QCheckBox::toggled, this, [this] { ApplyMessageFilter(); });
    on(ComboBox1, &QComboBox::currentIndexChanged, this, [this] { ApplyMessageFilter(); });
    return panel;
}

QWidget *TfrmMSGTestOverView::MakeSendPage()
{
    QLineEdit *const number = TestEdit("edtDataRow", "1", Wide::Code), *const text = TestEdit("edtString", "Hej", Wide::Name),
              *const question = TestEdit("edtQuestion", "Hur mår du?", Wide::Name);
    const auto post = [=, this](const char *name, const QString &caption, AppMessageNumber message) {
        return TestButton(name, caption, [=, this] { Events().Post(message, number->text().toInt()); });
    };
    const auto asShell = [this](const char *name, const QString &caption, AppMessageNumber message) {
        return TestButton(name, caption, [=, this] { PostAppMessage({.number = message, .sender = miAll, .party = GetParty()->Key()}); });
    };
    return page(
        row(number, post("btnSendUpdate", "Send Update", amDataRowUpdated), TestButton("btnSendNew", "Send New", [this] { PostDataRowNew(); }),
            post("btnSendDelete", "Send Delete", amDataRowDeleted), post("btnSendSign", "Send Sign", amDataRowSigned)),
        row(post("btnSendPrivate", "Send Private", amPrivateUpdate), post("btnSendPrivateToAll", "SendPrivateToAllParty", amPrivateUpdateAllParties),
            post("btnSendZRKMsg", "Send ZRK Msg", amNotifyCode)),
        row(TestButton("btnUpdateAll", "UpdateAllDaraRows", [this] { PostAppMessage({.number = amDataRowsChanged, .sender = Events().GetModuleID()}); }),
            asShell("btnChangeDate", "Send ChangeDate", amDateChanged), asShell("btnChangeWorkFor", "Send ChangeWorkfor", amWorkForChanged)),
        row(text, TestButton("btnSendString", "Send String", [=, this] { Events().PostString(text->text()); }),
            TestButton("btnSendNewWithData", "Send New With Data", [=, this] { Events().PostNewWithData("New:" + text->text()); })),
        row(question, TestButton("btnSendObject", "Send Object", [=, this] {
                eventObject_->question = question->text();
                Events().PostObject(eventObject_, false);
            }),
            TestButton("btnSendObject2", "SendObject2", [=, this] { Events().PostObject(std::make_shared<QPushButton>(question->text()), true); })),
        // The module posts it, so that the frame hears it like that of any other.
        row(TestButton("btnSendXml", "btnSendXml", [this] { module_.Events().PostNewWithData(GetParty()->WriteModuleMessageHeader().OwnerDocument().XML()); }),
            TestButton("btnKillIntServer", "Kill Int_Server", [] {
                BusConnection connection;
                if (const QString hub = connection.OwnerOf(bus::hub); !hub.isEmpty())
                    connection.Call(hub, bus::hubWindow, "ZV_INTSRV_SHUT_DOWN");
            })),
        stretch());
}

QWidget *TfrmMSGTestOverView::MakeQueuePage()
{
    lstQueue->setObjectName("lstQueue");
    return pane(column(row(TestButton("btnLoadQueue", "load", [this] { LoadQueue(); }), TestButton("btnGetMsg", "GetMsg", [this] {
        if (lstQueue->currentItem())
            MsgList().Release(lstQueue->currentItem()->data(Qt::UserRole).toInt());
        LoadQueue();
    }), lblQueueTime), lstQueue));
}

void TfrmMSGTestOverView::LoadQueue()
{
    lblQueueTime->setText(ClockText(Now()));
    lstQueue->clear();
    for (const TZVMsgList::Node &node : MsgList().Nodes()) {
        const QStringList parts{ModuleIDIntToName(node.sender), node.object ? "Obj:" : "Str:", QString::number(node.number), ClockText(node.time),
                                node.text.simplified(), "Count:" + QString::number(node.readers)};
        (new QListWidgetItem(parts.join("  "), lstQueue))->setData(Qt::UserRole, node.number);
    }
}

void TfrmMSGTestOverView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    ApplyMessageFilter();
    TreeList->FitColumns();
    const TZVParamList parameters = TZVModuleParamCommand(GetCommandParams()).params;
    for (int i = 0; i < parameters.Count(); ++i) {
        memReceive->appendPlainText(parameters.GetItemName(i) + "---" + parameters.GetItemValuePart(i));
        memReceive->appendPlainText("ByName:" + parameters.GetValue(parameters.GetItemName(i)));
    }
    commandText = OpenFrameText(miTest, mcOverView);        // what was sent here is not kept with the user's layout
}

// Only the hub takes the chosen number: the frame's settings stay those of the test module.
void TfrmMSGTestOverView::ApplyMessageFilter()
{
    const TModuleID heard = ModuleIDFromName(ComboBox1->currentText());
    int flags = heard == miAll ? hfOthersSigned | hfOthersUpdated | hfOthersNew | hfOthersDeleted : 0;
    for (const auto &[bit, box] : filters_)
        flags |= box->isChecked() ? bit : 0;
    SetMessageFlags(flags);
    Events().SetModuleID(heard);
    setWindowTitle("MSG_TEST-" + ModuleIDToName(heard));

    const auto logText = [this](const QCheckBox *box, const QString &prefix) -> TZVApplicationEvents::TextHandler {
        if (!box->isChecked())
            return {};
        return [=, this](TModuleID sender, const QString &text) { LogMessage(sender, hasPayload, prefix + text); };
    };
    Events().SetOnReceiveString(logText(chkReceiveString, "Text: "));
    Events().SetOnNewWithData(logText(chkReceiveNewWithData, "New+Data: "));
    TZVApplicationEvents::ObjectHandler logObject = [this](TModuleID sender, QObject *) { LogMessage(sender, hasPayload, "Objeckt: "); };
    Events().SetOnReceiveObject(chkReceiveObject->isChecked() ? logObject : nullptr);
}

void TfrmMSGTestOverView::Notify(int message, TModuleID sender, int value)
{
    switch (message) {
    case amDataRowUpdated: return LogMessage(sender, value, "Update");
    case amDataRowSigned: return LogMessage(sender, value, "Sign");
    case amDataRowDeleted: return LogMessage(sender, value, "Delete");
    case amDataRowNew: return LogMessage(sender, noParameter, "New");
    case amNotifyCode: return LogMessage(sender, value, "ZRK Message");
    case amFormatTexts: return LogMessage(sender, noParameter, "UpdateRichView");
    case amDataRowsChanged: return LogMessage(miNone, hasPayload, "Update All dataRow");
    case amWorkForChanged: return LogMessage(miNone, noParameter, "ChangeWorkFor");
    case amDateChanged: return LogMessage(miNone, noParameter, "Byter datum");
    case amLinksChanged: return LogMessage(miNone, noParameter, "NewLinks");
    case amCaseBookClosed: return LogMessage(miNone, noParameter, "Close Journal");
    case amPrivateUpdate: case amPrivateUpdateAllParties:
        return lstQueue->isVisible() ? LoadQueue() : LogMessage(miNone, value, message == amPrivateUpdate ? "PrivateUpDate" : "PrivateUpDate From All Party");
    case amCurrentPartyChanged: case amVisiblePartyChanged:
        if (!chkChangeParty->isChecked())
            LogMessage(miNone, noParameter, message == amCurrentPartyChanged ? "Växlar current party" : "Växlar Visuellt party");
        return;
    case amCaseBookOpened:
        for (const IFramesetContainer *const container : FrameData()->GetContainers())
            if (const TZVParty &party = *container->GetParty(); party.Key() == Events().GetLastMessage().party)
                return LogMessage(miNone, noParameter, QString("OpenJournal:%1:%2").arg(party.GetCaseBookID().value).arg(party.GetPatient().patientID.value));
        return LogMessage(miNone, noParameter, "OpenJournal:Removed");
    }
}

void TfrmMSGTestOverView::LogMessage(TModuleID sender, int parameter, const QString &text)
{
    const TZVdaModule *const module = GetParty()->FindModule(sender);
    TZVTreeListRow *const row = TreeList->AddRow();
    FillTestRow(row, {QString::number(TreeList->GetRowCount()), ModuleIDToName(sender), QString::number(parameter), text, module ? module->GetCaption() : "---",
                      QString::number(Events().GetLastMessage().time)});
}

#include "moc_msgtest_overview.cpp"
