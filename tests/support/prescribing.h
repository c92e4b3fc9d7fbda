#pragma once
#include "controls/lists/treelist.h"
#include "core/facade/communication.h"
#include "modules/prescriptions/swedish/prescription_edit.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/window/window.h"
#ifndef Q_MOC_RUN
#include <QTest>
#endif

// What a prescriber does in the Swedish form. All of it answers false where he could not.

inline const char newPrescription[] = "miPrescription;mcNew;vsNew:-1:";

// All that was prescribed so far
inline void BecomeYesterdays(SampleClinic &clinic)
{
    CoCommunication::CreateRemote("localhost")->GetInbox(FrameData()->ticket, Now(), Now(), "UPR");            // which reads what has left
    for (const char *const when : {"DataRowVersion SET Created", "SentVersion SET MsgCreated", "Telephoned SET Created"})
        clinic.Run(QString("UPDATE %1 = ?").arg(when), {Today().AddDays(-1)});
    clinic.Run("UPDATE MessageOut SET AckRecv = ? WHERE AckRecv IS NOT NULL", {Today().AddDays(-1)});
}

inline QWidget &PageInFront(QWidget &form)
{
    return *form.findChild<QStackedWidget *>("pnlContainer")->currentWidget();
}

inline bool SearchDrug(QWidget &form, const QString &text)
{
    Trigger(form, "btnSearch");
    form.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(0);
    return Type(form, "SearchTextDrug", text) && Trigger(form, "btnSearchDrug");
}

// The first drug that is found, with one of its packages; -1: without.
inline bool Prescribe(QWidget &form, const QString &drug, int package = 0)
{
    if (!SearchDrug(form, drug))
        return false;
    auto *const found = form.findChild<TZVTreeList *>("cxTreeList");
    found->SelectFirstRow();
    QTest::keyClick(found->SubTreeList, Qt::Key_Right);
    found->SetSelectedRow(1 + package);
    return Trigger(form, "btnPrescribe");
}

// Of the line in front. The cell stays open.
inline bool TypeQuantity(QWidget &form, int package, const char *quantity)
{
    auto *const list = PageInFront(form).findChild<TZVTreeList *>("TreeListArticle");
    auto *const cell = list && list->EditCell(list->GetRow(package), 0) ? list->SubTreeList->viewport()->findChildren<QLineEdit *>().last() : nullptr;
    if (cell) {
        cell->selectAll();
        QTest::keyClicks(cell, quantity);
    }
    return cell;
}

inline void FocusLine(QWidget &form, int line)
{
    form.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(line);
}

// On a small screen with large letters 100 000 IE/ml stood there as "00 IE/ml".
inline bool HasRoomForItsStrength(QWidget &form)
{
    form.window()->setMinimumSize(1, 1);
    form.window()->resize(703, 343);
    QApplication::processEvents();
    const QWidget *const strength = PageInFront(form).findChild<QWidget *>("edtStrength");
    return PageInFront(form).findChild<QScrollArea *>()->horizontalScrollBar()->maximum() == 0
           && strength->width() > strength->fontMetrics().horizontalAdvance("100 000 IE/ml") + 12;
}

// At the usual size of letters the same screen has room for the whole form.
inline bool IsWhole(QWidget &form)
{
    form.window()->resize(1158, 599);
    QApplication::processEvents();
    return !PageInFront(form).findChild<QScrollArea *>()->verticalScrollBar()->maximum();
}
