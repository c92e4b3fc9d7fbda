#pragma once
#include "core/base/recordset.h"

// Every character but digits and the letters A to Z becomes "_": "SickLeave (SV)" is "SickLeave__SV_" in templates.
QString MakeValidComponentName(const QString &text);

// Rows under a name that templates know. The rows stay the caller's. What is printed are those that he sees when a print begins, in his
// order; his own current row does not move.
class TppDBPipeline {
public:
    TppDBPipeline(const QString &name, const QString &userName, const Recordset &rows);

    QString name, userName;             // its own name, and that of its dataset; templates may use either
    bool visible = true;                // offered in the designer; one that is not still gives its values
    QMap<QString, QString> aliases;     // further names of fields: "EAN" for "F901"

    bool Is(const QString &wanted) const;
    QStringList FieldNames() const;     // aliases in place of the fields they stand for
    std::optional<QVariant> Value(const QString &field) const;      // of the current row; nothing when there is no such field

    void Open();                        // takes the rows as they are now; nobody changes them while they are printed
    bool IsOpen() const { return rows_.IsOpen(); }
    int RowCount() const { return rows_.RecordCount(); }
    void MoveTo(int row);               // from 0
    int Row() const { return rows_.RecNo() - 1; }

    // Its rows belong to those of the master with the same values in these fields, several joined by ";".
    void LinkTo(const TppDBPipeline *master, const QString &fields);
    bool IsLinked() const { return master_; }
    std::vector<int> LinkedRows();      // to the master's current row

private:
    QString Key(const QStringList &fields) const;
    int FieldNumber(const QString &field) const;

    const Recordset *source_;
    Recordset rows_;
    mutable QHash<QString, int> numbers_;
    const TppDBPipeline *master_ = nullptr;
    QStringList links_;
    std::optional<QHash<QString, std::vector<int>>> index_;
};
