#pragma once
#include "frames/docframe.h"
#include "framework/toolframe.h"
#include "modules/documents/document_data.h"

class TfrmNotatInfo;
class TZVSlidePanel;
class TZVTreeList;
class TZVTreeListRow;

// A document with all that is linked to it: a tree of documents and attachments, and the chosen one beside it.
class TfrmDocumentView : public OfModule<TZVDocumentData, TZVToolFrame> {
    Q_OBJECT

public:
    explicit TfrmDocumentView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;            // shows what its command names
    void Print() override;
    void PrivateUpdate(int saved) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowSigned(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void DataRowDeleted(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void DataRowNew(TModuleID sender) override { DataRowUpdated(sender, {}); }
    void WorkForChanged() override { UpdateToolBar(); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void ToggleSlidePanel() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

private:
    // A document of the tree, in the version that is shown.
    struct Shown {
        DocumentRows rows;
        std::vector<std::unique_ptr<TDocFrame>> frames;         // the header, then those of the attachments; none for an unknown kind
    };
    void LoadDocumentTree(DataRowID opened, bool again = false);
    void ShowDocuments(const QList<DocumentRows> &all);
    void MakeFrames(Shown &shown);
    static void ShowHeader(const Shown &shown);
    TDocFrame *MakeAttachmentFrame(const Recordset &attachment);
    void SelectNode(DataRowID document, int attachment = 0);
    void ShowSelectedFrame();
    void VersionChanged();
    void ReadOn(int attachment, const std::function<void(DataRowID chosen)> &load);     // keeps the document and the focus
    void UpdateToolBar();
    TZVTreeListRow *DocumentNode() const;
    Document Selected() const;
    TDocFrame *SelectedFrame() const;
    Document Root() const { return documents_.front().rows.Head(); }
    const DocumentRows &Question() const;

    TZVTreeList *const cxTLDoc;
    DocWorkSpace *const scrWorkSpace;
    TfrmNotatInfo *const frmNotatInfo1;
    TZVSlidePanel *const ZVSlidePanel1;
    QMenu *const PopupNew;
    QAction *btnWatch = nullptr;

    std::deque<Shown> documents_;
    bool expectsNew_ = false;
    bool isPrinting_ = false;           // nothing is loaded again behind the print dialog
};
