#pragma once
#include "core/facade/prescriptions/prescsv.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribing.h"
#include "tests/support/run/answers.h"
#include "tests/support/samplesil.h"

// A casebook in which drugs are prescribed, with the service that knows them. Questions that a test does not expect fail it.
struct Prescriber : CaseBooks {
    SampleSil sil{clinic};
    Answers unexpected;
    ~Prescriber() { QCOMPARE(unexpected.texts, QStringList()); }

    TfrmPrescriptionEdit *New(const QString &output = "None")
    {
        Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        auto *const form = Open<TfrmPrescriptionEdit>(newPrescription);
        return form && Type(*form, "cmbOutput", output) ? form : nullptr;
    }
    TfrmPrescriptionEdit *Edit(int id) { return Open<TfrmPrescriptionEdit>(QString("miPrescription;mcEdit;vsEdit:%1:Edit").arg(id)); }
    TfrmPrescriptionEdit *Copy(const TCopyPrescList &copies, bool isNextDay = true)
    {
        if (isNextDay)
            BecomeYesterdays(clinic);
        static_cast<TZVPrescriptionData *>(active->GetParty()->FindModule(miPrescription))->CopyList = copies;
        return Open<TfrmPrescriptionEdit>("miPrescription;mcNew;vsNew:-1:NewFormCopy");
    }
    template<class T, class Settings> void Set(T Settings::*member, T value)
    {
        auto settings = TZVPrescriptionSettings::Load();
        settings.*member = value;
        settings.Save();
    }
    int Count(const QString &table) { return clinic.Value("SELECT COUNT(DISTINCT DataRowID) FROM " + table).toInt(); }
    int Newest(const QString &table) { return clinic.Value("SELECT MAX(DataRowID) FROM " + table).toInt(); }
    IPrescSV::Form Form(int id = 0) { return Ask(&IPrescSV::GetPrescriptionForm, DataRowID(id ? id : Newest("PrescSVForm"))); }
    Recordset Entry() { return Ask(&IPrescSV::GetPrescription, DataRowID(Newest("PrescSV"))); }
};

inline QStringList Texts(Recordset rows, const char *field)
{
    QStringList texts;
    for (rows.First(); !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts;
}

inline QStringList Texts(QWidget &form, const char *name, int column)
{
    QStringList texts;
    for (const TZVTreeListRow *row = form.findChild<TZVTreeList *>(name)->GetRow(0); row; row = row->GetNext())
        texts << row->GetText(column);
    return texts;
}

inline QString TextOf(QWidget &form, const char *name) { return ui::FieldText(PageInFront(form).findChild<QWidget *>(name)); }
inline bool TypeInLine(QWidget &form, const char *name, const QString &text) { return Type(PageInFront(form), name, text); }
