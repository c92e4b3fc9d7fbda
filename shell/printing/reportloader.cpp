#include "shell/printing/reportloader.h"
#include "controls/layout.h"
#include "core/base/ansi.h"
#include "core/base/files.h"
#include "core/base/msgdialogs.h"
#include "framework/errors.h"
#include "plugins/reportplugin.h"

QList<NamedValue> ReadNamedValues(const QString &lines)
{
    static const QRegularExpression lineBreak("[\r\n]+");
    QList<NamedValue> values;
    for (const QString &line : lines.split(lineBreak, Qt::SkipEmptyParts))
        values << NamedValue{line.section('=', 0, 0).trimmed(), line.section('=', 1)};
    return values;
}

Recordset TakeRecordFile(const QString &fileName, const QString &emptyMessage)
{
    QFile file(fileName);
    const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    file.remove();
    if (!content.isEmpty())
        return Recordset::Load(content);
    MessageDlgDefault(emptyMessage, mtInformation, mbOK);
    return {};
}

// A plug-in keeps the reference to its client, and may use it when that is long gone.
static QSet<void *> clients;

static bool ButtonStateCallbackEntry(void *client, const char16_t *lines, int)
{
    if (clients.contains(client))
        guarded(qApp, [&] { static_cast<TZVReportLoader *>(client)->SetButtonStates(QString::fromUtf16(lines)); });
    return true;
}

namespace {
// Texts of the versions 1 and 2, and of version 3
QByteArray Encoded(const QString &text, char) { return ToAnsi(text) + '\0'; }
std::u16string Encoded(const QString &text, char16_t) { return text.toStdU16String(); }
QString Decoded(const char *text)
{
    const QByteArray bytes(text), mark("\xEF\xBB\xBF");
    return bytes.startsWith(mark) ? QString::fromUtf8(bytes.mid(mark.size())) : FromAnsi(bytes);
}
QString Decoded(const char16_t *text) { return QString::fromUtf16(text); }

// What does not fit is asked for once more, with the room that it wants.
template<class Char, class... Arguments> QString AskFor(const CheckedLibrary &library, const QByteArray &function, Arguments... arguments)
{
    auto *const ask = library.Find<int(Arguments..., Char *, int &)>(function);
    int length = 263;
    for (int attempt = 0; ask && attempt < 2 && length < 100'000'000; ++attempt) {
        const int room = length;
        std::vector<Char> text(room + 1);
        if (ask(arguments..., text.data(), length))
            return Decoded(text.data());
        if (length <= room)
            break;
        length += 2;
    }
    return {};
}

class TFormLoader_v1 : public TZVBaseFormLoader {
public:
    TFormLoader_v1(const CheckedLibrary &library, TDllFormHost &host) : TZVBaseFormLoader(library, host, "") {}
    QString GetQueryName() const override { return Ask("GetQueryName", form_); }
    QString GetRecordName() const override { return Ask("GetRecord", form_); }

protected:
    QWidget *GetWinHandle(QWidget *frame) override
    {
        auto *const make = Find<decltype(::GetWinHandle)>("GetWinHandle");
        return make ? make(frame, frame->window(), form_) : nullptr;
    }
    QString GetXRecordName(const QString &name) const override { return Ask("GetXRecord", form_, name); }
};

// Char is that of its texts.
template<class Char> class TFormLoader_v2 : public TZVBaseFormLoader {
public:
    TFormLoader_v2(const CheckedLibrary &library, TDllFormHost &host, const char *suffix = "_2") : TZVBaseFormLoader(library, host, suffix) {}

    QString GetRecordName() const override
    {
        auto *const write = Find<int(int, const Char *, int &)>("GetRecord");
        return write ? WriteFile([&](const QString &fileName) {
            int length = int(fileName.size()) + 3;
            return write(form_, Encoded(fileName, Char()).data(), length);
        }) : QString();
    }
    void ConnectCallBackButtonState(void *client) override
    {
        if (auto *const connect = Find<decltype(ConnectCallBackButtonState_2)>("ConnectCallBackButtonState"))
            connect(form_, client, ButtonStateCallbackEntry);
    }
    void ExecuteButton(const QString &name) override
    {
        if (auto *const execute = Find<void(int, const Char *)>("ExecuteButton"))
            execute(form_, Encoded(name, Char()).data());
    }

protected:
    QWidget *GetWinHandle(QWidget *frame) override
    {
        auto *const make = Find<decltype(GetWinHandle_2)>("GetWinHandle");
        return make ? make(&host_, frame->window(), form_) : nullptr;
    }
    void UnLoadForm() override
    {
        if (auto *const unload = library_.Find<decltype(UnLoadForm_2)>("UnLoadForm_2"))         // of version 3 too
            unload(form_);
    }
    QString GetXRecordName(const QString &name) const override
    {
        auto *const write = Find<decltype(GetXRecord_2)>("GetXRecord");
        return write ? WriteFile([&](const QString &fileName) {
            return write(form_, Encoded(name, char16_t()).data(), Encoded(fileName, char16_t()).data());
        }) : QString();
    }

private:
    template<class F> static QString WriteFile(F write)
    {
        TZVTempFile file("rep");
        if (!write(file.GetFileName()))
            return {};
        file.SetDeleteOnFree(false);
        return file.GetFileName();
    }
};
}

QString TZVBaseFormLoader::Ask(const char *function) const
{
    return suffix_ == "_3" ? AskFor<char16_t>(library_, function + suffix_) : AskFor<char>(library_, function + suffix_);
}

QString TZVBaseFormLoader::Ask(const char *function, int form) const
{
    return suffix_ == "_3" ? AskFor<char16_t>(library_, function + suffix_, form) : AskFor<char>(library_, function + suffix_, form);
}

QString TZVBaseFormLoader::Ask(const char *function, int form, const QString &about) const
{
    if (suffix_ == "_3")
        return AskFor<char16_t>(library_, function + suffix_, form, Encoded(about, char16_t()).c_str());
    return AskFor<char>(library_, function + suffix_, form, Encoded(about, char()).constData());
}

void TZVBaseFormLoader::ShowForm(int form, QWidget *frame)
{
    CloseForm();
    form_ = form;
    QWidget *const window = GetWinHandle(frame);
    host_.SetDllWindow(window);
    if (!window)
        return;
    ReportMessage shown(suffix_.isEmpty() ? "DLL_INIT" : "ZV_DLL_INIT");
    QCoreApplication::sendEvent(window, &shown);
}

void TZVBaseFormLoader::CloseForm()
{
    if (host_.GetDllWindow())
        UnLoadForm();
    delete host_.GetDllWindow();
}

Recordset TZVBaseFormLoader::GetSelectionRecordset() const
{
    Recordset row;
    const QList<NamedValue> chosen = ReadNamedValues(Ask("GetSelectionList", form_));
    for (const NamedValue &value : chosen)
        row.AddField({value.name, FieldType::Memo});
    if (!chosen.isEmpty()) {
        row.Append();
        for (int i = 0; i < chosen.size(); ++i)
            row.Set(i, chosen[i].value);
        row.Post();
    }
    return row;
}

Recordset TZVBaseFormLoader::GetXRecord(const QString &name) const
{
    const QString fileName = GetXRecordName(name);
    return fileName.isEmpty() ? Recordset() : TakeRecordFile(fileName, TZVReportLoader::tr("No report Record was generated!"));
}

TZVReportLoader::TZVReportLoader(QWidget *frame, QToolBar *toolBar) : Host(new TDllFormHost), frame_(frame), toolBar_(toolBar)
{
    clients << this;
}

TZVReportLoader::~TZVReportLoader()
{
    clients.remove(this);
    UnloadDll();
}

TZVReportLoader::Result TZVReportLoader::LoadDll(const QString &fileName)
{
    UnloadDll();
    try {
        library_ = CheckedLibrary::Load(fileName);
    } catch (const UnknownLibraryError &error) {
        TZVError::WriteLog(error.Text());
        MessageDlgDefault(tr("Can´t load Report"), mtInformation, mbOK);
        return Refused;
    } catch (const Error &error) {
        TZVError::WriteLog(error.Text());
        MessageDlgDefault(tr("Can´t load the DLL."), mtError, mbOK);
        return Failed;
    }
    major_ = 1;
    if (auto *const version = library_->Find<decltype(Version)>("Version"))
        version(major_, minor_);
    OnLog(QString("Load:%1   Ver:%2,%3").arg(fileName).arg(major_).arg(minor_));
    if (major_ == 1)
        formLoader_ = std::make_unique<TFormLoader_v1>(*library_, *Host);
    else if (major_ == 2)
        formLoader_ = std::make_unique<TFormLoader_v2<char>>(*library_, *Host);
    else if (major_ == 3)
        formLoader_ = std::make_unique<TFormLoader_v2<char16_t>>(*library_, *Host, "_3");
    else
        return Failed;
    if (major_ == 1)
        Host->OnReadyChanged(true);
    const QList<NamedValue> information = checkStringFormat ? ReadNamedValues(formLoader_->GetFormInfo(0)) : QList<NamedValue>();
    if (checkStringFormat && std::ranges::none_of(information, [](const NamedValue &value) { return value.name.compare("GUID", Qt::CaseInsensitive) == 0; }))
        MessageDlgDefault(tr("Check string format. Ansi or Unicode comiled DLL"), mtCustom, mbOK);
    return Loaded;
}

void TZVReportLoader::UnloadDll()
{
    if (library_)
        CloseWindowsOf(*library_);
    if (formLoader_) {
        OnLog("CloseForm");
        formLoader_->CloseForm();
    }
    formLoader_.reset();
    library_.reset();
    major_ = minor_ = 0;
}

void TZVReportLoader::ShowForm(int form)
{
    formLoader_->ShowForm(form, frame_);
    OnLog(QString("LoadForm:%1 ,%2").arg(form).arg(Host->GetDllWindow() ? Host->GetDllWindow()->windowTitle() : QString()));
    if (!minor_)
        return;
    for (const NamedValue &button : ReadNamedValues(formLoader_->GetButtons())) {
        if (FindButton(button.name))
            continue;
        QAction *const action = ui::action(button.name.toUtf8(), button.value);
        ui::AddTool(toolBar_, action);
        on(action, &QAction::triggered, this, [=, this] {
            OnLog(QString("ExecuteButton:%1 ,%2").arg(form).arg(button.name));
            if (formLoader_)
                formLoader_->ExecuteButton(button.name);
        });
    }
    formLoader_->ConnectCallBackButtonState(this);
}

QAction *TZVReportLoader::FindButton(const QString &name) const
{
    for (QAction *const action : toolBar_->actions())
        if (action->objectName().compare(name, Qt::CaseInsensitive) == 0)
            return action;
    return nullptr;
}

void TZVReportLoader::SetButtonStates(const QString &lines)
{
    for (const NamedValue &state : ReadNamedValues(lines))
        if (QAction *const button = FindButton(state.name))
            button->setEnabled(state.value == "1");
}

#include "moc_reportloader.cpp"
