#pragma once
#include "core/facade/casebookmemo.h"
#include "modules/record/recordmodule.h"

class TRichView;
struct TZVBookMemoSettings;

// A keyword of a note with its value and text, or a text without keyword.
struct CBMKeyword {
    int key = 0;                        // counts from 0 within the note
    std::optional<int> parent;
    TermID termID;                      // none: the keyword is no term
    QString termName, termValue;
    QString text;                       // tagged: NoteTagStrings
    int level = 0;                      // below how many other keywords
    QList<TermValue> values;            // the terms chosen as its value, as they were called then

    QString GetValueText() const;
    static constexpr auto Fields()
    {
        using K = CBMKeyword;
        return std::tuple{Field{"CBMKeyID", &K::key}, Field{"ParentCBMKeyID", &K::parent}, Field{"TermID", &K::termID}, Field{"TermName", &K::termName},
                          Field{"TermValue", &K::termValue}, Field{"Text", &K::text}};
    }
};
void BuildLevels(std::vector<CBMKeyword> &keywords);    // parents stand before their sub-keywords

struct CaseBookMemo : DataRow {
    QString title;
    std::vector<CBMKeyword> keywords;   // read only where the note itself was read, not in lists; in a table a tab leads to the next column

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Title", &CaseBookMemo::title}, Field{"Draft", &CaseBookMemo::draft}};
    }
};

// Case-book notes: what is written about a contact, in the clinic's keywords.
class TZVBookMemoData : public RecordModule<CaseBookMemo> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miBookMemo, mfMini | mfSettings | mfCaseBook};
    explicit TZVBookMemoData(QObject *container);

    std::vector<CaseBookMemo> Read(const RecordRows &rows) const override;

    void PrivateUpdate(int value) override;
    QSize GetMiniSize(const QString &) const override { return {380, 90}; }

protected:
    void Preview(const CaseBookMemo &note, TfrmDataRowPreViewRich &preview) override;
    void Entry(const CaseBookMemo &note, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
};

// The note as it is read: keywords at the left, values and texts in a column of their own.
constexpr int printedPage = 680;
void WriteNote(TRichView &view, const CaseBookMemo &note, int page = printedPage);
