#pragma once
#include "formats/xml/generalreferral.h"
#include "formats/xml/radiologyorder.h"
#include "formats/xml/radiologyresult.h"
#include "modules/lab/radiology/structured.h"

// Editors and views print the same document. Only the editor of an order knows costs, one for each examination.
void PrintRadiologyOrder(const StructuredFrame &frame, const RadiologyOrder::TXMLRadiologyOrder &order, const QStringList &costs = {});
void PrintRadiologyResult(const StructuredFrame &frame, const RadiologyResult::TXMLZRKRadiologyResultType &result);
void PrintGeneralReferral(const StructuredFrame &frame, const GeneralReferral::TXMLZRKGeneralReferral &referral);
void PrintGeneralReferralAnswer(const StructuredFrame &frame, const GeneralReferral::TXMLZRKGeneralReferralAnswer &answer);

// The text of a child that may be absent. The typed accessors would add it.
QString OptionalText(const TXMLNode &node, const char *name);
bool IsUrgentReferral(const GeneralReferral::TXMLZRKGeneralReferral &referral);

class TFrameRadOrderView : public StructuredView {
    Q_OBJECT

public:
    TFrameRadOrderView(QWidget *owner, TZVParty *party) : StructuredView(owner, party) {}
    void Print() override;

private:
    void Show(const QByteArray &content) override;
    void AddTable(const QString &label, const QList<QStringList> &rows, const QList<int> &percents);
    void AddPatientInfo();

    RadiologyOrder::TXMLRadiologyOrder order_;
};

class TFrameRadResultView : public StructuredView {
    Q_OBJECT

public:
    TFrameRadResultView(QWidget *owner, TZVParty *party) : StructuredView(owner, party) {}
    void Print() override;

private:
    void Show(const QByteArray &content) override;

    RadiologyResult::TXMLZRKRadiologyResultType result_;
};

// A referral or its answer.
class TFrameGenRefView : public StructuredView {
    Q_OBJECT

public:
    TFrameGenRefView(QWidget *owner, TZVParty *party, bool isReferral) : StructuredView(owner, party), IsReferral(isReferral) {}
    const bool IsReferral;
    void Print() override;

private:
    void Show(const QByteArray &content) override;

    GeneralReferral::TXMLZRKGeneralReferral referral_;
    GeneralReferral::TXMLZRKGeneralReferralAnswer answer_;
};
