#include "shell/settings/registerexport.h"
#include "controls/layout.h"
#include "controls/resizeform.h"

namespace {
class TFormRegSave : public TZVResizeForm {
    Q_DECLARE_TR_FUNCTIONS(TFormRegSave)

public:
    enum Answer { Cancel, Overwrite, Append };
    Answer answer = Cancel;

    explicit TFormRegSave(QWidget *owner) : TZVResizeForm(owner)
    {
        using namespace ui;
        setWindowTitle(tr("Save register"));
        LabelFileExist = new QLabel;
        LabelFileExist->setObjectName("LabelFileExist");
        LabelFileExist->setTextFormat(Qt::PlainText);
        LabelFileExist->setWordWrap(true);
        QPushButton *ButtonAppend = button("ButtonAppend", tr("Append")), *ButtonOverwrite = button("ButtonOverwrite", tr("Overwrite"));
        QPushButton *ButtonCancel = button("ButtonCancel", tr("Cancel"));
        ButtonCancel->setDefault(true);
        setLayout(column(LabelFileExist, stretch(), buttons(ButtonAppend, ButtonOverwrite, ButtonCancel)));
        on(ButtonAppend, &QPushButton::clicked, this, [this] { Close(Append); });
        on(ButtonOverwrite, &QPushButton::clicked, this, [this] { Close(Overwrite); });
        on(ButtonCancel, &QPushButton::clicked, this, [this] { Close(Cancel); });
    }
    void SetMessage(const QString &text) { LabelFileExist->setText(text); }

private:
    void Close(Answer chosen)
    {
        answer = chosen;
        done(mrOk);
    }
    QLabel *LabelFileExist;
};
}

void SaveRegisterDocument(const ZRKData::TXMLZRKData &root, const QString &fileName)
{
    QWidget *owner = QApplication::activeWindow();
    QFileDialog dialog(owner);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);        // the question here has a third answer
    dialog.setNameFilter(TFormRegSave::tr("Xml files (*.xml)"));
    dialog.setDefaultSuffix("xml");
    dialog.selectFile(fileName + ".xml");
    if (!dialog.exec())
        return;
    const QString file = dialog.selectedFiles().constFirst();
    root.OwnerDocument().SetEncoding("UTF-8");
    if (QFile::exists(file)) {
        TFormRegSave question(owner);
        question.SetMessage(TFormRegSave::tr("File %s already exist.").replace("%s", file));
        question.ShowModal();
        if (question.answer == TFormRegSave::Append)
            AppendRegisterDocument(file, root);
        if (question.answer != TFormRegSave::Overwrite)
            return;
    }
    root.OwnerDocument().SaveToFile(file);
}

void AppendRegisterDocument(const QString &fileName, const ZRKData::TXMLZRKData &root)
{
    const auto existing = LoadZRKData(fileName);
    for (const TXMLNode &node : root.Data().ChildNodes())
        existing.Data().ChildNodes().Append(node.CloneNode(true));
    existing.OwnerDocument().SaveToFile(fileName);
}
