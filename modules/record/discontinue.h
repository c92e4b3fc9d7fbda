#pragma once
#include "core/base/recordset.h"
#include "framework/storedposform.h"

// The dialog in which a record is discontinued.
struct DiscontinueForm {
    const char *name = "";                              // the dialog's place is kept under it: "frmCanceledWarning"
    QString caption;
    QList<std::pair<QString, QString>> rows;            // which record it is: {tr("Text:"), warning.text}
    std::optional<QString> endDate;                     // asked where records have one; as it is proposed
    bool promptsForReason = false;                      // "Comment to discontinue:" stands below the record's comment
    bool announcesNewRow = false;                       // the discontinuation counts as a new record, for which a contact is asked
    int helpContext = 0;
};

class DiscontinueDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    DiscontinueDialog(QWidget *owner, const DiscontinueForm &form, const Recordset &record);

    QString GetComment() const;                         // the former comment, when the user has typed nothing
    QString GetEndDate() const;

private:
    const QString comment_;
    QPlainTextEdit *memComment_;
    QLineEdit *edtTo_ = nullptr;
};
