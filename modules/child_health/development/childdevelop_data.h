#pragma once
#include "modules/child_health/development/agesteps.h"
#include "modules/record/recordmodule.h"

struct ChildExamination : DataRow {
    int examType = 0;
    QString comment;
    QByteArray development;

    TXMLChildDevelopmentXSD Document() const { return LoadChildDevelopmentXSD(development); }
    static constexpr auto Fields()
    {
        using R = ChildExamination;
        return std::tuple{Field{"ExamType", &R::examType}, Field{"Comment", &R::comment}, Field{"Development", &R::development}};
    }
};

// Examinations of a child's development at nine ages.
class TZVChildDevelopData : public RecordModule<ChildExamination> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miChildDevelop, mfMini | mfSettings | mfCaseBook};
    explicit TZVChildDevelopData(QObject *container);


    void FillItemPreview(TfrmDataRowPreViewRich &preview, const ChildExamination &examination, const QString &category, const ExaminationItem &item);
    void PrintItems(Recordset examinations, const QString &reportItem);     // a row for each item

protected:
    void Preview(const ChildExamination &examination, TfrmDataRowPreViewRich &preview) override;
    void Entry(const ChildExamination &examination, IDataRow &entry) override;
};
