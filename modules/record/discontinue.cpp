#include "modules/record/discontinue.h"
#include "controls/layout.h"

DiscontinueDialog::DiscontinueDialog(QWidget *owner, const DiscontinueForm &form, const QString &comment)
    : TZVStoredPosForm(owner, form.name), comment_(comment)
{
    using namespace ui;
    setWindowTitle(form.caption);
    helpContext = HelpContext(form.helpContext);
    auto *about = MakeForm({});
    for (const auto &[label, text] : form.rows)
        if (!text.isEmpty()) {
            QWidget *value = MakeField("lblValue", {}, QMetaType::fromType<QString>());
            SetFieldValue(value, text);
            AddRow(about, line(label, value));
        }
    memComment_ = static_cast<QPlainTextEdit *>(MakeField("memComment", {}, QMetaType::fromType<QString>()));
    auto *btnOK = button("btnOK", tr("OK")), *btnCancel = button("btnCancel", tr("Cancel")), *btnHelp = button("btnHelp", tr("Help"));
    btnOK->setDefault(true);
    if (form.endDate) {
        edtTo_ = static_cast<QLineEdit *>(MakeField("edtTo", {}, QMetaType::fromType<QString>(), Wide::Date));
        edtTo_->setText(*form.endDate);
        AddRow(about, line(tr("Ended:"), edtTo_));
    }
    setLayout(column(about, line(tr("C&omment:"), memComment_), buttons(btnOK, btnCancel, btnHelp)));
    on(btnOK, &QPushButton::clicked, this, [this] { done(mrOk); });
    on(btnCancel, &QPushButton::clicked, this, [this] { reject(); });
    on(btnHelp, &QPushButton::clicked, this, [this] { ShowHelp(); });

    memComment_->setPlainText((comment.isEmpty() ? QString() : comment + "\n\n") + tr("Comment to discontinue:"));
    memComment_->document()->setModified(false);
    memComment_->moveCursor(QTextCursor::End);
    memComment_->setFocus();
}

QString DiscontinueDialog::GetComment() const
{
    return memComment_->document()->isModified() ? ui::FieldValue(memComment_, QMetaType::fromType<QString>()).toString() : comment_;
}

QString DiscontinueDialog::GetEndDate() const
{
    return edtTo_ ? edtTo_->text() : QString();
}

#include "moc_discontinue.cpp"
