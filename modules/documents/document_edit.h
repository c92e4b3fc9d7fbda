#pragma once
#include "frames/editframebase.h"
#include "frames/outputs.h"
#include "modules/documents/docframes.h"
#include "modules/documents/document_data.h"
#include "modules/documents/document_header.h"
#include "modules/documents/document_settings.h"

class TfrmNotatInfo;

// Writes a document: its header and its attachments, one of them shown at a time.
// Opening stands in document_edit.cpp, the attachments and the recipient in document_attachments.cpp, saving in document_save.cpp.
class TfrmDocumentEdit : public OfModule<TZVDocumentData, EditFrameBase>, public IDocumentEditor {
    Q_OBJECT

public:
    explicit TfrmDocumentEdit(QWidget *parent);
    ~TfrmDocumentEdit() override;

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void LoadUserSettings(TRegItem *node) override;
    void SaveUserSettings(TRegItem *node) override;
    void EscapePressed(bool &handled) override;
    bool Save() override;
    void Print() override;

    void AddFiles(const QStringList &fileNames);        // as "Multiple, from files" does with what was chosen

    AddressID GetAddressID() const override { return address_; }
    void SetAddressID(AddressID address) override { ChangeAddress(address, person_); }
    int GetPersonID() const override { return person_; }
    void SetPersonID(int person) override { person_ = person; }
    TViewState GetDocumentState() const override { return viewState; }
    double GetResolution() const override { return settings_.Resolution(); }
    void SetResolution(double dotsPerInch) override { settings_.SetResolution(dotsPerInch); }
    QString GetImageDir() const override { return settings_.imageDir; }
    void SetImageDir(const QString &folder) override { settings_.imageDir = folder; }
    bool IsSendChecked() const override { return outputs_->cbSend->isEnabled() && outputs_->cbSend->isChecked(); }

protected:
    void UpdateButtons() override;

private:
    // A node of the tree; the first is the header.
    struct Node {
        std::unique_ptr<TDocFrame> frame;
        QString name;
        QString type = {};                              // as its row has it; empty for what is never written
        int id = 0;                                     // of the stored attachment
        bool isRenamed = false;
    };

    bool IsCopy() const { return IsNew() && dataRowID.value >= 0; }         // of a stored document
    void LoadDocument();
    void LoadAttachments(bool isCopy);
    void ChooseTemplate();
    void BuildFromTemplate(int docType);
    void ApplyTemplateValues(const QMap<QString, QString> &values);
    void NewTemplate();
    void StartHeader();                                 // in place of all that was there
    bool IsFormActive(int form);

    void NewAttachment();
    void AddAttachment(TAttachmentKind kind, int form = 0);
    TDocFrame *AddNode(TDocFrame *frame, const QString &name, const QString &type, int id = 0);
    TZVDocImage *AddImage(TZVImageMode mode, const QString &name, int id = 0);
    TDocFrame *AddForm(int form, const QString &name = {}, const QString &values = {}, int id = 0);
    TDocFrame *AddStructured(const QString &extension, const QString &name = {}, int id = 0);
    QString NextName();
    TAttachmentKinds AllowedKinds() const;
    void FocusNode(int place);
    void ShowNode();
    void Rename(int place, const QString &name);
    int Focused() const;
    TDocHeader *Header() const { return nodes_.empty() ? nullptr : static_cast<TDocHeader *>(nodes_.front().frame.get()); }

    void ChooseAddress();
    void ChangeAddress(AddressID address, int person);
    void LoadRecipient(const Recordset &typedPerson);
    void ShowRecipient();
    QStringList Recipient() const;
    void ProposeTracking(const Recordset &docType);
    void FillDocumentInfo();
    void RenewForms(bool isToBeSigned);
    void EditFormsDesign();

    void ContentChanged();
    void ApplySendRule();
    bool CheckFrames();
    Recordset DocumentRow() const;                      // a copy, as it would be stored now
    void WriteAttachments(Recordset &attachments);
    void GoOnWithStored(DataRowID id);
    void Sign();
    void Delete();

    TZVTreeList *const cxTLDoc;
    DocWorkSpace *const scrWorkSpace;
    TfrmNotatInfo *const frmNotatInfo1;
    QCheckBox *const cbDraft;
    Outputs *const outputs_;
    QLineEdit *const edtAttaName;
    QLabel *memImageProps, *lblRecipient;
    QPushButton *btnFormDesign;

    TZVDocumentSettings settings_;
    TZVParamList parameters_;
    DocumentRows rows_;                                 // as they were read: every save works on copies
    Recordset info_ = PrepareDocumentPrintDataSet();
    std::deque<Node> nodes_;
    QList<int> deleted_;                                // stored attachments
    QMap<int, QString> allHeadings_;
    DataRowID parent_;
    QString reference_;                                 // "YourRef" of its message
    QStringList recipient_;                             // as it was opened
    AddressID address_{-1};
    int person_ = -1, docType_ = 0, attachmentCount_ = 0;
};

// "Select type of attachment"
class TAttaCh : public TZVStoredPosForm {
    Q_OBJECT

public:
    TAttaCh(QWidget *owner, TAttachmentKinds allowed, bool hasAttachments);

    TAttachmentKind GetKind() const;                    // after OK
    int GetFormID() const;

private:
    TZVTreeList *const cxTLAtt;
};

// The extensions of the structured kinds.
constexpr std::pair<TAttachmentKind, const char *> structuredExtensions[] = {
    {akRadiologyResult, "~R2"}, {akRadiologyOrder, "~R1"}, {akGeneralReferral, "~G1"}, {akGeneralReferralAnswer, "~G2"}};
