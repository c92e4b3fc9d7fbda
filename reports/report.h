#pragma once
#include "reports/component.h"
#include "reports/pipeline.h"
#include "reports/producer.h"

class ReportLayout;
class TExpression;

// A report: its template, the rows it prints, and the pages made of both.
class TppReport : public TppComponent, public TppProducer {
    Q_OBJECT
    Q_PROPERTY(UnitType Units MEMBER units)
    Q_PROPERTY(double PaperWidth MEMBER paperWidth)
    Q_PROPERTY(double PaperHeight MEMBER paperHeight)
    Q_PROPERTY(QVariantList Margins MEMBER margins)
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(StandardPipes Pipes READ GetPipes WRITE SetPipes)

public:
    enum UnitType { utScreenPixels, utMillimeters };
    Q_ENUM(UnitType)
    enum StandardPipe { Patient = 1, Careliable = 2, User = 4, Unit = 8 };
    Q_DECLARE_FLAGS(StandardPipes, StandardPipe)
    Q_FLAG(StandardPipes)

    TppReport();
    ~TppReport() override;

    UnitType units = utScreenPixels;
    double paperWidth = 0, paperHeight = 0;     // 0: A4
    QVariantList margins;                       // left, top, right, bottom; none: 10 mm
    QString dataPipeline;                       // left out: the main one
    std::function<QString()> Selection;         // asked when the rows are read: what they are limited to. It stands below the head of each page
    StandardPipes pipes;                        // which standard pipelines the server gives the report item, when it ships the template

    StandardPipes GetPipes() const { return pipes; }
    void SetPipes(StandardPipes all) { pipes = all; }

    double UnitScale() const { return units == utMillimeters ? unitsPerMillimeter : unitsPerPixel; }
    QSizeF PaperSize() const;                   // in page units, as the next one
    QMarginsF PageMargins() const;

    void LoadTemplate(const QByteArray &text);  // throws TemplateError and stays as it was
    QByteArray SaveTemplate() const;

    TppDBPipeline *mainPipeline = nullptr;      // of the main dataset, when there is one
    TppDBPipeline *AddPipeline(std::unique_ptr<TppDBPipeline> pipeline);
    const std::vector<std::unique_ptr<TppDBPipeline>> &Pipelines() const { return pipelines_; }
    TppDBPipeline *FindPipeline(const QString &name) const;
    TppDBPipeline *PipelineOf(const TppComponent *component) const;     // of the subreport or report around it
    std::optional<QVariant> FieldValue(const TppComponent *component, const QString &pipeline, const QString &field) const;

    // Formulas see the fields of the current row, Pipeline.Field and Component.Property. One that cannot be worked out gives nothing.
    QVariant Evaluate(const QString &formula, const TppComponent *component);
    void ApplyFormulas(TppComponent &component);

    void ReadData();                    // from now on components show the rows as they are now
    void Start() override;
    int PageCount() override;
    Page GetPage(int number) override;

    // What the template names and this run did not have: pipelines, fields, classes, properties, formulas, formats.
    QStringList NotFound() const;
    QStringList Faults() const override;    // the same without standard rows that a run need not have, as the patient in "My work"
    void Miss(const QString &what) const { missing_ << what; }

private:
    std::optional<QVariant> Function(TExpression &expression, const QString &name, const QStringList &sums, const TppComponent *component);

    std::vector<std::unique_ptr<TppDBPipeline>> pipelines_;
    std::unique_ptr<ReportLayout> layout_;
    QHash<QString, TppComponent *> names_;
    mutable QHash<const TppComponent *, TppDBPipeline *> pipelineOf_;
    mutable QSet<QString> missing_;
};
