#pragma once
#include "reports/component.h"

// Properties as their owner reads and types them. A value that begins with "=" is a formula, worked out when the component prints.
QString PropertyText(const TppComponent &component, const QMetaProperty &property);
bool SetPropertyText(TppComponent &component, const QMetaProperty &property, const QString &text);     // false: it cannot be that
// What can be chosen: yes and no, names of a kind, pipelines, fields. None: it is typed.
QStringList PropertyChoices(const TppComponent &component, const QMetaProperty &property);

// The properties of what is selected in the designer. With several components a new value holds for all that have the property.
class PropertyList : public QTreeWidget {
    Q_OBJECT

public:
    explicit PropertyList(QWidget *parent = nullptr);
    void Show(const QList<TppComponent *> &components);
    void Set(const QString &property, const QString &text);
    void Toggle(const QString &property);               // of yes and no; the first component's value counts
    const TppComponent *Component() const { return components_.value(0); }

signals:
    void Edited();

private:
    void EditInDialog(QTreeWidgetItem *item);           // colours, pictures and long texts
    QList<TppComponent *> components_;
};
