#pragma once
#include "core/base/files.h"
#include "frames/docframe.h"
#include "frames/imageframe.h"
#include "reports/archivereader.h"
#include "shell/printing/reportmanager.h"

class QPdfDocument;
class WebView;
class TfrmDataRowPreViewRich;
class TfrZVDocForm;
class TppViewer;

// Prints what the frame shows: by itself, or as its printout with the frame's DocumentInfo.
void PrintDocFrame(TDocFrame &frame, TZVParty *party);

// A text ("T").
class TZVDocText : public TDocFrame {
    Q_OBJECT

public:
    explicit TZVDocText(QWidget *owner);

    QPlainTextEdit *const memText;      // read-only outside an editor
    void SetTextName(const QString &name) { name_ = name; }     // for the printout

    bool FillsWorkspace() const override { return cbxMono->isChecked(); }
    QString GetExtension() const override { return cbxMono->isChecked() ? "mon" : "txt"; }
    QByteArray SaveToStream() override;
    void LoadFromStream(const QByteArray &content) override { LoadFromStreamWithData(content, {}); }
    void LoadFromStreamWithData(const QByteArray &content, const QString &extension) override;
    const Recordset *GetPrintDataSet() override;

private:
    QString Text() const;
    void ApplyMode();

    QCheckBox *const cbxMono;
    QString name_;
    Recordset printed_;
};

// An image ("I"), with its ink as the text beside it.
class TZVDocImage : public TDocFrame {
    Q_OBJECT

public:
    TZVDocImage(QWidget *owner, TZVImageMode mode, const TZVInkSettings &ink);

    TZVImgFrame *const Image;

    bool FillsWorkspace() const override { return true; }
    QString GetExtension() const override { return Image->GetFileExtension(); }
    bool IsModified() override { return TDocFrame::IsModified() || Image->IsModified(); }
    QByteArray SaveToStream() override { return Image->SaveImageToStream(); }
    QByteArray SaveToStreamWithData(QString &ink) override;
    void LoadFromStream(const QByteArray &content) override { Image->LoadImage(content); }
    void LoadFromStreamWithData(const QByteArray &content, const QString &ink) override;
    bool CanSave(QString &message, bool &show) override;
    const Recordset *GetPrintDataSet() override { return &Image->GetPrintDataSet(); }
};

// A PDF file ("O"), shown from memory.
class TZVDocFile : public TDocFrame {
    Q_OBJECT

public:
    TZVDocFile(QWidget *owner, const TZVParty *party);
    ~TZVDocFile() override;

    void OpenFile(const QString &fileName);             // as if it had been chosen with "File..."

    bool FillsWorkspace() const override { return true; }
    QString GetExtension() const override { return "pdf"; }
    QByteArray SaveToStream() override { return content_.data(); }
    void LoadFromStream(const QByteArray &content) override;
    bool HasOwnPrint() const override { return true; }
    void Print() override;

private:
    const TZVParty *const party_;
    QBuffer content_;
    QPdfDocument *const document_;
    WebView *const view_;
    QLabel *const lblUnreadable;
};

// A stored form ("F"): the pages as they were when it was saved.
class TDocViewFrm : public TDocFrame {
    Q_OBJECT

public:
    TDocViewFrm(QWidget *owner, const TZVParty *party, const QString &name);
    ~TDocViewFrm() override;

    bool FillsWorkspace() const override { return true; }
    void LoadFromStream(const QByteArray &content) override;
    bool HasOwnPrint() const override { return true; }
    void Print() override;

private:
    const TZVParty *const party_;
    TZVTempFile screenFile_{"raf"}, printFile_{"raf"};
    TppArchiveReader screenPages_, printPages_;
    TppViewer *const viewer_;
    QLabel *const lblUnreadable;
};

// A form ("F") that is being filled in. The pages that were stored stay until the user changes something that they show: made anew they would name
// patient, unit and receiver as they are today.
class TFormInput : public TDocFrame {
    Q_OBJECT

public:
    TFormInput(QWidget *owner, TZVParty *party);
    ~TFormInput() override;

    // After DocumentInfo is set. "values": what a stored one has beside its content. False: there is no such form.
    bool LoadForm(int form, const QString &values = {});
    int FormID = 0;
    QString FormName;
    bool IsOutdated();                  // a stored one would have other pages today
    bool NamesSigner() const { return template_.contains("Signed") || template_.contains("SignText"); }

    bool FillsWorkspace() const override { return true; }
    QString GetExtension() const override { return "raf"; }
    bool IsModified() override;
    void LoadFromStreamWithData(const QByteArray &content, const QString &values) override;
    void UpdateContent() override;
    void BeginAnew() override;
    QByteArray SaveToStreamWithData(QString &values) override;      // the pages for the screen and those for paper
    bool HasOwnPrint() const override { return true; }
    void Print() override;

private:
    void FollowOwner();
    void SetPrinting(bool on);

    TZVReportManager manager_;
    UserDataID owner_;                  // whom the form names as the doctor
    std::optional<QString> opened_;     // the data fields of a stored one as it was opened
    QByteArray stored_;                 // its pages
    QByteArray template_;
    std::unique_ptr<TZVReport> report_;
    std::unique_ptr<TfrZVDocForm> form_;
};

// The header of a document in the view.
class TfrViewheader : public TDocFrame {
    Q_OBJECT

public:
    explicit TfrViewheader(QWidget *owner);
    TfrmDataRowPreViewRich *const PreView;
};
