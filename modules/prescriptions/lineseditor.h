#pragma once
#include "frames/editframebase.h"
#include "frames/outputs.h"
#include "framework/ofmodule.h"
#include "modules/prescriptions/medication.h"
#include "modules/record/datarow.h"

class PaperFormsDialog;
class TZVTreeList;
class TfrmNotatInfo;
struct TZVPerson;

// Where several drugs are prescribed at once. At the left stands one page at a time: a line, the search, or what one reads about a drug;
// at the right the list of the lines, and below it what is true of them all.
class LinesEditor : public EditFrameBase {
    Q_OBJECT

protected:
    LinesEditor(QWidget *parent, const QString &caption, const QString &send = {}, const QString &print = {});     // the ticks that it shows
    void SetPanel(QLayout *panel);                      // in the constructor: what stands at the right
    void DeletePages();                                 // first in the destructor of the frame that its pages know

    virtual QWidget *FocusedLine() const = 0;           // that of the list's row; none without lines
    virtual void DeleteLine() = 0;
    virtual bool CanPrescribe() const = 0;              // what the search has found
    virtual void FocusPage(QWidget *page) = 0;          // that is no line
    void ShowPage(QWidget *page);
    bool Searches() const { return searchPage && pnlContainer->currentWidget() == searchPage; }
    void FocusLine(int index);
    virtual void BeginLine(int index) { FocusLine(index); }             // to type there
    void BeginStored(int sortOrder);                    // the line that was chosen in a list; none: 0
    virtual Recordset PrintRows() const = 0;            // what the paper says of the lines
    virtual QVariantList Paper() const;                 // all that it says
    void TakePrinted() { onPaper_ = Paper(); }
    bool HasPaper() const { return !onPaper_.isEmpty(); }               // maybe of what stood here before
    bool IsPrinted() const { return onPaper_ == Paper(); }              // as it stands
    const TZVPerson &Prescriber() const;                // of a stored record whoever answers for it, not who corrects it
    void ShowStored(const RecordRows &stored, const QString &caption);  // what the editor changes from now on
    void UpdateButtons() override;

    QStackedWidget *const pnlContainer;
    TZVTreeList *const TreeListDrugArt;
    QLineEdit *const cxCurrencyAmount;
    TfrmNotatInfo *const frmNotatInfo1;
    Outputs *const outputs_;
    RecordRows stored_;                                 // what is edited; of a new form without rows
    QWidget *searchPage = nullptr;
    QStringList newTools;                               // that a stored record does not need
    QString unprinted;                                  // field of PrintRows that no form shows: only colleagues read it

private:
    QVariantList onPaper_;
};

// Its lines, a DrugLine or an article each: a row in the list, and a page of its own.
template<class DataClass, class Line> class LinesEditorOf : public OfModule<DataClass, LinesEditor> {
public:
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

protected:
    using OfModule<DataClass, LinesEditor>::OfModule;
    void SetPanel(QLayout *panel);                      // further buttons come after it
    void AddLine(Line *line);
    Line *FocusedLine() const override;
    void DeleteLine() override;
    virtual void RemoveLine(int index);                 // nothing is asked
    virtual void LinesChanged() { ShowSummary(); }      // one was added or deleted
    virtual void ShowSummary();                         // names, marks and cost
    virtual bool ValidateLines();                       // each is in front while its faults are told
    virtual bool MayBeSaved(Line &line) = 0;            // false: the user was told why

    QList<Line *> lines_;
};

// The lines leave together: on paper, by a message or by telephone.
template<class Editor> class WithForm : public Editor {
protected:
    WithForm(QWidget *parent, const QString &caption);
    OutputType Output() const { return OutputType(cmbOutput->currentData().toInt()); }
    void ShowPharmacy(AddressID pharmacy);
    void ProposeInfo(const QString &information);       // what the prescriber has typed himself stays
    Sent ShowSent(TMsgDlgType kind);                    // of a stored form
    // Before anything is stored: "Send" follows the way that the form takes. What does not stand on "To send", or has left, does not leave unasked.
    void AskToSend(bool isElectronic);
    bool WantsPaper() const;                            // of a form for the printer
    virtual bool PrintForm() = 0;                       // the next save gives no second paper, unless that would say something else
    bool PrintBy(PaperFormsDialog &dialog);             // for PrintForm
    virtual bool ChooseReceiver() = 0;                  // says DataChanged when the record has to learn of it
    virtual void WriteFormHead(Recordset &head) const = 0;
    virtual QString Refusal(const Sent &sent) const { return {}; }      // as its lines stand here; empty: it can leave
    virtual bool MayGiveOut() { return true; }          // asked last, with paper or message ready to go
    QVariantList Paper() const override { return Editor::Paper() << EditInfo->text(); }

    QLineEdit *const EditInfo;
    QLabel *const lblPharmacy;
    QComboBox *const cmbOutput;
    QCheckBox *const cbShowPSettings;

private:
    QString proposedInfo_;
};
