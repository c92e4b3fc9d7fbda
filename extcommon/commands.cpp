#include "core/base/ansi.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"
#include "extcommon/texts.h"
#include "extcommon/virtualfunction.h"

namespace {
using Program = const TZVVirtualFunction &;
using Item = TZVVirtualFunctionItem &;

QString All(Item item) { return PlainValue(item.args); }
QString Name(const QString &variable) { return PlainValue(variable).toLower(); }

bool Exit(Program, Item item) { return item.exit = true; }

bool Alert(Program, Item item)
{
    MessageDlgDefault(All(item), mtInformation, mbOK);
    return true;
}

bool Query(Program, Item item)
{
    item.result.clear();
    return MessageDlgDefault(All(item), mtInformation, mbOK | mbCancel) == mrOk;
}

// A default that stays as it was is still a value.
bool KeyInput(Program program, Item item)
{
    bool confirmed = false;
    const QString standard = program.Plain(item, 3);
    const QString text = QInputDialog::getText(nullptr, program.Plain(item, 1), program.Plain(item, 2), QLineEdit::Normal, standard, &confirmed);
    item.result = confirmed && text != standard ? text : program.Raw(item, 3);
    return true;
}

bool ReadIni(Program program, Item item)
{
    const QString file = FileNameOf(program.Raw(item, 1));
    item.result = ReadIniString(file, program.Plain(item, 2), program.Plain(item, 3), QFile::exists(file) ? program.Raw(item, 4) : QString());
    return true;
}

template<bool append> bool WriteFile(Program program, Item item)
{
    item.result.clear();
    return WriteTextFile(FileNameOf(program.Raw(item, 1)), program.Plain(item, 2), append);
}

// Finds signs whether they are guarded or not, and leaves the others as they are.
bool StringReplace(Program program, Item item)
{
    QString pattern;
    for (const QChar c : program.Plain(item, 2))
        pattern += "(?:" + QRegularExpression::escape(c) + '|' + GuardValue(c) + ')';
    item.result = program.Raw(item, 1);
    if (!pattern.isEmpty())
        item.result.replace(QRegularExpression(pattern), program.Raw(item, 3));
    return true;
}

bool Compare(Program program, Item item)
{
    if (program.Plain(item, 1) == program.Plain(item, 2))
        return true;
    if (const QString message = program.Plain(item, 3); !message.isEmpty())
        MessageDlgDefault(message, mtInformation, mbOK);
    return false;
}

bool DimVariable(Program program, Item item)
{
    if (program.context.variables.contains(Name(item.args)))
        return false;
    program.context.variables[Name(item.args)] = " ";
    return true;
}

template<class F> bool ChangeVariable(Program program, Item item, F change)
{
    const auto variable = program.context.variables.find(Name(program.Raw(item, 1)));
    return variable != program.context.variables.end() && change(*variable);
}

bool SetVariable(Program program, Item item)
{
    const QString value = program.Raw(item, 2);
    if (value.isEmpty())
        return program.context.variables.remove(Name(program.Raw(item, 1)));
    return ChangeVariable(program, item, [&](QString &variable) { return variable = value, true; });
}

bool AddToVariable(Program program, Item item)
{
    return ChangeVariable(program, item, [&](QString &variable) { return variable += program.Raw(item, 2), true; });
}

bool AddIntegerToVariable(Program program, Item item)
{
    return ChangeVariable(program, item, [&](QString &variable) {
        bool isNumber, isSumNumber;
        const int sum = PlainValue(variable).toInt(&isNumber) + program.Plain(item, 2).toInt(&isSumNumber);
        if (isNumber && isSumNumber)
            variable = QString::number(sum);
        return isNumber && isSumNumber;
    });
}

bool GetVariable(Program program, Item item)
{
    if (!program.context.variables.contains(Name(item.args)))
        return false;
    item.result = program.context.variables[Name(item.args)];
    return true;
}

bool ExecMiniModule(Program program, Item) { return program.context.mini; }

bool And(Program program, Item item)
{
    const auto calls = program.Children(item);
    if (calls.size() != 2 || !calls[0]->isTrue || !calls[1]->isTrue)
        return false;
    item.result = calls[0]->result + calls[1]->result;
    return true;
}

bool Or(Program program, Item item)
{
    const auto calls = program.Children(item);
    item.result.clear();
    for (const TZVVirtualFunctionItem *const call : calls)
        if (call->isTrue && calls.size() == 2)
            item.result += call->result;
    return calls.size() == 2 && (calls[0]->isTrue || calls[1]->isTrue);
}

bool Not(Program program, Item item)
{
    const auto calls = program.Children(item);
    if (calls.size() != 1)
        return false;
    item.result = calls[0]->result;
    return !calls[0]->isTrue;
}

bool HttpEncode(Program, Item item)
{
    item.result.clear();
    for (const char byte : NamesToAnsi(All(item)))
        if (std::isalnum(uchar(byte)) && uchar(byte) < 128)
            item.result += QLatin1Char(byte);
        else if (byte && strchr("!$'()*-.@_", byte))
            item.result += QLatin1Char(byte);
        else
            item.result += byte == ' ' ? QString("+") : QString::asprintf("%%%02x", uchar(byte));
    return true;
}

Recordset RunQuery(Program program, Item item)
{
    Recordset rows = program.context.hub.ExecuteQuery(program.Plain(item, 1), program.Plain(item, 2), program.Plain(item, 4));
    if (rows.IsOpen())
        rows.First();
    return rows;
}

bool ReportQuery(Program program, Item item)
{
    const Recordset rows = RunQuery(program, item);
    const QString field = program.Plain(item, 3);
    item.result = !rows.IsOpen() || rows.IsEmpty() ? program.Raw(item, 5) : GuardValue(field.isEmpty() ? rows.Text(0) : rows.Text(field));
    return true;
}

bool ReportQueryAddToVariable(Program program, Item item)
{
    item.result.clear();
    const Recordset rows = RunQuery(program, item);
    if (rows.IsOpen() && !rows.IsEmpty())
        for (const QString &field : program.Plain(item, 3).split(','))
            if (rows.HasField(field.trimmed()))
                program.context.variables[Name(field.trimmed())] = GuardValue(rows.Text(field.trimmed()));
    return true;
}

bool FileExists(Program, Item item)
{
    item.result.clear();
    return QFile::exists(FileNameOf(item.args));
}

bool Repeat(Program program, Item item)
{
    const auto calls = program.Children(item);
    return !calls.isEmpty() && calls[0]->isTrue;
}
}

TemplateCommand FindCommand(const QString &name)
{
    static const QHash<QString, TemplateCommand> commands{
        {"_EXIT", Exit}, {"_ALERT", Alert}, {"_QUERY", Query}, {"_KEYINPUT", KeyInput}, {"_READINIFILE", ReadIni}, {"_NEWFILE", WriteFile<false>},
        {"_ADDTOFILE", WriteFile<true>}, {"_STRINGREPLACE", StringReplace}, {"_COMPARE", Compare}, {"_DIM_VARIABLE", DimVariable},
        {"_SET_VARIABLE", SetVariable},
        {"_ADDTO_VARIABLE", AddToVariable}, {"_ADDINTEGERTO_VARIABLE", AddIntegerToVariable}, {"_GET_VARIABLE", GetVariable},
        {"_EXECMINIMODULE", ExecMiniModule}, {"_AND", And}, {"_OR", Or}, {"_NOT", Not}, {"_HTTPENCODE", HttpEncode}, {"_REPORTQUERY", ReportQuery},
        {"_REPORTQUERY_ADDTOVARIABLE", ReportQueryAddToVariable}, {"_FILEEXISTS", FileExists}, {"_REPEAT", Repeat}};
    return commands.value(name);
}
