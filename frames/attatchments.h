#pragma once
#include "controls/attatchmenttree.h"

// The records that are linked to a message or an appointment. All of them are of one patient.
class TfrmAttatchments : public QWidget {
    Q_OBJECT

public:
    explicit TfrmAttatchments(QWidget *parent = nullptr);

    TZVAttatchmentTree *const Tree;
    PatientID patientID{-1};                            // the patient of the records; -1: taken from the first pasted ones

    void SetViewState(TViewState state);                // vsView: links can be opened, no more
    void SetReadOnly(bool on);                          // the same
    void UpdateButtons();                               // also when there are other links to paste (TZVFrame::NewLinks)

    bool PasteLinks(const TZVDataRowLinkList &links);   // false: they are about others, and so is the text that came with them
    void btnPasteClick();                               // what the user has copied
    void ClearLinks();
    bool NextLinkIndex(int &index) const;               // begins with -1; skips casebooks that only hold links; false at the end

    void BeginUpdate();                                 // around filling the tree
    void EndUpdate();

signals:
    void OnOpenLink(const QString &command);            // the owner executes it
    void OnLinksPasted();                               // the owner takes over the patient
    void OnLinksChanged();                              // the user has deleted a link

private:
    void btnOpenClick();
    void btnDeleteClick();
    bool IsReadOnly() const { return readOnly_ || viewState_ == vsView; }

    QPushButton *btnOpen_, *btnPaste_, *btnDelete_;
    TViewState viewState_ = vsNone;
    int updates_ = 0;
    bool readOnly_ = false;
};
