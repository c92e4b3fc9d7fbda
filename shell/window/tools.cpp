#include "shell/window/tools.h"
#include "controls/layout.h"
#include "core/base/files.h"
#include "core/base/savefile.h"
#include "core/session/framedata.h"
#include "shell/window/actions.h"
#include "shell/window/window.h"

namespace {
QString ToolsFile()
{
    return GetUserDataFolder() + "Tools.txt";
}

// Of the file, or of a program that is found without its folder; empty when it is neither.
QString ProgramOf(const QString &name)
{
    return QFileInfo(name).isAbsolute() ? QFileInfo(name).isFile() && QFileInfo(name).isExecutable() ? name : QString() : QStandardPaths::findExecutable(name);
}

bool IsAddress(const QString &text)
{
    static const QRegularExpression address("^(www\\.|[a-z][a-z0-9+.-]+:)", QRegularExpression::CaseInsensitiveOption);
    return address.match(text).hasMatch();
}
}

QList<Tool> ReadTools()
{
    QList<Tool> tools;
    QFile file(ToolsFile());
    if (!file.open(QIODevice::ReadOnly))
        return tools;
    QTextStream text(&file);            // finds out the encoding by its mark
    for (QString line; text.readLineInto(&line);)
        if (!line.isEmpty())
            tools << Tool{line.section(';', 0, 0), line.section(';', 1)};
    return tools;
}

void WriteTools(const QList<Tool> &tools)
{
    QByteArray text = "\xEF\xBB\xBF";
    for (const Tool &tool : tools)
        text += (tool.caption + ';' + tool.link + "\r\n").toUtf8();
    QDir().mkpath(GetUserDataFolder());
    SaveFile(ToolsFile(), text);
}

// The dialog

TfrmConfigTools::TfrmConfigTools(QWidget *owner)
    : TZVStoredPosForm(owner, "frmConfigTools"), lstTools(new QListWidget), edtCaption(new QLineEdit), edtLink(new QLineEdit),
      btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    helpContext = HelpContext(20);
    setWindowTitle(tr("Config Tools"));
    lstTools->setObjectName("lstTools");
    edtCaption->setObjectName("edtCaption");
    edtLink->setObjectName("edtLink");
    edtCaption->setValidator(new QRegularExpressionValidator(QRegularExpression("[^;]*"), edtCaption));      // it parts caption and link in the file
    auto *const btnAdd = ui::button("btnAdd", tr("&Add tool"));
    setLayout(ui::column(lstTools, ui::row(btnAdd, btnDelete, ui::stretch()), ui::line(tr("Ca&ption:"), edtCaption), ui::line(tr("&Link:"), edtLink),
                         ButtonRow()));
    for (const Tool &tool : ReadTools())
        (new QListWidgetItem(tool.caption, lstTools))->setData(Qt::UserRole, tool.link);
    on(lstTools, &QListWidget::currentRowChanged, this, &TfrmConfigTools::ShowTool);
    for (QLineEdit *const edit : {edtCaption, edtLink})
        on(edit, &QLineEdit::textEdited, this, &TfrmConfigTools::EditTool);
    on(btnAdd, &QPushButton::clicked, this, &TfrmConfigTools::AddTool);
    on(btnDelete, &QPushButton::clicked, this, [this] { delete lstTools->currentItem(); });
    lstTools->setCurrentRow(0);
    ShowTool();
    if (!PositionRestored())
        resize(460, 360);
}

void TfrmConfigTools::ShowTool()
{
    const QListWidgetItem *const tool = lstTools->currentItem();
    edtCaption->setText(tool ? tool->text() : QString());
    edtLink->setText(tool ? tool->data(Qt::UserRole).toString() : QString());
    for (QWidget *const widget : std::initializer_list<QWidget *>{edtCaption, edtLink, btnDelete})
        widget->setEnabled(tool);
}

// A tool always keeps some caption and some link.
void TfrmConfigTools::EditTool()
{
    QListWidgetItem *const tool = lstTools->currentItem();
    if (tool && !edtCaption->text().isEmpty())
        tool->setText(edtCaption->text());
    if (tool && !edtLink->text().isEmpty())
        tool->setData(Qt::UserRole, edtLink->text());
}

void TfrmConfigTools::AddTool()
{
    const QString file = QFileDialog::getOpenFileName(this);
    if (file.isEmpty())
        return;
    bool isGiven = false;
    QString caption = QInputDialog::getText(this, tr("Add tools"), file, QLineEdit::Normal, QFileInfo(file).fileName(), &isGiven).remove(';');
    if (!isGiven || caption.isEmpty())
        caption = QFileInfo(file).fileName().remove(';');
    auto *const tool = new QListWidgetItem(caption, lstTools);
    tool->setData(Qt::UserRole, file);
    lstTools->setCurrentItem(tool);
}

void TfrmConfigTools::accept()
{
    guarded(this, [this] {
        QList<Tool> tools;
        for (int i = 0; i < lstTools->count(); ++i)
            tools << Tool{lstTools->item(i)->text(), lstTools->item(i)->data(Qt::UserRole).toString()};
        WriteTools(tools);
        TZVStoredPosForm::accept();
    });
}

// The menu

ToolsMenu::ToolsMenu(TfrmMain &main) : main_(main)
{
    QAction *const configure = main.actions->Get("act00AddTools");
    configure->setVisible(true);
    on(configure, &QAction::triggered, this, [this] {
        if (TfrmConfigTools(&main_).ShowModal() == mrOk)
            Rebuild();
    });
}

void ToolsMenu::Rebuild()
{
    const WaitCursor wait;
    QMenu &menu = *main_.actions->tools;
    menu.clear();
    menu.addAction(main_.actions->Get("act00AddTools"));
    for (const Tool &tool : ReadTools()) {
        QAction *const entry = menu.addAction(QString(tool.caption).replace('&', "&&"));
        entry->setObjectName("meExTool" + QString::number(menu.actions().size() - 2));
        on(entry, &QAction::triggered, this, [link = tool.link] {
            const auto [program, arguments] = Resolve(link);
            QProcess::startDetached(program, arguments);
        });
    }
}

// The parameters begin at the first blank behind the first point: "/home/anna/My tools/list.sh all". Programs here mostly have no
// point, so the first words that name one count too.
std::pair<QString, QStringList> ToolsMenu::Resolve(const QString &link)
{
    const int point = QFileInfo::exists(link) ? -1 : int(link.indexOf('.'));
    int end = point < 0 ? -1 : int(link.indexOf(' ', point));
    const auto target = [&] { return end < 0 ? link : link.left(end); };
    if (!QFileInfo::exists(target()) && !IsAddress(link)) {
        int blank = int(link.indexOf(' '));
        while (blank >= 0 && ProgramOf(link.left(blank)).isEmpty())
            blank = int(link.indexOf(' ', blank + 1));
        end = blank < 0 ? end : blank;
    }
    if (const QString program = ProgramOf(target()); !program.isEmpty())
        return {program, end < 0 ? QStringList() : QProcess::splitCommand(link.mid(end + 1))};
    return {"xdg-open", {target().startsWith("www.", Qt::CaseInsensitive) ? "http://" + target() : target()}};
}

#include "moc_tools.cpp"
