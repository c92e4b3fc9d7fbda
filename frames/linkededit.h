#pragma once
#include "core/session/party.h"
#include "frames/attatchments.h"
#include "frames/editframe.h"
#include "frames/storedlinks.h"
#include "framework/module.h"

// The editor of a task or a mail, which can be about a patient and have links to his records: its second recordset. R has a subject, and in the
// member "text" what is written.
template<class R, auto text> class LinkedEdit : public EditOf<R> {
public:
    void NewLinks() override { frmAttatchments1->UpdateButtons(); }
    void PasteLinks(const TZVDataRowLinkList &links) override
    {
        if (!this->IsView())
            PasteLinksWithTexts(links, *frmAttatchments1, this->bind.template FieldOf<QLineEdit>(&R::subject),
                                this->bind.template FieldOf<QPlainTextEdit>(text));
    }

protected:
    LinkedEdit(QWidget *parent, const EditFrame::Captions &captions) : EditOf<R>(parent, captions)
    {
        this->takesEveryNew = true;
        on(frmAttatchments1, &TfrmAttatchments::OnOpenLink, this, [this](const QString &command) { this->ExecuteCommand(command); });
        on(frmAttatchments1, &TfrmAttatchments::OnLinksPasted, this, [this] {
            SetPatient(frmAttatchments1->patientID);
            this->DataChanged();
        });
        on(frmAttatchments1, &TfrmAttatchments::OnLinksChanged, this, [this] {
            if (!frmAttatchments1->Tree->GetNodeCount())
                this->bind.FieldOf(&R::subject)->setFocus();
            this->DataChanged();
        });
    }

    TfrmAttatchments *const frmAttatchments1 = new TfrmAttatchments;        // knows the patient
    virtual void SetPatient(PatientID patient) { frmAttatchments1->patientID = patient; }       // an override calls this first, and shows him
    void BeginInCaseBook(Recordset &row, Recordset &links) const            // a new one is about the patient who is open
    {
        const TZVParty &party = *this->GetParty();
        if (const PatientID patient = party.GetPatient().patientID)
            row.Set("PatientID", patient);
        if (party.GetContainerKind() == ckCaseBook) {
            links.Append();
            links.Set("JournalTypeID", party.GetCaseBookID());
        }
    }

    void ShowRows() override
    {
        EditOf<R>::ShowRows();
        const Recordset &row = this->rows.first();
        SetPatient(row.IsNull("PatientID") ? PatientID(-1) : row.Get<PatientID>("PatientID"));
        ShowStoredLinks(*frmAttatchments1, this->rows[1]);
        frmAttatchments1->SetViewState(this->viewState);
        this->SetCanCopyLink(!this->IsNew());
    }
    void WriteRows(Recordsets &copies) override
    {
        EditOf<R>::WriteRows(copies);
        SetFieldAsVariant(copies[0], "PatientID", frmAttatchments1->patientID.value, !frmAttatchments1->patientID);
        WriteStoredLinks(*frmAttatchments1, copies[1]);
    }
    void UpdateButtons() override
    {
        EditOf<R>::UpdateButtons();
        frmAttatchments1->UpdateButtons();
    }
};
