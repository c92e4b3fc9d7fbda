#pragma once
#include "frames/listof.h"
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/national_billing/bills/economydk_data.h"

// The fee schedule of one speciality. The payer's articles stand in the quiet colour; only the clinic's own can be deleted.
class TfrmEconomyDkMyWorkArticles : public ListOf<DkArticle> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMyWorkArticles(QWidget *parent);
    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void Print() override;

protected:
    std::vector<DkArticle> Load() override;
    void Preview(const DkArticle &row) override;
    void Open(const DkArticle &row) override;
    void UpdateButtons() override;

private:
    static QList<Column<DkArticle>> Columns();
    void FillSpecialities(const QString &chosen, bool elseFirst);
    void btnNewClick();
    void btnDeleteClick();

    QLineEdit *const edtArticleCode;
    QComboBox *const cbxSpeciality;
};

class TfrmEconomyDkViewArticle : public OfModule<TZVEconomyDkData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkViewArticle(QWidget *parent);
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override { links.AddLink()->moduleID = GetModuleID(); }

protected:
    Recordset ShowRow(int version) override;
    void UpdateButtons() override;
    void Edit() override;

private:
    QString KeyText() const;
};
