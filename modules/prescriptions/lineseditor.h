#pragma once
#include "frames/editframebase.h"

class PaperFormsDialog;
class TZVTreeList;
class TfrmNotatInfo;
struct TZVPerson;

// Where several drugs are prescribed at once. At the left stands one page at a time: a line, the search, or what one reads about a drug;
// at the right the list of the lines, and below it what is true of them all.
class LinesEditor : public EditFrameBase {
    Q_OBJECT

protected:
    LinesEditor(QWidget *parent, const QString &caption);
    void SetPanel(QLayout *panel);                      // in the constructor: what stands at the right
    void DeletePages();                                 // first in the destructor of the frame that its pages know

    virtual QWidget *FocusedLine() const = 0;           // that of the list's row; none without lines
    virtual void DeleteLine() = 0;
    virtual bool CanPrescribe() const = 0;              // what the search has found
    virtual void FocusPage(QWidget *page) = 0;          // that is no line
    void ShowPage(QWidget *page);
    void FocusLine(int index);
    void ShowInList(int index, const QString &name, bool hasWarning, bool hasInteraction = false);
    virtual bool IsPrinted() const { return false; }    // as it stands
    const TZVPerson &Prescriber() const;                // of a stored record whoever answers for it, not who corrects it
    void UpdateButtons() override;

    QStackedWidget *const pnlContainer;
    TZVTreeList *const TreeListDrugArt;
    QLineEdit *const cxCurrencyAmount;
    TfrmNotatInfo *const frmNotatInfo1;
    QWidget *searchPage = nullptr;
};

// The lines leave together: on paper, by a message or by telephone.
template<class Editor> class WithForm : public Editor {
public:
    void DataChanged() override;

protected:
    WithForm(QWidget *parent, const QString &caption);
    void ProposeInfo(const QString &information);       // what the prescriber has typed himself stays
    virtual bool PrintForm() = 0;
    bool PrintBy(PaperFormsDialog &dialog);             // for PrintForm
    virtual bool MayGiveOut() { return true; }          // asked last, with paper or message ready to go
    bool PrintNow();                                    // the next save gives no second paper, unless something is changed before
    bool IsPrinted() const override { return isPrinted_; }

    QLineEdit *const EditInfo;
    QLabel *const lblPharmacy;
    QComboBox *const cmbOutput;
    QCheckBox *const cbShowPSettings;

private:
    QString proposedInfo_;
    bool isPrinted_ = false;
};
using OneFormEditor = WithForm<LinesEditor>;
