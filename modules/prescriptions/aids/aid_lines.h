#pragma once
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_send.h"

// One article of an aid prescription. What its frame does not show of the article stays as it was.
class TZVAidBase : public QWidget {
    Q_OBJECT

public:
    const TZVArticle &Article() const { return article; }
    QString DisplayName() const { return article.name; }
    Amount GetLineCost() const { return article.price * article.quantity; }
    bool HasWarning() const { return false; }
    bool HasInteraction() const { return false; }
    bool Commit() { return TypedField::Check(this); }
    bool Validate(OutputType output, QDate start) const;        // tells each fault in turn
    virtual void StorePrintRow(Recordset &rows) const;
    static Recordset PrintRows();                               // none yet

signals:
    void Modified();
    void SummaryChanged();

protected:
    TZVAidBase(const TZVArticle &article, PaperFormType paper);

    // In the constructor
    ui::Item NameField(bool isFree);
    ui::Item Value(const char *label, const char *edit, const QString &caption, QString TZVArticle::*member, bool isFree, int size);
    ui::Item QuantityField();
    ui::Item Spin(const char *name, const QString &caption, int TZVArticle::*member, int least, int most);
    void SetForm(const QString &title, const QList<ui::Item> &items, QWidget *first);

    virtual QStringList Faults(OutputType output, QDate start) const;

    TZVArticle article;
    Bind<TZVArticle> bind;
    PaperFormType paper;
};

class TZVAid : public TZVAidBase {
    Q_OBJECT

public:
    TZVAid(const TZVArticle &article, bool isFree);

private:
    QStringList Faults(OutputType output, QDate start) const override;
};

class TZVProvision : public TZVAidBase {
    Q_OBJECT

public:
    TZVProvision(const TZVArticle &article, bool isFree);

private:
    QStringList Faults(OutputType output, QDate start) const override;
};

// Technical spirit and its like, SIL's assortment "26": prescribed as drugs are.
class TZVAidAlcohol : public TZVAidBase {
    Q_OBJECT

public:
    TZVAidAlcohol(const TZVArticle &article, const SilClient &sil);
    void StorePrintRow(Recordset &rows) const override;

private:
    QStringList Faults(OutputType output, QDate start) const override;

    const bool hadValidPeriod_;
};
