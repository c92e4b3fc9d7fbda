#pragma once
#include "core/base/moduleid.h"
#include "core/base/recordset.h"

enum TAttachmentKind {
    akForm = 0x1, akImageFile = 0x2, akScanDocument = 0x4, akScanUserInterface = 0x8, akText = 0x10, akPdfFile = 0x20, akRadiologyOrder = 0x40,
    akRadiologyResult = 0x80, akMultipleFiles = 0x100, akGeneralReferral = 0x200, akGeneralReferralAnswer = 0x400,
    akAll = 0x7FF,
};
Q_DECLARE_FLAGS(TAttachmentKinds, TAttachmentKind)
Q_DECLARE_OPERATORS_FOR_FLAGS(TAttachmentKinds)

// What the frames of a document know of its editor. The answers here are those of a document that is only read.
class IDocumentEditor {
public:
    virtual ~IDocumentEditor() = default;
    virtual AddressID GetAddressID() const { return AddressID(-1); }
    virtual void SetAddressID(AddressID address) {}     // when every active frame agrees
    virtual int GetPersonID() const { return -1; }
    virtual void SetPersonID(int person) {}
    virtual TViewState GetDocumentState() const { return vsView; }
    virtual double GetResolution() const { return 150; }
    virtual void SetResolution(double dotsPerInch) {}
    virtual QString GetImageDir() const { return {}; }
    virtual void SetImageDir(const QString &folder) {}
    virtual bool IsSendChecked() const { return false; }
};

// The header of a document or one of its attachments, in the editor or in the view.
class TDocFrame : public QWidget {
    Q_OBJECT

public:
    explicit TDocFrame(QWidget *owner);

    // The host's handlers
    std::function<void(const QString &name)> OnTitleChange;
    std::function<void()> OnModifiedChange, OnCanSendChanged, OnAddressEdited, OnLayoutChanged;

    const bool InEditor;
    bool Active = false;                // takes part in the rules for further attachments, the address and sending
    bool FirstShowDone = false;         // else it takes the focus when it shows
    QString ReportName;                 // its printout, unless it prints itself
    Recordset DocumentInfo;             // the host's row about the document, for printouts; it shares the host's rows

    virtual bool FillsWorkspace() const { return false; }       // else it is as wide as a page
    virtual void UpdateContent() {}     // each time it is shown, and before a form is saved

    // The content, and the text beside it: an image's ink, the values of a form. A text is loaded with its extension there.
    virtual bool IsModified() { return modified_; }
    void SetModified();                 // nothing while it is filled
    virtual QString GetExtension() const { return {}; }
    virtual QByteArray SaveToStream() { return {}; }
    virtual QByteArray SaveToStreamWithData(QString &data) { return SaveToStream(); }
    virtual void LoadFromStream(const QByteArray &content) {}
    virtual void LoadFromStreamWithData(const QByteArray &content, const QString &data) { LoadFromStream(content); }
    virtual void BeginAnew() {}         // it becomes a copy: what was measured or dated on the former day does not come along
    // An override that refuses gives a message, or shows one itself and clears "show".
    virtual bool CanSave(QString &message, bool &show) { return message.clear(), show = true; }

    virtual bool HasOwnPrint() const { return false; }
    virtual void Print() {}
    virtual const Recordset *GetPrintDataSet() { return nullptr; }      // "Attachment" of its printout

    virtual TAttachmentKinds GetAllowedAttachmentKinds() const { return akAll; }
    virtual bool CanSend() const { return true; }
    virtual void SendCheckChanged(bool notSending) {}
    virtual bool CanChangeAddress(AddressID address) { return true; }   // an override that refuses tells the user why
    virtual void AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow) {}
    virtual void SetAddressText(const QString &text) {}                 // "to City Clinic"
    virtual QList<AddressID> GetAllowedAddressIDs() const { return {}; }        // none: any

protected:
    IDocumentEditor &Editor() const { return editor_; }
    bool IsFilling() const { return filling_; }
    [[nodiscard]] auto Filling() { return QScopedValueRollback(filling_, true); }       // what changes meanwhile is not the user's
    void DoTitleChange(const QString &name) const { if (OnTitleChange) OnTitleChange(name); }
    void DoModifiedChange() const { if (OnModifiedChange) OnModifiedChange(); }
    void DoCanSendChanged() const { if (OnCanSendChanged) OnCanSendChanged(); }
    void DoAddressEdited() const { if (OnAddressEdited) OnAddressEdited(); }
    void DoLayoutChanged() const { if (OnLayoutChanged) OnLayoutChanged(); }
    void showEvent(QShowEvent *event) override;         // the focus goes to the focus proxy

private:
    IDocumentEditor &editor_;
    bool modified_ = false, filling_ = false;
};

// Where editor and view show one of their frames at a time.
class DocWorkSpace : public QScrollArea {
    Q_OBJECT

public:
    explicit DocWorkSpace(QWidget *parent = nullptr);
    void Add(TDocFrame *frame);         // hidden; it goes with the work space
    void Show(TDocFrame *frame);

private:
    QPointer<TDocFrame> shown_;
};
