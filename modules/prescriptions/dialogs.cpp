#include "modules/prescriptions/dialogs.h"
#include "controls/layout.h"

TZVFormCancelDrug::TZVFormCancelDrug(QWidget *owner, const Recordset &record, const QString &drug, const QString &dosage, const QString &from,
                                     int help, const QString &promptEnd)
    : DiscontinueDialog(owner, {.name = "ZVFormCancelDrug", .caption = tr("Discontinue"),
                                .rows = {{tr("Prescription:"), drug}, {tr("Dosage:"), dosage}, {tr("From:"), from}}, .helpContext = help}, record)
{
    auto *const memo = findChild<QPlainTextEdit *>();
    memo->setObjectName("memCancelComm");
    memo->insertPlainText((memo->document()->isEmpty() ? "" : "\n\n") + tr("Discontinue comment:") + promptEnd);
    memo->document()->clearUndoRedoStacks();
    memo->document()->setModified(false);
}

QString TZVFormCancelDrug::CommentBefore(const QString &comment)
{
    const qsizetype added = comment.lastIndexOf(tr("Discontinue comment:"));
    return added < 0 ? comment : comment.first(added).trimmed();
}

TZVFormPrComm::TZVFormPrComm(QWidget *owner, int help) : TZVStoredPosForm(owner, "ZVFormPrComm"), memComment(ui::MakeField<QPlainTextEdit>("memComment"))
{
    setWindowTitle(tr("Printout comment"));
    helpContext = HelpContext(help);
    setLayout(ui::column(memComment, ButtonRow({.okName = "btnOk"})));
    memComment->setFocus();
}

QString TZVFormPrComm::GetComment() const
{
    return ui::FieldText(memComment);
}

#include "moc_dialogs.cpp"
