#pragma once
#include "core/base/resources.h"
#include "modules/prescriptions/danish/prescdk_edit.h"
#include "tests/support/prescribing.h"

// What a prescriber does in the Danish form. All of it answers false where he could not.

inline const char newPrescriptionDk[] = "miPrescriptionDk;mcNew;vsNew:-1:";

inline bool SearchDrugDk(QWidget &form, const QString &text)
{
    Trigger(form, "btnSearch");
    return Type(form, "SearchTextDrug", text) && Trigger(form, "btnSearchDrug");
}

// The first drug that is found, with one of its packages; -1: without.
inline bool PrescribeDk(QWidget &form, const QString &drug, int package = 0)
{
    if (!SearchDrugDk(form, drug))
        return false;
    auto *const found = form.findChild<TZVTreeList *>("cxTreeList");
    found->SelectFirstRow();
    QTest::keyClick(found->SubTreeList, Qt::Key_Right);
    found->SetSelectedRow(1 + package);
    return Trigger(form, "btnPrescribe");
}

// A workbook of these sheets, made as the build makes the sample's. Answers its name, or nothing.
inline QString MakeWorkbook(const QTemporaryDir &folder, const QMap<QString, QStringList> &sheets)
{
    for (auto sheet = sheets.begin(); sheet != sheets.end(); ++sheet)
        if (QFile file(folder.filePath(sheet.key() + ".txt")); file.open(QFile::WriteOnly))
            file.write(sheet->join('\n').toUtf8());
    const QString name = folder.filePath("my drugs.xls");
    return QProcess::execute("/usr/bin/python3", {ResourceFile("sample/qvr/workbook.py"), folder.path(), name}) ? QString() : name;
}
