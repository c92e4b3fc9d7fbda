#pragma once
#include "core/base/error.h"

// Templates of printouts and forms as text, the same in the store, in register files and in resources/reports/:
//
//     object Report: TppReport
//       UserName = 'Warnings'; Pipes = [Patient, User, Unit]
//       include 'Head'
//       object Row: TppBand
//         Kind = bkDetail; Height = 5
//         object More: TppDBMemo; Left = 86; Width = 94; DataField = 'Comment'; Visible := Comment <> ''; end
//       end
//     end
class TemplateError : public Error {
public:
    using Error::Error;
};

struct TemplateWord {               // a name that stands for itself: bkDetail
    QString text;
    bool operator==(const TemplateWord &) const = default;
};

struct TemplateFormula {            // what stands behind ":="
    QString text;
    bool operator==(const TemplateFormula &) const = default;
};

// Values are double, uint ("$00FF0000"), bool, QString, QByteArray, TemplateWord, TemplateFormula or a QVariantList of these.
struct TemplateObject {
    QString name, className;
    QList<std::pair<QString, QVariant>> properties;
    std::vector<TemplateObject> objects;

    QVariant Value(QStringView property) const;         // the last one counts: what an include says can be said anew
};

// "include" takes in a file of resources/reports/ ("Head.inc"), so what many templates share stands in one place. Throws TemplateError
// for anything that is no template.
TemplateObject ReadTemplate(const QByteArray &text);
QByteArray WriteTemplate(const TemplateObject &object);
