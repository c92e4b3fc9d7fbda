#pragma once
#include "core/base/moduleid.h"
#include "core/base/msgdialogs.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

class TZVParty;
struct TZVPerson;

// "PrescriptionType" of a row to print: the paper form that it belongs on.
enum PaperFormType { pfDrug = 0, pfDrugX = 1, pfAid = 2, pfProvision = 3, pfAidAlc = 11, pfAidAlcX = 12 };

// The printers for the paper forms of a module, and which form goes where.
struct PaperPrinter {
    const char *name;                   // of its combo box
    const char *setting;
    QString caption;
    bool shown = true;
};
struct PaperForm {
    int type;
    const char *reportItem;
    int lines, printer;                 // how many go on one form; which of the printers
};

// Paper comes first, because breaking off the printing breaks off the prescribing. When nothing is stored afterwards, the forms can be
// dispensed all the same, and the record does not know of it.
void TellNotSaved();
template<class F> auto StoreAfterPrinting(bool isPrinted, F &&store)
{
    try {
        return store();
    } catch (...) {
        if (isPrinted)
            TellNotSaved();
        throw;
    }
}

// "Printer settings": asks for the printers where it has to, cuts the rows into forms and prints these one by one.
class PaperFormsDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVParty *party = nullptr;
    UserDataID prescriber;              // without one the person that the party works for
    Recordset lines;                    // with "PrescriptionType" and "PrintStatus"; what was printed leaves it
    Recordset header;                   // one row, with "PrescribersComment"
    bool alwaysShow = false;
    std::function<bool()> mayPrint;     // asked when the first form is about to come out; the others follow it

    bool Execute();                     // true when the last form was printed

protected:
    PaperFormsDialog(QWidget *owner, const char *name, int helpContext, TModuleID settings, const QList<PaperPrinter> &printers,
                     const QList<PaperForm> &forms, QWidget *option = nullptr);
    QString linesName = "Prescription", headerName = "PrescriptionSet";         // by which the printouts know them
    TMsgDlgType noPrinters = mtWarning;
    bool proposesSaving = true;         // of the printers, while one of them is not stored yet

private:
    bool PrintAll();

    const TModuleID settings_;
    const QList<PaperPrinter> printers_;
    const QList<PaperForm> forms_;
    QList<QComboBox *> boxes_;
    QLineEdit *EditInfo;
    QCheckBox *cbxSaveOpt;
};
