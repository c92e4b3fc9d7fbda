#pragma once
#include "core/base/datetime.h"
#include "formats/xml/xmlnode.h"

constexpr std::array<int, 4> sickLeavePercents{25, 50, 75, 100};

// The thirteen items of the medical statement. A choice is its number on the form, 0 none; dates are texts as they were written.
struct Certificate {
    struct Measure {
        bool checked = false;
        QString text;
    };
    struct Period {
        QString from, to;
    };

    bool sml = false;
    QString diagnosis, diagnosisCode, anamnesis, status;
    std::array<QString, 4> sources;             // personal contact, telephone, records, other
    QString limitation;
    std::array<Measure, 7> measures;
    int rehab = 0;
    bool companyHealthCare = false;
    int workStatus = 0;
    QString workTasks;
    std::array<Period, 4> periods;              // in the order of sickLeavePercents
    QString workCapacity;
    int prognosis = 0, travel = 0, contact = 0;
    QString other;
};

enum WorkSituation { wsNone, wsWorking, wsUnemployed, wsParentalLeave };

// One digit for each of thirteen things, as the settings keep them.
class CertificateFlags {
public:
    explicit CertificateFlags(const QString &digits = QString(13, '1')) : digits_(digits) {}
    bool operator[](int index) const { return index < digits_.size() && digits_[index] == '1'; }

private:
    QString digits_;
};

QString BuildCertificateXML(const Certificate &certificate);        // as the row stores it
TXMLDocument LoadCertificateXML(const QString &stored);
// Of either form, the items that are asked for. When it throws, the certificate has the items before the faulty one.
void ReadCertificateXML(const QString &stored, Certificate &certificate, const CertificateFlags &items = CertificateFlags());
DateTime CertificateDate(const QString &text);                      // throws for one that cannot be read
QString CertificateDate(DateTime day);                              // year, month, day: other computers and the authority read it too

QString CertificateMessage(const Certificate &certificate, int row, int version);       // a whole "ZRKSickLeaveSv" message
