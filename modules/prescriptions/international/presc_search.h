#pragma once
#include "controls/fields/choicebox.h"
#include "controls/lists/rowmodel.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/international/presc_record.h"

// Finds what to prescribe: an article of a drug register, or drug templates.
class TZVPrescSearch : public DrugSearch {
    Q_OBJECT

public:
    TZVPrescSearch();
    int RegisterID() const { return cbRegister->currentData().toInt(); }

signals:
    void OnDrugSelected(const PrescArticle &article);
    void OnInfoJump(const QString &address, const QString &caption);

private:
    void Find(const QString &text) override;
    void PrescribeDrug() override;
    QString FocusedAtcCode() const override { return found_->Current()->atc; }
    void ShowPreview() override;
    QWidget *FirstField() const override { return RegisterID() ? SearchText : static_cast<QWidget *>(cbRegister); }

    ChoiceBox *const cbRegister;
    std::unique_ptr<RowModel<PrescArticle>> found_;
};
