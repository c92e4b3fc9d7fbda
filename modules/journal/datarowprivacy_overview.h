#pragma once
#include "controls/lists/rowmodel.h"
#include "frames/listframe.h"
#include "modules/journal/journal_rows.h"

class TZVJournalData;

// The records of one casebook, to mark many of them private or not private at once.
class TfrmDataRowPrivacyOverView : public ListFrame {
    Q_OBJECT

public:
    TfrmDataRowPrivacyOverView(QWidget *parent, TZVJournalData &journal);

    void PrivateUpdate(int value) override;
    void UpdateAllDataRows() override;
    void UpdateRichView(TModuleID sender) override;

protected:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;

private:
    static QList<Column<JournalRow>> Columns();
    void SetPrivate(bool isPrivate);

    TZVJournalData &journal_;
    RowModel<JournalRow> rows_;
    QScrollArea *const preview_;
    QRadioButton *rdoAscending, *rdoHidePublic, *rdoHidePrivate;
    QCheckBox *cbxGroup;
    QPushButton *btnSetSelectedPrivate, *btnUnSetPrivate;
};
