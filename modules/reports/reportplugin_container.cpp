#include "modules/reports/reportplugin_container.h"
#include "controls/layout.h"
#include "core/base/files.h"
#include "core/facade/levels.h"
#include "core/session/party.h"
#include "framework/errors.h"
#include "modules/reports/reportplugin_data.h"
#include "shell/printing/reportmanager.h"

// Does each parameter have a value?
static bool IsComplete(const QString &parameters)
{
    return std::ranges::none_of(ReadNamedValues(parameters), [](const NamedValue &parameter) { return parameter.value.isEmpty(); });
}

// What a plug-in throws says nothing to the user.
template<class F> static QString Ask(const QString &failure, F ask)
{
    try {
        return ask();
    } catch (...) {
        throw Error(failure);
    }
}

TfrmReportPluginContainerV2::TfrmReportPluginContainerV2(QWidget *parent) : TZVToolFrame(parent)
{
    using namespace ui;
    setWindowTitle(tr("Report"));
    helpContext = 117002;
    btnClose_ = action("btnClose", tr("&Close"), "close");
    btnRun_ = action("btnRun", tr("&Run..."), "play");
    btnEdit_ = action("btnEdit", tr("&Layout..."), "template");
    btnLoad_ = action("btnLoad", tr("Load from file..."), "folderopen");
    btnDllInfo_ = action("btnDllInfo", tr("DllInfo"), "info");
    QToolBar *const bar = toolBar({btnClose_, btnRun_, btnEdit_, btnLoad_, btnDllInfo_});
    loader_ = std::make_unique<TZVReportLoader>(this, bar);
    loader_->OnLog = [this](const QString &text) { Log(text); };
    loader_->Host->OnReadyChanged = [this](bool ready) {
        ready_ = ready;
        UpdateButtons();
    };
    loader_->Host->OnCloseRequest = [this] { CloseFrame(); };
    QScrollArea *const scrWorkSpace = page(loader_->Host);
    scrWorkSpace->setFocusPolicy(Qt::ClickFocus);
    setLayout(areas(bar, scrWorkSpace));

    on(btnClose_, &QAction::triggered, this, &TfrmReportPluginContainerV2::CloseFrame);
    on(btnRun_, &QAction::triggered, this, [this] { Run(rmView); });
    on(btnEdit_, &QAction::triggered, this, [this] { Run(rmDesign); });
    on(btnLoad_, &QAction::triggered, this, &TfrmReportPluginContainerV2::LoadFromFile);
    on(btnDllInfo_, &QAction::triggered, this, [this] {
        MessageDlgDefault("Interface ver:" + loader_->GetVersion() + "\r\n"
                          + (loader_->FormLoader() ? loader_->FormLoader()->GetFormInfo(runParam_) : QString()),
                          mtInformation, mbOK);
    });
}

void TfrmReportPluginContainerV2::InitFrame()
{
    TZVToolFrame::InitFrame();
    const TZVFrameData &session = *GetParty()->GetFrameData();
    loader_->checkStringFormat = session.logCommands;
    const TZVParamList parameters = TZVModuleParamCommand(GetCommandParams()).params;
    const QString id = parameters.GetValue("DllID"), hidden = parameters.GetValue("BtnState").toLower();
    btnRun_->setVisible(!hidden.contains("hideall") && (!hidden.contains("runhide") || hidden.contains("layouthide")));
    btnEdit_->setVisible(!hidden.contains("hideall") && !hidden.contains("layouthide"));
    btnDllInfo_->setVisible(session.debug);
    // Whoever is no author of reports is not asked for a library, whatever a command says.
    fileMode_ = id == "-1" && session.debug;
    btnLoad_->setVisible(fileMode_);
    UpdateButtons();
    if (fileMode_)
        return;
    reportGUID_ = QUuid(id);
    TDllRunRec report;
    if (reportGUID_.isNull() || !TZVReportPluginData::FetchReportDll(reportGUID_.toString(), report)) {
        MessageDlgDefault(tr("Can´t load Report"), mtInformation, mbOK);
        CloseFrame();
        return;
    }
    const auto loaded = qScopeGuard([&] { QFile::remove(report.fileName); });
    name_ = report.name;
    setWindowTitle(name_);
    bool isNumber;
    const int form = parameters.GetValue("RunParam").toInt(&isNumber);
    runParam_ = isNumber ? form : report.runParam;
    const TZVReportLoader::Result result = loader_->LoadDll(report.fileName);
    if (result == TZVReportLoader::Loaded)
        ShowForm(runParam_);
    else if (result == TZVReportLoader::Refused)
        CloseFrame();
}

void TfrmReportPluginContainerV2::ShowForm(int form)
{
    loader_->ShowForm(form);
    // A letter behind Alt that the form uses is the form's.
    QSet<QKeySequence> taken;
    for (const QLabel *const label : loader_->Host->findChildren<QLabel *>())
        taken << QKeySequence::mnemonic(label->text());
    for (const QAbstractButton *const button : loader_->Host->findChildren<QAbstractButton *>())
        taken << button->shortcut();
    for (QAction *const own : {btnClose_, btnRun_, btnEdit_})
        if (taken.contains(QKeySequence::mnemonic(own->text())))
            own->setText(own->text().remove('&'));
}

void TfrmReportPluginContainerV2::UpdateButtons()
{
    btnClose_->setEnabled(ready_);
    btnRun_->setEnabled(ready_);
    btnEdit_->setEnabled(ready_ && FrameData()->adminLevel >= adLocal);
    SetCanPrint(ready_);
}

void TfrmReportPluginContainerV2::LoadFromFile()
{
    const QString file = QFileDialog::getOpenFileName(this, {}, {}, tr("Rapport dll") + " (*.so);;*.* (*)");
    if (file.isEmpty())
        return;
    if (loader_->LoadDll(file) == TZVReportLoader::Loaded) {
        const QList<NamedValue> forms = ReadNamedValues(loader_->FormLoader()->GetRunParamInfo());
        TfrmRunParam choice(this, forms);
        if (forms.size() != 1)
            choice.ShowModal();
        ShowForm(choice.chosen);
        reportGUID_ = loader_->FormLoader()->GetGUID();
        name_ = loader_->FormLoader()->GetQueryName();
    }
    btnLoad_->setEnabled(false);
}

void TfrmReportPluginContainerV2::Run(RunMode mode)
{
    TZVBaseFormLoader *const plugin = loader_->FormLoader();
    if (!plugin)
        return;
    const QString query = plugin->GetQueryName(), parameters = Ask(tr("Can´t load report parameters."), [&] { return plugin->GetParamList(query); });
    Log("***");
    Log("Guid=" + reportGUID_.toString().toUpper());
    Log("ReportName=" + name_);
    for (const NamedValue &parameter : ReadNamedValues(parameters))
        Log(parameter.name + (parameter.value.isEmpty() ? "=" : "=..."));      // it may be a patient's name
    if (!IsComplete(parameters)) {
        MessageDlgDefault(tr("Wrong type of parameters:") + "\r\n" + parameters, mtInformation, mbOK);
        return;
    }
    TZVReportManager manager(GetParty());
    Recordset rows, selection;
    std::vector<std::pair<QString, Recordset>> extra;
    {
        const WaitCursor wait;
        if (!GetMainRecords(query, parameters, rows))
            return;
        selection = plugin->GetSelectionRecordset();
        extra = GetXRecords();
    }
    if (selection.IsOpen()) {
        manager.AddXDataset("Selection", selection);
        Log("*Selection*");
    }
    for (const auto &[name, records] : extra) {
        manager.AddXDataset(name, records);
        Log("*XRecords*" + name);
    }
    manager.AddMainDataSet("ReportPlugin", rows);
    const QString templateName = plugin->GetTemplateName(), printout = name_ + '-' + templateName, guid = reportGUID_.toString();
    Log("Template=" + templateName);
    if (mode == rmPrint) {
        manager.PrintReportByGUID(guid, "ReportPlugin", printout, templateName);
    } else if (mode == rmDesign) {
        manager.DesignReportByGUID(guid, "ReportPlugin", name_, templateName);
    } else {
        TZVTempFile archive("rep");
        Log("Tempfilename=" + archive.GetFileName());
        manager.allowPrintToArchive = true;
        if (!manager.RunReportByGUID(guid, "ReportPlugin", TZVReportManager::gmArchive, archive.GetFileName(), name_, templateName))
            return;
        TZVParamList result;
        result.SetValue("RepFile", archive.GetFileName());
        result.SetValue("RepName", name_);
        result.SetValue("RepTemplName", printout);
        archive.SetDeleteOnFree(false);         // it belongs to the frame that shows it
        OpenFrame(mcView, vsView, DataRowID(-1), result.GetText());
    }
}

// The plug-in's own rows, or those of its query on the server.
bool TfrmReportPluginContainerV2::GetMainRecords(const QString &query, const QString &parameters, Recordset &rows)
{
    const QString fileName = Ask(tr("Can´t load report recordname."), [this] { return loader_->FormLoader()->GetRecordName(); });
    Log("GetRecordName:" + fileName);
    if (!fileName.isEmpty())
        rows = TakeRecordFile(fileName, tr("No Main report Record was generated!") + fileName);
    else if (!query.isEmpty())
        rows = TZVReportPluginData::ExecuteReportQuery(reportGUID_, query, parameters);
    return rows.IsOpen();
}

std::vector<std::pair<QString, Recordset>> TfrmReportPluginContainerV2::GetXRecords()
{
    std::vector<std::pair<QString, Recordset>> records;
    for (const QString &name : loader_->FormLoader()->GetXRecordList().split(';', Qt::SkipEmptyParts)) {
        Recordset rows = loader_->FormLoader()->GetXRecord(name);
        if (!rows.IsOpen())
            if (const QString parameters = loader_->FormLoader()->GetParamList(name); IsComplete(parameters))
                rows = TZVReportPluginData::ExecuteReportQuery(reportGUID_, name, parameters);
        if (rows.IsOpen())
            records.emplace_back(name, std::move(rows));
    }
    return records;
}

void TfrmReportPluginContainerV2::Log(const QString &text) const
{
    if (fileMode_)
        WriteDebugLog("Report.txt", text, true);
}

TfrmRunParam::TfrmRunParam(QWidget *owner, const QList<NamedValue> &forms) : TZVStoredPosForm(owner, "frmRunParam")
{
    setWindowTitle(tr("Run Param"));
    auto *const lstForms = new QListWidget;
    lstForms->setObjectName("lstForms");
    for (const NamedValue &form : forms)
        lstForms->addItem(form.name + '=' + form.value);
    setLayout(ui::column(lstForms));
    on(lstForms, &QListWidget::itemActivated, this, [this](QListWidgetItem *item) {
        chosen = item->text().section('=', 1).toInt();
        accept();
    });
}

#include "moc_reportplugin_container.cpp"
