#include "reports/report.h"
#include "core/base/clinicforms.h"
#include "core/base/convert.h"
#include "core/base/expression.h"
#include "reports/format.h"
#include "reports/layout.h"

TppReport::TppReport() = default;
TppReport::~TppReport() = default;

QSizeF TppReport::PaperSize() const
{
    const QSizeF a4 = QPageSize(QPageSize::A4).size(QPageSize::Millimeter) * unitsPerMillimeter;
    return {paperWidth > 0 ? paperWidth * UnitScale() : a4.width(), paperHeight > 0 ? paperHeight * UnitScale() : a4.height()};
}

QMarginsF TppReport::PageMargins() const
{
    if (margins.size() != 4)
        return QMarginsF(10, 10, 10, 10) * unitsPerMillimeter;
    return QMarginsF(margins[0].toDouble(), margins[1].toDouble(), margins[2].toDouble(), margins[3].toDouble()) * UnitScale();
}

void TppReport::LoadTemplate(const QByteArray &text)
{
    const TemplateObject object = ReadTemplate(text);
    if (object.className != "TppReport")
        throw TemplateError(tr("The template does not hold a report."));
    layout_.reset();
    qDeleteAll(Parts<TppComponent>());
    const TppReport fresh;
    for (const QMetaProperty &property : ComponentProperties(*this))
        property.write(this, property.read(&fresh));
    formulas.clear();
    unknown.clear();
    pipelineOf_.clear();
    LoadComponent(*this, object);
    for (TppBand *band : findChildren<TppBand *>())
        PlaceComponents(*band);
}

QByteArray TppReport::SaveTemplate() const
{
    return WriteTemplate(SaveComponent(*this));
}

TppDBPipeline *TppReport::AddPipeline(std::unique_ptr<TppDBPipeline> pipeline)
{
    pipelineOf_.clear();
    pipelines_.push_back(std::move(pipeline));
    return pipelines_.back().get();
}

TppDBPipeline *TppReport::FindPipeline(const QString &name) const
{
    const auto found = std::ranges::find_if(pipelines_, [&](const auto &pipeline) { return pipeline->Is(name); });
    if (found != pipelines_.end())
        return found->get();
    Miss("pipeline " + name);
    return nullptr;
}

TppDBPipeline *TppReport::PipelineOf(const TppComponent *component) const
{
    const auto known = pipelineOf_.constFind(component);
    if (known != pipelineOf_.cend())
        return *known;
    TppDBPipeline *pipeline = mainPipeline;
    for (const QObject *object = component; object; object = object->parent()) {
        const auto *subReport = qobject_cast<const TppSubReport *>(object);
        if (const QString name = subReport ? subReport->dataPipeline : object == this ? dataPipeline : QString(); !name.isEmpty()) {
            pipeline = FindPipeline(name);
            break;
        }
    }
    return pipelineOf_[component] = pipeline;
}

std::optional<QVariant> TppReport::FieldValue(const TppComponent *component, const QString &name, const QString &field) const
{
    const TppDBPipeline *pipeline = name.isEmpty() ? PipelineOf(component) : FindPipeline(name);
    if (!pipeline)
        return std::nullopt;
    const std::optional<QVariant> value = pipeline->Value(field);
    if (!value && pipeline->IsOpen())
        Miss("field " + pipeline->userName + '.' + field);
    return value;
}

QVariant TppReport::Evaluate(const QString &formula, const TppComponent *component)
{
    // SUM and CARRIED work out their formula for each row, so it must not be worked out before: it becomes a number that stands for it.
    static const QRegularExpression sum(R"re(('[^']*'|"[^"]*")(*SKIP)(*FAIL)|\b(SUM|CARRIED)\s*\()re", QRegularExpression::CaseInsensitiveOption);
    QString text = formula;
    QStringList sums;
    for (auto match = sum.match(text); match.hasMatch(); match = sum.match(text, match.capturedStart() + 1)) {
        qsizetype end = match.capturedEnd();
        QChar quote;
        for (int depth = 1; end < text.size(); ++end) {
            const QChar c = text[end];
            if (!quote.isNull())
                quote = c == quote ? QChar() : quote;
            else if (c == '\'' || c == '"')
                quote = c;
            else if (c == '(')
                ++depth;
            else if (c == ')' && --depth == 0)
                break;
        }
        sums << text.mid(match.capturedEnd(), end - match.capturedEnd());
        text.replace(match.capturedStart(), end - match.capturedStart(), QString("%1_(%2").arg(match.captured(2)).arg(sums.size() - 1));
    }

    TExpression expression;
    expression.joinsTexts = true;
    expression.OnIdentifier = [&](const QString &name, const QString &qualifier) -> std::optional<QVariant> {
        for (const auto &pipeline : pipelines_)
            if (!qualifier.isEmpty() && pipeline->Is(qualifier))
                if (const std::optional<QVariant> value = pipeline->Value(name))
                    return value;
        if (const auto found = names_.constFind(qualifier); found != names_.cend() && !qualifier.isEmpty()) {
            const TppComponent &other = **found;
            if (name.compare("Checked", Qt::CaseInsensitive) == 0 && qobject_cast<const TmyCustomCheckBox *>(&other))
                return static_cast<const TmyCustomCheckBox &>(other).GetChecked();
            for (const QMetaProperty &property : ComponentProperties(other))
                if (name.compare(QLatin1String(property.name()), Qt::CaseInsensitive) == 0)
                    return property.isEnumType() ? QVariant(QString(property.enumerator().valueToKey(property.read(&other).toInt()))) : property.read(&other);
        }
        return FieldValue(component, qualifier, name).value_or(QString());
    };
    expression.OnFunction = [&](const QString &name) { return Function(expression, name.toUpper(), sums, component); };
    try {
        return expression.Evaluate(text);
    } catch (const Error &error) {
        Miss("formula " + formula + ": " + error.Text());
        return {};
    }
}

std::optional<QVariant> TppReport::Function(TExpression &expression, const QString &name, const QStringList &sums, const TppComponent *component)
{
    if (name == "PAGE")
        return layout_ ? layout_->PageNumber() : 0;
    if (name == "PAGES")
        return layout_ ? layout_->LastPageNumber() : 0;
    if (name == "NOW")
        return QVariant::fromValue(Now());
    if (name == "IIF")
        return VarToBool(expression.Argument(0)) ? expression.Argument(1) : expression.Argument(2);
    if (name == "FIELD")
        return FieldValue(component, {}, VarToText(expression.Argument(0))).value_or(QString());
    if (name == "COUNT")
        return layout_ ? layout_->Count() : 0;
    if (name == "SUM_" || name == "CARRIED_")
        return layout_ ? layout_->Sum(sums.value(VarToInt(expression.Argument(0))), component, name == "CARRIED_") : 0.0;
    if (name == "ROUND") {
        const QVariant &value = expression.Argument(0);
        return value.isNull() ? value : Rounded(VarToDouble(value), expression.ArgumentCount() > 1 ? VarToInt(expression.Argument(1)) : 0);
    }
    if (name == "FORMAT") {
        const QString format = VarToText(expression.Argument(1));
        const std::optional<QString> text = Formatted(expression.Argument(0), format);
        if (!text)
            Miss("format " + format);
        return text.value_or(VarToText(expression.Argument(0)));
    }
    return std::nullopt;
}

void TppReport::ApplyFormulas(TppComponent &component)
{
    for (auto formula = component.formulas.cbegin(); formula != component.formulas.cend(); ++formula) {
        const QMetaObject *meta = component.metaObject();
        const QMetaProperty property = meta->property(meta->indexOfProperty(QString(formula.key()).replace('.', '_').toLatin1()));
        if (const QVariant value = Evaluate(*formula, &component); !SetComponentProperty(component, property, value))
            Miss("formula " + *formula + ": " + formula.key());
    }
}

void TppReport::ReadData()
{
    for (const auto &pipeline : pipelines_)
        pipeline->Open();
}

void TppReport::Start()
{
    missing_.clear();
    pipelineOf_.clear();
    ReadData();
    const ClinicForms forms;        // who gets the paper does not know the language of this desk: "1/5" is another day to him
    names_ = {{objectName(), this}};
    for (TppComponent *component : findChildren<TppComponent *>()) {
        names_[component->objectName()] = component;
        if (const auto *other = qobject_cast<const TppUnknown *>(component))
            Miss("class " + other->object.className);
        for (const auto &[name, value] : component->unknown)
            Miss("property " + component->objectName() + '.' + name);
    }
    for (const auto &[name, value] : unknown)
        Miss("property " + objectName() + '.' + name);
    layout_.reset();
    layout_ = std::make_unique<ReportLayout>(*this);
    layout_->Measure();
}

int TppReport::PageCount()
{
    if (!layout_)
        Start();
    return layout_->PageCount();
}

Page TppReport::GetPage(int number)
{
    if (!layout_)
        Start();
    const ClinicForms forms;
    return layout_->Draw(number);
}

QStringList TppReport::NotFound() const
{
    QStringList all = missing_.values();
    all.sort();
    return all;
}

QStringList TppReport::Faults() const
{
    static const QRegularExpression standard("^pipeline (Patient|ActivePatientAddr|Careliable|User|Unit|Address)"
                                             "(Codes|Warnings|Attentions|SchoolAttendance|SchoolAttendanceTeachers)?$");
    QStringList faults = NotFound();
    faults.removeIf([](const QString &one) { return standard.match(one).hasMatch(); });
    return faults;
}
