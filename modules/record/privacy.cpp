#include "modules/record/privacy.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "core/base/recordset.h"
#include "core/session/party.h"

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

void WritePrivate(const TZVToolFrame &editor, Recordset &row)
{
    if (Mark(editor))
        row.Set("Private", true);
}

void EndPrivate(const TZVToolFrame &editor)
{
    delete Mark(editor);
}
