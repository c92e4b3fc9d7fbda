#include "reports/designdialogs.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "reports/report.h"

QList<TppComponent *> FillableComponents(const TppComponent &page)
{
    QList<TppComponent *> found;
    for (const TppBand *band : page.Parts<TppBand>()) {
        const QList<TppComponent *> parts = band->Parts<TppComponent>();
        for (int i = 0; i < parts.size(); ++i) {
            TppComponent *part = parts[i];
            if (!qobject_cast<TZVppEdit *>(part) && !qobject_cast<TppMemo *>(part) && !qobject_cast<TZVppDate *>(part) && !qobject_cast<TZVppDiagnose *>(part)
                && !qobject_cast<TmyCheckBox *>(part))
                continue;
            if (part->tag == 0)
                part->tag = i + int(parts.size());
            found << part;
        }
    }
    std::ranges::stable_sort(found, {}, &TppComponent::tag);
    return found;
}

TZVTabOrder::TZVTabOrder(QWidget *owner, const QList<TppComponent *> &components, const TppComponent *current)
    : TZVStoredPosForm(owner, "TabOrder"), ListBoxObjects_(new QListWidget)
{
    setWindowTitle(tr("Tab order"));
    helpContext = HelpContext(105);
    ListBoxObjects_->setObjectName("ListBoxObjects");
    ListBoxObjects_->setDragDropMode(QAbstractItemView::InternalMove);
    for (TppComponent *component : components)
        (new QListWidgetItem(component->GetUserName(), ListBoxObjects_))->setData(Qt::UserRole, QVariant::fromValue(component));
    ListBoxObjects_->setCurrentRow(int(components.indexOf(current)));       // else the list takes its first one, and selects that in the form
    auto *ButtonUp = ui::button("ButtonUp", tr("&Up")), *ButtonDown = ui::button("ButtonDown", tr("&Down"));
    setLayout(ui::column(ui::row(ListBoxObjects_, ui::column(ButtonUp, ButtonDown, ui::stretch())), ButtonRow()));
    on(ListBoxObjects_, &QListWidget::currentItemChanged, this, [this](QListWidgetItem *item) {
        if (item && onSelect)
            onSelect(item->data(Qt::UserRole).value<TppComponent *>());
    });
    on(ButtonUp, &QPushButton::clicked, this, [this] { Move(-1); });
    on(ButtonDown, &QPushButton::clicked, this, [this] { Move(1); });
}

void TZVTabOrder::Move(int by)
{
    const int row = ListBoxObjects_->currentRow(), to = row + by;
    if (row < 0 || to < 0 || to >= ListBoxObjects_->count())
        return;
    ListBoxObjects_->insertItem(to, ListBoxObjects_->takeItem(row));
    ListBoxObjects_->setCurrentRow(to);
}

QList<TppComponent *> TZVTabOrder::Order() const
{
    QList<TppComponent *> order;
    for (int i = 0; i < ListBoxObjects_->count(); ++i)
        order << ListBoxObjects_->item(i)->data(Qt::UserRole).value<TppComponent *>();
    return order;
}

TfrmChkDlg::TfrmChkDlg(QWidget *owner)
    : TZVStoredPosForm(owner, "frmChkDlg"), cbxCheckStyle(new ChoiceBox), edtBooleanTrue(new QLineEdit("True")),
      edtBooleanFalse(new QLineEdit("False"))
{
    setWindowTitle(tr("Checkbox Settings"));
    cbxCheckStyle->setObjectName("cbxCheckStyle");
    cbxCheckStyle->addItems({tr("Checkmark and Box"), tr("X and Box"), tr("Checkmark only"), tr("X only")});
    edtBooleanTrue->setObjectName("edtBooleanTrue");
    edtBooleanFalse->setObjectName("edtBooleanFalse");
    setLayout(ui::column(ui::line(tr("Style"), cbxCheckStyle), ui::line(tr("Boolean True"), edtBooleanTrue),
                         ui::line(tr("Boolean False"), edtBooleanFalse), ButtonRow({.helpName = nullptr})));
}

bool EditMask(QWidget *owner, QString &mask)
{
    TZVStoredPosForm dialog(owner, "InputMaskEditor");
    dialog.setWindowTitle(TZVTabOrder::tr("Input Mask Editor"));
    auto *edtMask = new QLineEdit(mask), *edtTest = new QLineEdit;
    edtMask->setObjectName("edtMask");
    edtTest->setObjectName("edtTest");
    auto *lblResult = new QLabel;
    dialog.setLayout(ui::column(ui::line(TZVTabOrder::tr("&Regular expression:"), edtMask),
                                ui::line(TZVTabOrder::tr("&Test input:"), edtTest), lblResult, dialog.ButtonRow({.helpName = nullptr})));
    const auto check = [=, &dialog] {
        const QRegularExpression pattern(QRegularExpression::anchoredPattern(edtMask->text()));
        lblResult->setText(!pattern.isValid() ? pattern.errorString()
                           : edtTest->text().isEmpty() ? QString() : pattern.match(edtTest->text()).hasMatch() ? TZVTabOrder::tr("Accepted") : TZVTabOrder::tr("Refused"));
        dialog.OKButton()->setEnabled(pattern.isValid());       // a faulty pattern would refuse every input
    };
    on(edtMask, &QLineEdit::textChanged, &dialog, check);
    on(edtTest, &QLineEdit::textChanged, &dialog, check);
    if (dialog.ShowModal() != mrOk)
        return false;
    mask = edtMask->text();
    return true;
}
