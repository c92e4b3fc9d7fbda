#include "modules/record/discontinue.h"
#include "controls/layout.h"

DiscontinueDialog::DiscontinueDialog(QWidget *owner, const DiscontinueForm &form, const Recordset &record)
    : TZVStoredPosForm(owner, form.name), comment_(record.HasField(u"Comment") ? record.Text("Comment") : QString())
{
    using namespace ui;
    setWindowTitle(form.caption);
    helpContext = HelpContext(form.helpContext);
    auto *about = MakeForm({});
    for (const auto &[label, text] : form.rows)
        AddValue(about, "lblValue", label, text);
    memComment_ = MakeField<QPlainTextEdit>("memComment");
    if (form.endDate) {
        edtTo_ = MakeField<QLineEdit>("edtTo", {}, Wide::Date);
        edtTo_->setText(*form.endDate);
        SetFieldSize(edtTo_, record, "EndDate");
        AddRow(about, line(tr("Ended:"), edtTo_));
    }
    setLayout(column(about, line(tr("C&omment:"), memComment_), ButtonRow()));

    memComment_->setPlainText(!form.promptsForReason ? comment_ : (comment_.isEmpty() ? QString() : comment_ + "\n\n") + tr("Comment to discontinue:"));
    memComment_->document()->setModified(false);
    memComment_->moveCursor(QTextCursor::End);
    memComment_->setFocus();
}

QString DiscontinueDialog::GetComment() const
{
    return memComment_->document()->isModified() ? ui::FieldText(memComment_) : comment_;
}

QString DiscontinueDialog::GetEndDate() const
{
    return edtTo_ ? edtTo_->text() : QString();
}

#include "moc_discontinue.cpp"
