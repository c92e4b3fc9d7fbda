#pragma once
#include "framework/storedposform.h"
#include "modules/journal/bookmemo_data.h"
#include "modules/journal/keywordedit.h"

// The clinic's keywords. A note finds its terms here, also those that are offered no longer.
class TAvailableKeyWords {
public:
    TAvailableKeyWords() = default;
    TAvailableKeyWords(const Recordset &terms, const Recordset &own);

    const TzvTerm &FindTerm(int termID, const QString &termName) const;     // else the first one of that name; none when nothing fits
    Recordset rows;

private:
    QHash<QString, QList<int>> byName_;
};

// From the stored note into the editor and back. What the clinic has changed in its terms since is changed in the note, and told.
void LoadNoteIntoEditor(const CaseBookMemo &note, TZVKeyWordRVEdit &editor, const TAvailableKeyWords &available, QStringList &messages);
void SaveEditorToNote(const TZVKeyWordRVEdit &editor, RecordRows &note);
void ApplyTemplateTerms(Recordset templateTerms, TZVKeyWordRVEdit &editor);     // at the caret

class TfrmBookMemo_SelectTemplate : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmBookMemo_SelectTemplate(QWidget *owner, CaseBookID caseBook);
    int GetTemplateID() const { return templateID_; }   // -1: none; before the dialog is shown the one that was chosen last
    const QString &GetTemplateName() const { return templateName_; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    void ListBox1Click();
    bool btn_OKClick();

    const CaseBookID caseBook_;
    QListWidget *const ListBox1;
    int templateID_ = -1;
    QString templateName_;
};
