#include "reports/propertylist.h"
#include "controls/fields/choicebox.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/paint.h"
#include "controls/richtext/richdocument.h"
#include "controls/style.h"
#include "core/base/convert.h"
#include "core/base/guarded.h"
#include "framework/storedposform.h"
#include "reports/report.h"

namespace {
QMetaProperty FindProperty(const TppComponent &component, const QString &name)
{
    return component.metaObject()->property(component.metaObject()->indexOfProperty(QString(name).replace('.', '_').toLatin1()));
}

// Lists of values as they are typed: "fsBold, fsItalic"
QVariantList SplitValues(const QString &text)
{
    QVariantList values;
    for (const QString &one : text.split(',', Qt::SkipEmptyParts))
        values << one.trimmed();
    return values;
}

class PropertyDelegate : public QStyledItemDelegate {
public:
    explicit PropertyDelegate(PropertyList *list) : QStyledItemDelegate(list), list_(list) {}

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        const TppComponent &component = *list_->Component();
        const QMetaProperty property = FindProperty(component, index.siblingAtColumn(0).data().toString());
        const QStringList choices = PropertyChoices(component, property);
        if (choices.isEmpty())
            return new QLineEdit(parent);
        auto *box = new ChoiceBox(parent);
        box->addItems(choices);
        box->setEditable(true);         // a formula, or a field that is not there yet
        return box;
    }
    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        const QString text = index.data().toString();
        if (auto *box = qobject_cast<QComboBox *>(editor))
            box->setCurrentText(text);
        else
            static_cast<QLineEdit *>(editor)->setText(text);
    }
    void setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const override
    {
        auto *box = qobject_cast<QComboBox *>(editor);
        const QString text = box ? box->currentText() : static_cast<QLineEdit *>(editor)->text();
        const QString name = index.siblingAtColumn(0).data().toString();
        if (text != index.data().toString())
            QMetaObject::invokeMethod(list_, [list = list_, name, text] { guarded(list, [&] { list->Set(name, text); }); }, Qt::QueuedConnection);
    }

private:
    PropertyList *list_;
};

// Bold and the like for what stands in a template.
class RichTextDialog : public TZVStoredPosForm {
public:
    RichTextDialog(QWidget *owner, const QByteArray &rtf)
        : TZVStoredPosForm(owner, "RichTextDialog"), edit(new QTextEdit), document(new RichDocument(edit, &sheet_))
    {
        setWindowTitle(PropertyList::tr("Text"));
        edit->setObjectName("memText");
        edit->setDocument(document);
        if (rtf.startsWith("{\\rtf"))
            document->LoadRTF(rtf);
        else
            document->setPlainText(QString::fromUtf8(rtf));
        QList<ui::Tool> tools;
        const auto tool = [&](const char *name, const QString &caption, const char *icon, auto change) {
            QAction *action = ui::action(name, caption, icon);
            on(action, &QAction::triggered, this, [this, change] {
                QTextCharFormat format;
                change(edit->currentCharFormat().font(), format);
                edit->mergeCurrentCharFormat(format);
            });
            tools << action;
        };
        tool("btnBold", PropertyList::tr("&Bold"), "bold",
             [](const QFont &now, QTextCharFormat &f) { f.setFontWeight(now.bold() ? QFont::Normal : QFont::Bold); });
        tool("btnItalic", PropertyList::tr("&Italic"), "italic", [](const QFont &now, QTextCharFormat &f) { f.setFontItalic(!now.italic()); });
        tool("btnUnderline", PropertyList::tr("&Underline"), "underline", [](const QFont &now, QTextCharFormat &f) { f.setFontUnderline(!now.underline()); });
        setLayout(ui::column(ui::toolBar(tools), edit, ButtonRow({.helpName = nullptr})));
        edit->setFocus();
    }

    QTextEdit *edit;
    RichDocument *document;

private:
    RichStyleSheet sheet_;
};
}

QString PropertyText(const TppComponent &component, const QMetaProperty &property)
{
    if (const QString name = PropertyName(property); component.formulas.contains(name))
        return '=' + component.formulas[name];
    const QVariant value = property.read(&component);
    if (value.metaType() == QMetaType::fromType<ReportFormula>())
        return value.value<ReportFormula>().text;
    if (value.typeId() == QMetaType::QColor)
        return value.value<QColor>().name().toUpper();
    if (value.typeId() == QMetaType::QByteArray)
        return value.toByteArray().isEmpty() ? QString() : PropertyList::tr("%1 bytes").arg(value.toByteArray().size());
    const QVariant written = TemplateValue(property, value);
    if (written.typeId() == QMetaType::QVariantList) {
        QStringList texts;
        for (const QVariant &one : written.toList())
            texts << (one.metaType() == QMetaType::fromType<TemplateWord>() ? one.value<TemplateWord>().text : one.toString());
        return texts.join(", ");
    }
    return written.metaType() == QMetaType::fromType<TemplateWord>() ? written.value<TemplateWord>().text : VarToText(written);
}

bool SetPropertyText(TppComponent &component, const QMetaProperty &property, const QString &text)
{
    const QString name = PropertyName(property);
    if (text.startsWith('=') && property.metaType() != QMetaType::fromType<ReportFormula>()) {
        component.formulas[name] = text.mid(1).trimmed();
        return true;
    }
    bool fits;
    if (property.metaType().id() == QMetaType::QColor)
        fits = QColor(text).isValid() && property.write(&component, QColor(text));
    else if (property.isFlagType())
        fits = SetComponentProperty(component, property, SplitValues(text));
    else if (property.metaType().id() == QMetaType::QVariantList) {
        QVariantList numbers;
        fits = true;
        for (const QVariant &one : SplitValues(text)) {
            bool valid = false;
            numbers << one.toString().toDouble(&valid);
            fits &= valid;
        }
        fits = fits && property.write(&component, numbers);
    } else
        fits = SetComponentProperty(component, property, text);
    if (fits)
        component.formulas.remove(name);
    return fits;
}

QStringList PropertyChoices(const TppComponent &component, const QMetaProperty &property)
{
    QStringList choices;
    const TppReport *report = component.Report();
    const QByteArray name = property.name();
    if (property.metaType().id() == QMetaType::Bool) {
        choices = {"True", "False"};
    } else if (property.isEnumType() && !property.isFlagType()) {
        for (int i = 0; i < property.enumerator().keyCount(); ++i)
            choices << property.enumerator().key(i);
    } else if (report && name == "DataPipeline") {
        choices << QString();
        for (const auto &pipeline : report->Pipelines())
            if (pipeline->visible)
                choices << (pipeline->userName.isEmpty() ? pipeline->name : pipeline->userName);
    } else if (report && (name == "DataField" || name == "GroupBy")) {
        const auto *data = dynamic_cast<const DataSource *>(&component);
        if (const TppDBPipeline *pipeline = data && !data->dataPipeline.isEmpty() ? report->FindPipeline(data->dataPipeline) : report->PipelineOf(&component))
            choices = pipeline->FieldNames();
    } else if (name == "Font_Name") {
        choices = QStringList{QString()} + QFontDatabase::families();
    } else if (name == "DisplayFormat") {
        choices = {"", "date", "time", "datetime", "0", "0.00"};
    }
    return choices;
}

PropertyList::PropertyList(QWidget *parent) : QTreeWidget(parent)
{
    setObjectName("lvProperties");
    setColumnCount(2);
    setHeaderLabels({tr("Property"), tr("Value")});
    setRootIsDecorated(false);
    setAlternatingRowColors(true);
    setItemDelegateForColumn(1, new PropertyDelegate(this));
    setEditTriggers(NoEditTriggers);
    const auto edit = [this](QTreeWidgetItem *item) { item->data(1, Qt::UserRole).toBool() ? EditInDialog(item) : editItem(item, 1); };
    on(this, &QTreeWidget::itemActivated, this, edit);
    on(this, &QTreeWidget::itemClicked, this, [edit](QTreeWidgetItem *item, int column) {
        if (column == 1 && !item->data(1, Qt::UserRole).toBool())
            edit(item);
    });
}

void PropertyList::Show(const QList<TppComponent *> &components)
{
    const QString current = currentItem() ? currentItem()->text(0) : QString();
    components_ = components;
    clear();
    if (components.isEmpty())
        return;
    for (const QMetaProperty &property : ComponentProperties(*components.first())) {
        auto *item = new QTreeWidgetItem(this, {PropertyName(property), PropertyText(*components.first(), property)});
        item->setToolTip(1, HintText(item->text(1)));
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        const int type = property.metaType().id();
        const bool isLong = type == QMetaType::QByteArray || type == QMetaType::QColor || item->text(0) == "Lines";
        item->setData(1, Qt::UserRole, isLong);
        if (type == QMetaType::QColor) {
            QPixmap patch(12, 12);
            patch.fill(property.read(components.first()).value<QColor>());
            item->setIcon(1, patch);
        }
        if (item->text(0) == current)
            setCurrentItem(item);
    }
    resizeColumnToContents(0);
}

void PropertyList::Set(const QString &name, const QString &text)
{
    bool fits = false;
    for (TppComponent *component : std::as_const(components_))
        if (const QMetaProperty property = FindProperty(*component, name); property.isValid())
            fits |= SetPropertyText(*component, property, text);
    if (!fits)
        MessageDlgDefault(tr("\"%1\" is no value for %2.").arg(text, name), mtError, mbOK);
    emit Edited();
}

void PropertyList::Toggle(const QString &name)
{
    if (Component())
        Set(name, FindProperty(*Component(), name).read(Component()).toBool() ? "False" : "True");
}

void PropertyList::EditInDialog(QTreeWidgetItem *item)
{
    const QMetaProperty property = FindProperty(*Component(), item->text(0));
    QVariant value = property.read(Component());
    if (value.typeId() == QMetaType::QColor) {
        const QColor color = QColorDialog::getColor(value.value<QColor>(), this);
        return color.isValid() ? Set(item->text(0), color.name()) : void();
    }
    if (item->text(0) == "Lines") {
        bool ok = false;
        const QString text = QInputDialog::getMultiLineText(this, tr("Text"), tr("Text:"), value.toString(), &ok);
        if (!ok)
            return;
        value = text;
    } else if (item->text(0) == "RichText") {
        RichTextDialog dialog(this, value.toByteArray());
        if (dialog.ShowModal() != mrOk)
            return;
        value = dialog.document->SaveRTF();
    } else {
        const QString name = QFileDialog::getOpenFileName(this, {}, {}, tr("Pictures (*.png *.jpg *.jpeg *.bmp)"));
        if (name.isEmpty())
            return;
        value = LoadPicture(name);
        ReadImageFile(value.toByteArray());             // refuses what would not be printed
    }
    for (TppComponent *component : std::as_const(components_))
        if (const QMetaProperty same = FindProperty(*component, item->text(0)); same.isValid()) {
            same.write(component, value);
            component->formulas.remove(item->text(0));
        }
    emit Edited();
}
