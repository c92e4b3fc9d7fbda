#include "frames/selectcasebook.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "core/facade/frameset.h"
#include "core/session/ask.h"

TfrmSelectCasebook::TfrmSelectCasebook(QWidget *owner) : TZVStoredPosForm(owner, "frmSelectCasebook"), lstCaseBook(new PickList)
{
    using namespace ui;
    setWindowTitle(tr("Select casebook"));
    helpContext = HelpContext(25);
    lstCaseBook->setObjectName("lstCaseBook");
    setLayout(column(lstCaseBook, ButtonRow({.onOK = [this] { return Accept(); }})));
    OKButton()->setEnabled(false);
    on(lstCaseBook, &QListWidget::itemSelectionChanged, this, [this] { OKButton()->setEnabled(!lstCaseBook->selectedItems().isEmpty()); });
    on(lstCaseBook, &QListWidget::itemDoubleClicked, this, [this] { OKButton()->click(); });
    lstCaseBook->setFocus();
}

void TfrmSelectCasebook::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        guarded(this, [this] { FillList(); });
    TZVStoredPosForm::showEvent(event);
}

void TfrmSelectCasebook::FillList()
{
    const WaitCursor wait;
    lstCaseBook->clear();
    Recordset types = Ask(&IFrameSet::GetJournalTypes, FrameData()->unitID);
    int preset = 0;
    for (types.First(); !types.Eof(); types.Next()) {
        if (types.Int("JournalTypeID") == CaseBookID.value)
            preset = lstCaseBook->count();
        (new QListWidgetItem(types.Text("Name"), lstCaseBook))->setData(Qt::UserRole, types.Int("JournalTypeID"));
    }
    lstCaseBook->setCurrentRow(preset);
}

bool TfrmSelectCasebook::Accept()
{
    const QListWidgetItem *const chosen = lstCaseBook->selectedItems().value(0);
    CaseBookID = ::CaseBookID(chosen ? chosen->data(Qt::UserRole).toInt() : -1);
    CaseBookName = chosen ? chosen->text() : QString();
    return chosen;
}

#include "moc_selectcasebook.cpp"
