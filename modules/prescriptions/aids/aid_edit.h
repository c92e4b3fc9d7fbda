#pragma once
#include "modules/prescriptions/aids/aid_lines.h"
#include "modules/prescriptions/lineseditor.h"
#include "modules/prescriptions/swedish/pharmacyform.h"

class TZVAidSearch;

// Writes one prescription of aids or provisions. All its articles come from one register, or all are free.
class TfrmAidEdit : public PharmacyForm<WithForm<LinesEditorOf<TZVAidData, TZVAid>>> {
    Q_OBJECT

public:
    explicit TfrmAidEdit(QWidget *parent);
    ~TfrmAidEdit() override { DeletePages(); }

    void InitFrame() override;
    bool Save() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void PrivateUpdate(int value) override;
    void SaveUserSettings(TRegItem *settings) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

private:
    void UpdateButtons() override;
    QString RegType() const { return provisions_ ? "P" : "A"; }
    void TakePatientInfo();
    void EditStored(const RecordRows &stored);
    void LoadPrescription(int chosenLine);
    void LoadCopyList();
    bool CopyPrescription(const TPrescCopyRec &copy);

    void AddLine(TZVArticle article, bool isStored);    // of the form's register
    void AddNewLine(TZVArticle article);
    void LinesChanged() override;
    bool MayBeSaved(TZVAid &line) override;
    bool CanPrescribe() const override;
    void FocusPage(QWidget *search) override { search->setFocus(Qt::TabFocusReason); }
    void BeginLine(int index) override;

    bool AskForOutput();
    Recordset PrintRows() const override;
    SendRequest LinesToSend() const override;
    RecordRows Store();
    bool SendStored() override;

    bool provisions_ = false;
    SilClient sil_;
    bool remembersRegister_ = false;
    int registerID_ = 0;                // 0: free lines; below 0: SIL
    TZVAidSearch *search_;
};
