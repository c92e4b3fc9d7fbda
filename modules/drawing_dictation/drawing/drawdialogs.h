#pragma once
#include "core/base/recordset.h"
#include "framework/storedposform.h"

class DrawImagePreview;
class TZVTreeList;

// Background images for a drawing: some of those that the casebook offers, or those of a template.
class TFrameDrawSelectImage : public QTabWidget {
    Q_OBJECT

public:
    struct Choice {
        QList<int> imageIDs;
        int templateID = 0;
        QString templateName, templateComment;
    };
    explicit TFrameDrawSelectImage(QPushButton *okButton);      // it is enabled while there is a choice, and a double click presses it

    void Load(CaseBookID caseBook);
    void LoadTemplates();
    void RefreshImages(const QList<int> &usedImageIDs);         // these are not offered
    Choice GetChoice() const;

private:
    void ShowImage();
    void ShowTemplate();
    void EnableButton() const;
    void PressButton() const;

    const QPointer<QPushButton> okButton_;
    QListWidget *const lstImages = new QListWidget, *const lstTemplates = new QListWidget, *const ScrollTemplates = new QListWidget;
    DrawImagePreview *const imgThumb;
    CaseBookID caseBook_;
    Recordset allImages_;
};

class TfGetImageDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfGetImageDialog(QWidget *owner, CaseBookID caseBook, const QList<int> &usedImageIDs);
    TFrameDrawSelectImage *FrameSelectImageForm;
};

// The templates of a casebook type, for administrators. A new one is made of what the editor shows.
class TDrawTemplateEdit : public TZVStoredPosForm {
    Q_OBJECT

public:
    using AddTemplate = std::function<void(const QString &name, const QString &comment)>;
    TDrawTemplateEdit(QWidget *owner, CaseBookID caseBook, AddTemplate add);

private:
    enum Mode { None, Rename, Add };
    void LoadTemplates();
    void SetMode(Mode mode);
    void UpdateButtons();
    void Store();
    void Delete();

    const CaseBookID caseBook_;
    const AddTemplate add_;
    Mode mode_ = None;
    Recordset templates_;               // its current row is the selected one
    TZVTreeList *const lvTemplates;
    QLineEdit *const cxTextName;
    QPlainTextEdit *const cxMemoComment;
    QWidget *const pnlNameComment = new QWidget, *const pnlList = new QWidget;
    QPushButton *btnSave, *btnDelete, *btnRename, *btnClose;
};
