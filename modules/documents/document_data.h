#pragma once
#include "core/facade/document.h"
#include "modules/record/documentrows.h"
#include "modules/record/recordmodule.h"

class TDocFrame;

// A kind of attachment that another area writes and shows: a radiology order, a referral.
struct StructuredKind {
    QString extension;                  // "~R1", "~R2", "~G1", "~G2"
    QString name;
    std::function<TDocFrame *(QWidget *owner, TZVParty *party)> editor, view;
};

// Letters, referrals, scans and forms of a casebook: a header with any number of attachments.
class TZVDocumentData : public RecordModule<Document> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDocument, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVDocumentData(QObject *container);

    // allmodules.cpp fills it. A kind that is not here is not offered, and a stored attachment of it is neither shown nor touched.
    static inline QList<StructuredKind> StructuredKinds;
    static const StructuredKind *FindStructuredKind(const QString &extension);

    bool ProcessDataRow(DataRowID id) override;

    // The rows below the record are those of DocumentRows, in its order. Of the newest version the contents are not read.
    RecordRows GetRows() override;
    RecordRows GetRow(DataRowID id, int version = -1) override;
    void SignRow(DataRowID id, int version) override;

    void OpenNewLinkedDocument(DataRowID parent, int docType, const QString &values);
    void ChooseLinkedDocument(QWidget *owner, DataRowID parent, const QString &parentCaption);      // "Linked document..."
    // Adds sub-menus with the casebook's templates for confirmations, preliminary and final answers; an empty one is disabled.
    void FillAnswerMenu(QMenu &menu, const std::function<void(int docType)> &answer);

protected:
    void DeleteRow(DataRowID id, int version) override;
    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override;
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;
    void Preview(const Document &, TfrmDataRowPreViewRich &) override {}
};

// "DocumentInfo" of the printouts, with one empty row
Recordset PrepareDocumentPrintDataSet();
QString BuildDocumentData(const DocumentRows &rows);    // what an answer takes over, as "DocumentData"
// What a stored answer was written to: of several questions below one document that whose reference it has.
DataRowID QuestionOf(const Document &answer);
QString GetMessageReference(DataRowID id);
