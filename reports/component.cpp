#include "reports/component.h"
#include "core/base/convert.h"
#include "reports/report.h"

namespace {
struct ComponentClass {
    const QMetaObject *meta;
    TppComponent *(*make)();
};

template<class... T> QList<ComponentClass> ClassesOf()
{
    return {{&T::staticMetaObject, [] { return static_cast<TppComponent *>(new T); }}...};
}

const QList<ComponentClass> &Classes()
{
    static const QList<ComponentClass> classes =
        ClassesOf<TppBand, TppSubReport, TppLabel, TppVariable, TppMemo, TppRichText, TppDBText, TppDBMemo, TppDBRichText, TppDBImage, TppImage, TppShape,
                  TppLine, TppBarCode, TZVppEdit, TZVppDate, TZVppDiagnose, TZVppMemo, TZVppFixMemo, TmyCheckBox, TmyDBCheckBox,
                  TppColumn, TppCardLine>();
    return classes;
}

// A new component of the same class: what equals it is not written.
const TppComponent &Sample(const TppComponent &component)
{
    static std::map<const QMetaObject *, std::unique_ptr<TppComponent>> samples;
    auto &sample = samples[component.metaObject()];
    if (!sample) {
        sample.reset(MakeComponent(component.metaObject()->className()));
        if (!sample)
            sample = std::make_unique<TppReport>();
    }
    return *sample;
}

QColor ToColor(uint value)      // $00BBGGRR
{
    return QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
}

bool Is(const QVariant &value, QMetaType type)
{
    return value.metaType() == type;
}
}

TppComponent *MakeComponent(const QString &className)
{
    for (const ComponentClass &one : Classes())
        if (className == QLatin1String(one.meta->className()))
            return one.make();
    return nullptr;
}

TppReport *TppComponent::Report() const
{
    const QObject *object = this;
    while (object->parent() && !qobject_cast<const TppReport *>(object))
        object = object->parent();
    return qobject_cast<TppReport *>(const_cast<QObject *>(object));
}

double TppComponent::Scale() const
{
    const TppReport *report = Report();
    return report ? report->UnitScale() : unitsPerPixel;
}

double TppComponent::Room() const
{
    const TppReport *report = Report();
    if (!report)
        return 1e6;
    double room = report->PaperSize().width() - report->PageMargins().left() - report->PageMargins().right();
    for (const QObject *object = this; object != report; object = object->parent())
        room -= static_cast<const TppComponent *>(object)->left * Scale();
    return std::max(room, 0.0);
}

QString PropertyName(const QMetaProperty &property)
{
    return QString(property.name()).replace('_', '.');
}

QList<QMetaProperty> ComponentProperties(const TppComponent &component)
{
    QList<QMetaProperty> properties;
    const QMetaObject *meta = component.metaObject();
    for (int i = TppComponent::staticMetaObject.propertyOffset(); i < meta->propertyCount(); ++i)
        properties << meta->property(i);
    return properties;
}

bool SetComponentProperty(TppComponent &component, const QMetaProperty &property, const QVariant &value)
{
    const QMetaType type = property.metaType();
    const auto word = [](const QVariant &one) { return Is(one, QMetaType::fromType<TemplateWord>()) ? one.value<TemplateWord>().text : one.toString(); };
    try {
        if (property.isEnumType()) {
            QStringList words;
            if (property.isFlagType())
                for (const QVariant &one : value.toList())
                    words << word(one);
            else
                words << word(value);
            bool known = true;
            const int number = words.isEmpty() ? 0 : property.enumerator().keysToValue(words.join('|').toLatin1(), &known);
            return known && property.write(&component, number);
        }
        if (type == QMetaType::fromType<ReportFormula>())
            return property.write(&component,
                                  QVariant::fromValue(ReportFormula{Is(value, QMetaType::fromType<TemplateFormula>())
                                                                    ? value.value<TemplateFormula>().text : VarToText(value)}));
        if (Is(value, QMetaType::fromType<TemplateWord>()) || Is(value, QMetaType::fromType<TemplateFormula>()))
            return false;
        switch (type.id()) {
        case QMetaType::QColor: return property.write(&component, value.typeId() == QMetaType::UInt ? ToColor(value.toUInt()) : ToColor(uint(VarToInt(value))));
        case QMetaType::QString: return property.write(&component, VarToText(value));
        case QMetaType::Bool: return property.write(&component, VarToBool(value));
        case QMetaType::Int: return property.write(&component, VarToInt(value));
        case QMetaType::Double: return property.write(&component, VarToDouble(value));
        case QMetaType::QByteArray: return property.write(&component, value.typeId() == QMetaType::QByteArray ? value : QVariant(value.toString().toUtf8()));
        default: return value.metaType() == type && property.write(&component, value);
        }
    } catch (const ConvertError &) {
        return false;
    }
}

QVariant TemplateValue(const QMetaProperty &property, const QVariant &value)
{
    if (property.isFlagType()) {
        QVariantList words;
        for (const QByteArray &key : property.enumerator().valueToKeys(value.toInt()).split('|'))
            if (!key.isEmpty())
                words << QVariant::fromValue(TemplateWord{key});
        return words;
    }
    if (property.isEnumType())
        return QVariant::fromValue(TemplateWord{property.enumerator().valueToKey(value.toInt())});
    if (value.metaType() == QMetaType::fromType<ReportFormula>())
        return QVariant::fromValue(TemplateFormula{value.value<ReportFormula>().text});
    if (value.typeId() == QMetaType::QColor) {
        const QColor color = value.value<QColor>();
        return uint(color.blue() << 16 | color.green() << 8 | color.red());
    }
    return value.typeId() == QMetaType::Int ? QVariant(value.toDouble()) : value;
}

void LoadComponent(TppComponent &component, const TemplateObject &object)
{
    component.setObjectName(object.name);
    const QMetaObject *meta = component.metaObject();
    for (const auto &[name, value] : object.properties) {
        const int index = meta->indexOfProperty(QString(name).replace('.', '_').toLatin1());
        const QMetaProperty property = meta->property(index);
        if (index < TppComponent::staticMetaObject.propertyOffset())
            component.unknown << std::pair(name, value);
        else if (name == "Top" && value == QVariant::fromValue(TemplateWord{"Below"}))
            component.top = TppComponent::unplaced;
        else if (Is(value, QMetaType::fromType<TemplateFormula>()) && property.metaType() != QMetaType::fromType<ReportFormula>())
            component.formulas[name] = value.value<TemplateFormula>().text;
        else if (SetComponentProperty(component, property, value))
            component.formulas.remove(name);        // said anew, after an include
        else
            component.unknown << std::pair(name, value);
    }
    for (const TemplateObject &part : object.objects) {
        TppComponent *child = MakeComponent(part.className);
        if (child) {
            child->setParent(&component);
            LoadComponent(*child, part);
        } else {
            auto *unknown = new TppUnknown;
            unknown->setParent(&component);
            unknown->setObjectName(part.name);
            unknown->object = part;
        }
    }
}

void PlaceComponents(TppBand &band)
{
    const double millimeter = unitsPerMillimeter / band.Scale(), gap = 2 * millimeter;
    const auto tidy = [](double value) { return std::round(value * 100) / 100; };
    double spare = band.Room() / band.Scale() + gap, right = -gap, bottom = 0;
    int sharing = 0;
    for (const TppColumn *column : band.Parts<TppColumn>()) {
        if (column->left != TppComponent::unplaced && !sharing)
            spare = band.Room() / band.Scale() + gap - column->left;
        spare -= column->width + gap;
        sharing += column->width <= 0;
    }
    for (TppComponent *part : band.Parts<TppComponent>()) {
        if (part->top == TppComponent::unplaced) {
            part->top = bottom;
            if (qobject_cast<TppSubReport *>(part) && part->height <= 0)
                part->height = tidy(5 * millimeter);        // what comes next is below its rows, not beside them
        }
        const auto *line = qobject_cast<TppLine *>(part);
        if (qobject_cast<TppColumn *>(part)) {
            if (part->left == TppComponent::unplaced)
                part->left = tidy(right + gap);
            if (part->width <= 0)
                part->width = tidy(std::max(spare / sharing, 10 * millimeter));
            right = part->left + part->width;
        } else if (part->width <= 0 && (part->Grows() || qobject_cast<TppSubReport *>(part) || (line && line->position <= TppLine::lpBottom))) {
            part->width = tidy(part->Room() / band.Scale());
        }
        // Not Size(): that of a text without a width asks for its value, and no rows are there yet.
        const bool asksForValue = qobject_cast<TppCustomText *>(part);
        const double height = (asksForValue ? static_cast<TppTextual *>(part)->TppTextual::Size() : part->Size()).height() / band.Scale();
        bottom = std::max(bottom, std::ceil((part->top + height) * 100 - 1e-6) / 100);
    }
}

TemplateObject SaveComponent(const TppComponent &component)
{
    if (const auto *unknown = qobject_cast<const TppUnknown *>(&component))
        return unknown->object;
    TemplateObject object{component.objectName(), component.metaObject()->className()};
    const TppComponent &sample = Sample(component);
    for (const QMetaProperty &property : ComponentProperties(component)) {
        const QString name = PropertyName(property);
        if (component.formulas.contains(name))
            object.properties << std::pair(name, QVariant::fromValue(TemplateFormula{component.formulas[name]}));
        else if (const QVariant value = property.read(&component); value != property.read(&sample))
            object.properties << std::pair(name, TemplateValue(property, value));
    }
    object.properties << component.unknown;
    for (const TppComponent *part : component.Parts<TppComponent>())
        object.objects.push_back(SaveComponent(*part));
    return object;
}
