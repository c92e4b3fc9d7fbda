#pragma once
#include "core/base/ids.h"
#include "core/base/recordset.h"

class TZVTermEditor;

// The codes of a patient or an address: one row for each code system that the clinic has, with what its term lets in.
class TZVCodesGrid : public QTableWidget {
    Q_OBJECT

public:
    explicit TZVCodesGrid(const char *name);

    void Load(Recordset systems, const Recordset &codes);       // TermID, TermName, Description; TermID, Code
    bool SetCode(const QString &system, const QString &code);   // false when nothing changes
    Recordset &Store(const char *ownerField, int owner);        // the codes as they now stand here, also in a cell that is still open

signals:
    void Change();

private:
    TermID SystemOf(int row) const;
    TZVTermEditor *const editor_;
    Recordset codes_;
};
