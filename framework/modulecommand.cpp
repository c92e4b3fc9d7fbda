#include "framework/modulecommand.h"

namespace {
const QString exchangeName = "ExcXMLStr";

// Whether the text is a number in its usual form. "007" or a phone number is a parameter.
bool IsNumber(const QString &text, int &number)
{
    bool ok = false;
    number = text.toInt(&ok);
    return ok && QString::number(number) == text;
}
}

QString TZVModuleParamCommand::Compose() const
{
    TZVParamList list = params;
    if (!exchangeXML_.isEmpty())
        list.SetValue(exchangeName, exchangeXML_);
    return (viewState_ ? ViewStateToName(*viewState_) + ':' : QString()) + QString::number(dataRowID_.value) + ':' + list.GetText();
}

QString TZVModuleParamCommand::GetText() const
{
    const QString text = Compose();
    return !read_.isEmpty() && text == readAs_ ? read_ : text;
}

void TZVModuleParamCommand::SetText(const QString &text)
{
    *this = TZVModuleParamCommand();
    QString rest = text;
    const auto take = [&] {
        const qsizetype end = rest.indexOf(':');
        rest = end < 0 ? QString() : rest.mid(end + 1);
    };
    const QString first = rest.section(':', 0, 0);
    if (const TViewState state = ViewStateFromName(first); state != vsNone || first.compare("vsNone", Qt::CaseInsensitive) == 0) {
        viewState_ = state;
        take();
    }
    if (int number; IsNumber(rest.section(':', 0, 0), number)) {
        dataRowID_ = DataRowID(number);
        take();
    }
    params.SetText(rest);
    read_ = text;
    readAs_ = Compose();
}

void TZVModuleParamCmdExchange::SetText(const QString &text)
{
    TZVModuleParamCommand::SetText(text);
    exchangeXML_ = params.GetValue(exchangeName);
    params.Remove(exchangeName);
    readAs_ = Compose();
}

ModuleDataExchange::TXMLZRKModuleDataExchange TZVModuleParamCmdExchange::GetExchangeDocument() const
{
    return exchangeXML_.isEmpty() ? ModuleDataExchange::TXMLZRKModuleDataExchange() : GetZRKModuleDataExchange(LoadXMLText(exchangeXML_));
}

TZVDataRowLinkList TZVModuleParamCommand::GetLinks() const
{
    const auto sent = TZVModuleParamCmdExchange(GetText()).GetExchangeDocument();
    return sent ? ReadLinks(sent) : CopiedLinks();
}

QString TZVOpenModuleCommand::GetText() const
{
    return module_ == miNone ? QString() : ModuleIDToName(module_) + ';' + ModuleClassToName(kind_) + ';' + param.GetText();
}

void TZVOpenModuleCommand::SetText(const QString &text)
{
    module_ = ModuleIDFromName(text.section(';', 0, 0));
    kind_ = ModuleClassFromName(text.section(';', 1, 1));
    param.SetText(text.section(';', 2));
}

int AddModuleMenuCommand(TZVOpenModuleCommandList &list, const QString &caption, TModuleClass kind, TViewState state)
{
    TZVOpenModuleCommand command(miNone, kind);
    if (state != vsNone || kind == mcNew)
        command.param.SetViewState(state == vsNone ? vsNew : state);
    list.items_.push_back({caption, command});
    return list.Count() - 1;
}
