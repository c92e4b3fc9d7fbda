#include "modules/record/privacy.h"
#include "controls/recordheader.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "modules/record/recordmodule.h"

namespace {
QAction *Mark(const TZVToolFrame &editor)
{
    return editor.findChild<QAction *>("actPrivate");
}
}

bool IsToBePrivate(const QString &question)
{
    const QString why = QCoreApplication::translate("OfferPrivate", "What you go on from is private to the patient.");
    return MessageDlgDefault(why + "\r\n" + question, mtConfirmation, mbYes | mbNo) == mrYes;
}

void OfferPrivate(TZVToolFrame &editor, bool isSourcePrivate)
{
    if (!isSourcePrivate || editor.GetParty()->isPrivate || Mark(editor)
        || !IsToBePrivate(QCoreApplication::translate("OfferPrivate", "Do you want what you write in the new form to be private, too?")))
        return;
    auto *const mark = new QToolButton;                 // tells, and does nothing
    mark->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    mark->setIcon(Icon("lock"));
    mark->setText(QCoreApplication::translate("OfferPrivate", "Private to the patient"));
    mark->setFocusPolicy(Qt::NoFocus);
    mark->setAttribute(Qt::WA_TransparentForMouseEvents);
    editor.ToolBar()->addWidget(mark)->setObjectName("actPrivate");
}

void EndPrivate(const TZVToolFrame &editor)
{
    delete Mark(editor);
}

void WriteHead(const TZVToolFrame &editor, const TfrmNotatInfo &header, bool isSigning, Recordset &row)
{
    row.Edit();
    if (row.Int("DataRowID") > 0) {
        header.WriteChanges(row);
    } else {
        static_cast<RecordModuleBase *>(editor.GetDataModule())->WriteHead(row);
        if (Mark(editor))
            row.Set("Private", true);
    }
    if (isSigning)
        row.Set("SignedBy", editor.GetParty()->workFor.userDataID);
}
