#pragma once
#include "framework/storedposform.h"

class TfrmMain;

// A program, document or address that the user wants to start from the client.
struct Tool {
    QString caption, link;          // behind the link its parameters
};

// The user's tools in "Tools.txt" of his data folder.
QList<Tool> ReadTools();
void WriteTools(const QList<Tool> &tools);              // throws Error

class TfrmConfigTools : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmConfigTools(QWidget *owner);

    void accept() override;

private:
    void AddTool();
    void ShowTool();
    void EditTool();

    QListWidget *const lstTools;
    QLineEdit *const edtCaption, *const edtLink;
    QPushButton *const btnDelete;
};

// The menu "Tools".
class ToolsMenu : public QObject {
    Q_OBJECT

public:
    explicit ToolsMenu(TfrmMain &main);
    void Rebuild();

    // How a link is to be started: a program with its parameters, or a document or address for the desktop to open.
    static std::pair<QString, QStringList> Resolve(const QString &link);

private:
    TfrmMain &main_;
};
