#pragma once
#include "modules/national_billing/bills/checkedgrid.h"
#include "modules/national_billing/bills/economydk_facade.h"

// The articles of a bill: a row for each, an empty one in which the next is looked up, and their sums.
class DkBillLines : public QWidget {
    Q_OBJECT

public:
    enum Cell { clNo, clCode, clText, clBenefit, clDate, clTime, clQuantity, clReimbursement, clPatientFee, clAlternativeFee, clIncludingTax, clSign };
    struct Sums {
        std::optional<Amount> reimbursement, patientFee;        // none while no line has one
        Amount excludingTax, includingTax;
    };
    // What the head of the bill says at the moment of a search.
    struct Head {
        QString inconvenienceCode, speciality;
        UserDataID responsible;
        DateTime billDate;
    };

    explicit DkBillLines(std::function<Head()> head);
    CheckedGrid *const sgArticles;

    void SetLines(std::vector<DkPatientArticle> lines);
    const std::vector<DkPatientArticle> &Lines() const { return lines_; }
    Sums Totals() const;
    PatientCardStatus CardStatus() const;               // of the first telephone call or home visit; else unknown
    void ShowColumnsOf(const DkAgreement &agreement);
    void GoToEntryRow();
    void MoveDay(DateTime from, DateTime to);           // the bill's

signals:
    void Changed();
    void Added();
    void Deleted();

private:
    bool MayEdit(int row, int column, CellInput &input) const;
    bool Validate(int row, int column, const QString &text);
    bool Change(DkPatientArticle &line, int column, const QString &text) const;
    bool LookUp(int column, QString text);
    void OfferChoice(const std::vector<DkPatientArticle> &found);
    void Add(DkPatientArticle line);
    void Delete(int row);
    void Show();
    QList<std::pair<QString, UserDataID>> Signers(const DkPatientArticle &line) const;
    int Count() const { return int(lines_.size()); }

    const std::function<Head()> head_;
    QLabel *const sgTotal;
    std::vector<DkPatientArticle> lines_;
    std::vector<DkUser> users_;
};
