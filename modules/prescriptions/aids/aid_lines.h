#pragma once
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_send.h"

// One article of an aid prescription. What it does not show of the article stays as it was.
class TZVAid : public QWidget {
    Q_OBJECT

public:
    TZVAid(const TZVArticle &article, PaperFormType paper, bool isFree);

    const TZVArticle &Article() const { return article; }
    QString DisplayName() const { return article.FullName(); }
    Amount GetLineCost() const { return article.price * article.quantity; }
    bool HasWarning() const { return false; }
    bool HasInteraction() const { return false; }
    bool Commit() { return TypedField::Check(this); }
    bool Validate(OutputType output, QDate start) const;        // tells each fault in turn
    void StorePrintRow(Recordset &rows) const;
    static Recordset PrintRows();                               // none yet

signals:
    void Modified();
    void SummaryChanged();

private:
    bool IsSpirit() const { return paper == pfAidAlc || paper == pfAidAlcX; }       // or its like: prescribed as drugs are
    void FollowInterval(QComboBox *unit);

    TZVArticle article;
    Bind<TZVArticle> bind;
    const PaperFormType paper;          // tells what kind of article it is
    const bool hadValidPeriod_;
};
