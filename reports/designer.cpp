#include "reports/designer.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/session/framedata.h"
#include "reports/designcanvas.h"
#include "reports/designdialogs.h"
#include "reports/preview.h"
#include "reports/propertylist.h"

namespace {
constexpr char clipboardFormat[] = "application/x-zrk-template";

// The property that a user changes most, for the line above the page.
QString MainProperty(const TppComponent &component)
{
    if (qobject_cast<const TppReport *>(&component))
        return "UserName";
    for (const char *name : {"Caption", "DataField", "GroupBy", "Text", "Lines", "Data", "DataPipeline", "Style"})
        if (component.metaObject()->indexOfProperty(name) >= 0)
            return name;
    return {};
}
}

TppDesigner::TppDesigner(TppReport &report, const QString &caption, bool withFillable)
    : TZVStoredPosForm(nullptr, "Designer"), report_(report), canvas_(new DesignCanvas(report)), properties_(new PropertyList),
      tbsPages_(new QTabBar), edtMain_(new QLineEdit),
      treePalette_(new QTreeWidget)
{
    setWindowTitle(caption);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    if (!PositionRestored()) {
        setGeometry(screen()->availableGeometry());     // where there is no window manager, nobody maximizes it
        setWindowState(Qt::WindowMaximized);
    }
    if (report.Parts<TppBand>().isEmpty())
        for (const auto kind : {TppBand::bkHeader, TppBand::bkDetail, TppBand::bkFooter}) {
            auto *band = static_cast<TppBand *>(Make("TppBand"));
            band->setParent(&report);
            band->kind = kind;
            band->height = report.units == TppReport::utMillimeters ? 15 : 60;
        }

    tbsPages_->setObjectName("tbsPages");
    tbsPages_->setExpanding(false);
    edtMain_->setObjectName("edtMain");
    auto *area = new QScrollArea;
    area->setWidget(canvas_);
    area->setFrameShape(QFrame::NoFrame);
    area->setBackgroundRole(QPalette::Mid);
    auto *page = new QWidget;
    page->setLayout(ui::areas(edtMain_, tbsPages_, area));
    auto *split = new QSplitter;
    split->addWidget(MakePalette(withFillable));
    split->addWidget(page);
    split->addWidget(properties_);
    split->setStretchFactor(1, 1);
    split->setSizes({220, 700, 300});
    AddActions();
    static_cast<QBoxLayout *>(layout())->addWidget(split, 1);

    on(canvas_, &DesignCanvas::SelectionChanged, this, &TppDesigner::ShowSelection);
    on(canvas_, &DesignCanvas::Edited, this, &TppDesigner::Noted);
    on(canvas_, &QWidget::customContextMenuRequested, this, [this](const QPoint &at) {
        if (!canvas_->Selection().isEmpty())
            MakeMenu(canvas_->Selection().first())->popup(canvas_->mapToGlobal(at));
    });
    on(properties_, &PropertyList::Edited, this, &TppDesigner::Noted);
    on(edtMain_, &QLineEdit::editingFinished, this, &TppDesigner::TakeTyped);
    on(tbsPages_, &QTabBar::tabBarClicked, this, [this](int tab) { canvas_->SetOwner(tbsPages_->tabData(tab).value<TppComponent *>()); });
    history_ = {report.SaveTemplate()};
    canvas_->Rearrange();
    ShowPages(&report);
    canvas_->Select({&report});
    canvas_->setFocus();
}

// The palette: components, bands, and the fields of all rows that this report gets. A click chooses what the next click on the page
// places; Enter or a double click places it at once.
QWidget *TppDesigner::MakePalette(bool withFillable)
{
    treePalette_->setObjectName("treePalette");
    treePalette_->setHeaderHidden(true);
    const auto page = [this](const QString &caption) {
        auto *item = new QTreeWidgetItem(treePalette_, {caption});
        item->setExpanded(true);
        return item;
    };
    const auto add = [](QTreeWidgetItem *parent, const QString &caption, const QVariant &what) { (new QTreeWidgetItem(parent, {caption}))->setData(0, Qt::UserRole, what); };
    QTreeWidgetItem *standard = page(tr("Standard Components"));
    add(standard, tr("Label"), "TppLabel");
    add(standard, tr("Memo"), withFillable ? "TZVppMemo" : "TppMemo");
    const std::pair<QString, const char *> plain[] = {{tr("RichText"), "TppRichText"}, {tr("Variable"), "TppVariable"},
                                                      {tr("Image"), "TppImage"}, {tr("Shape"), "TppShape"},
                                                      {tr("Line"), "TppLine"}, {tr("BarCode"), "TppBarCode"},
                                                      {tr("CheckBox"), "TmyCheckBox"}, {tr("SubReport"), "TppSubReport"}};
    for (const auto &[caption, name] : plain)
        add(standard, caption, name);
    const std::pair<QString, const char *> fillable[] = {{tr("Edit"), "TZVppEdit"}, {tr("Date"), "TZVppDate"},
                                                         {tr("Fixed Memo"), "TZVppFixMemo"}, {tr("Diagnospicker"), "TZVppDiagnose"}};
    if (withFillable)
        for (const auto &[caption, name] : fillable)
            add(standard, caption, name);
    QTreeWidgetItem *data = page(tr("Data Components"));
    const std::pair<QString, const char *> bound[] = {{tr("DBText"), "TppDBText"}, {tr("DBMemo"), "TppDBMemo"},
                                                      {tr("DBRichText"), "TppDBRichText"}, {tr("DBImage"), "TppDBImage"},
                                                      {tr("DBCheckBox"), "TmyDBCheckBox"}, {tr("Column"), "TppColumn"}, {tr("Card line"), "TppCardLine"}};
    for (const auto &[caption, name] : bound)
        add(data, caption, name);
    QTreeWidgetItem *bands = page(tr("Bands"));
    const QString captions[] = {tr("Title"), tr("Header"), tr("Group header"), tr("Detail"), tr("Group footer"), tr("Footer"), tr("Summary")};
    for (int kind = 0; kind < int(std::size(captions)); ++kind)
        add(bands, captions[kind], kind);
    for (const auto &pipeline : report_.Pipelines()) {
        if (!pipeline->visible)
            continue;
        QTreeWidgetItem *fields = page(pipeline->userName.isEmpty() ? pipeline->name : pipeline->userName);
        fields->setExpanded(pipeline.get() == report_.mainPipeline);
        for (const QString &field : pipeline->FieldNames())
            add(fields, field, QStringList{pipeline.get() == report_.mainPipeline ? QString() : fields->text(0), field});
    }

    const auto take = [this](QTreeWidgetItem *item, bool atOnce) {
        const QVariant what = item->data(0, Qt::UserRole);
        if (what.typeId() == QMetaType::Int) {
            if (!atOnce)
                return;
            auto *band = static_cast<TppBand *>(Make("TppBand"));
            band->kind = TppBand::BandKind(what.toInt());
            band->height = report_.units == TppReport::utMillimeters ? 10 : 40;
            band->setParent(canvas_->Owner());
            canvas_->Rearrange();
            canvas_->Select({band});
            Noted();
        } else if (what.typeId() == QMetaType::QStringList) {
            Place([this, names = what.toStringList()] {
                auto *text = static_cast<TppDBText *>(Make("TppDBText"));
                text->dataPipeline = names[0];
                text->dataField = names[1];
                return text;
            }, atOnce);
        } else if (what.isValid()) {
            Place([this, name = what.toString()] { return Make(name); }, atOnce);
        }
    };
    on(treePalette_, &QTreeWidget::itemClicked, this, [take](QTreeWidgetItem *item) { take(item, false); });
    on(treePalette_, &QTreeWidget::itemActivated, this, [take](QTreeWidgetItem *item) { take(item, true); });
    return treePalette_;
}

void TppDesigner::AddActions()
{
    QList<ui::Tool> tools;
    const auto add = [&](const char *name, const QString &caption, const char *icon, const QKeySequence &keys, auto handler) {
        QAction *action = ui::action(name, caption, icon);
        action->setShortcut(keys);
        on(action, &QAction::triggered, this, [this, handler] {
            TakeTyped();
            handler();
        });
        tools << action;
        return action;
    };
    undo_ = add("btnUndo", tr("&Undo"), "undo", QKeySequence::Undo, [this] { Restore(step_ - 1); });
    redo_ = add("btnRedo", tr("&Redo"), "redo", QKeySequence("Ctrl+Y"), [this] { Restore(step_ + 1); });
    tools << nullptr;
    add("btnCut", tr("Cu&t"), "cut", {}, [this] { Copy(); Delete(); });
    add("btnCopy", tr("&Copy"), "copy", {}, [this] { Copy(); });
    add("btnPaste", tr("&Paste"), "paste", {}, [this] { Paste(); });
    add("btnDelete", tr("De&lete"), "delete", {}, [this] { Delete(); });
    tools << nullptr;
    add("btnBold", tr("&Bold"), "bold", QKeySequence::Bold, [this] { SetStyle(TppTextual::fsBold); });
    add("btnItalic", tr("&Italic"), "italic", QKeySequence::Italic, [this] { SetStyle(TppTextual::fsItalic); });
    tools << nullptr;
    add("btnPreview", tr("Pre&view"), "view", {}, [this] { Preview(); });
    add("btnClose", tr("Cl&ose"), "close", {}, [this] { close(); });
    setLayout(ui::areas(ui::toolBar(tools)));
}

// A name that no other component has.
TppComponent *TppDesigner::Make(const QString &className) const
{
    static const QRegularExpression prefix("^(Tpp|TZVpp|Tmy)");
    TppComponent *component = MakeComponent(className);
    const QString name = QString(className).remove(prefix);
    int number = 1;
    while (report_.findChild<TppComponent *>(name + QString::number(number)))
        ++number;
    component->setObjectName(name + QString::number(number));
    if (auto *label = qobject_cast<TppLabel *>(component))
        label->SetText(component->objectName());
    const double unit = 100 * unitsPerPixel / report_.UnitScale();        // a hundred pixels
    if (qobject_cast<TppTextual *>(component) || qobject_cast<TppCustomRichText *>(component) || qobject_cast<TppLine *>(component)
        || qobject_cast<TppSubReport *>(component))
        component->width = std::round(unit);
    if (qobject_cast<TppShape *>(component) || qobject_cast<TppCustomImage *>(component) || qobject_cast<TppCustomBarCode *>(component)) {
        component->width = std::round(unit);
        component->height = std::round(unit / 2);
    }
    if (auto *captioned = qobject_cast<TppCaptioned *>(component)) {
        captioned->caption = component->objectName();
        component->width *= qobject_cast<TppCardLine *>(component) ? 4 : 1;
    }
    if (auto *image = qobject_cast<TppCustomImage *>(component))
        image->stretch = image->keepAspect = true;      // a photo is larger than its place
    if (qobject_cast<TppSubReport *>(component)) {
        auto *band = new TppBand;
        band->setObjectName(component->objectName() + "Detail");
        band->height = std::round(unit / 2);
        band->setParent(component);
        component->height = std::round(unit / 5);
    }
    return component;
}

void TppDesigner::Place(std::function<TppComponent *()> make, bool atOnce)
{
    canvas_->PlaceNext(atOnce ? nullptr : make);
    if (TppBand *band = canvas_->CurrentBand(); atOnce && band) {
        canvas_->Place(make(), band, {});
        canvas_->setFocus();
    }
}

// Changes

// What stands in the fields and was not left with Enter or Tab: tool buttons and the window's own do not take the focus away.
void TppDesigner::TakeTyped()
{
    if (edtMain_->isModified() && properties_->Component()) {
        edtMain_->setModified(false);
        properties_->Set(MainProperty(*properties_->Component()), edtMain_->text());
    }
}

void TppDesigner::done(int result)
{
    guarded(this, [this] {
        if (QWidget *field = focusWidget())
            field->clearFocus();
        QCoreApplication::sendPostedEvents(properties_, QEvent::MetaCall);
        TakeTyped();
    });
    TZVStoredPosForm::done(result);
}

void TppDesigner::Noted()
{
    const QByteArray now = report_.SaveTemplate();
    if (now != history_[step_]) {
        history_.resize(step_ + 1);
        history_ << now;
        ++step_;
    }
    canvas_->Rearrange();
    ShowPages(canvas_->Owner());
    ShowSelection();
}

void TppDesigner::Restore(int step)
{
    QStringList names{canvas_->Owner()->objectName()};
    for (const TppComponent *component : canvas_->Selection())
        names << component->objectName();
    step_ = step;
    report_.LoadTemplate(history_[step]);
    const auto find = [this](const QString &name) { return name == report_.objectName() ? &report_ : report_.findChild<TppComponent *>(name); };
    TppComponent *owner = find(names.takeFirst());
    canvas_->SetOwner(owner ? owner : &report_);
    QList<TppComponent *> selected;
    for (const QString &name : names)
        if (TppComponent *component = find(name))
            selected << component;
    ShowPages(canvas_->Owner());
    canvas_->Select(selected.isEmpty() ? QList<TppComponent *>{canvas_->Owner()} : selected);
}

void TppDesigner::ShowSelection()
{
    properties_->Show(canvas_->Selection());
    undo_->setEnabled(step_ > 0);
    redo_->setEnabled(step_ + 1 < history_.size());
    const TppComponent *component = properties_->Component();
    const QString name = component ? MainProperty(*component) : QString();
    edtMain_->setEnabled(!name.isEmpty());
    edtMain_->setPlaceholderText(name);
    edtMain_->setText(name.isEmpty() ? QString() : PropertyText(*component, component->metaObject()->property(component->metaObject()->indexOfProperty(name.toLatin1()))));
}

// A tab for the report and one for each subreport in it.
void TppDesigner::ShowPages(TppComponent *owner)
{
    const QSignalBlocker quiet(tbsPages_);
    while (tbsPages_->count())
        tbsPages_->removeTab(0);
    QList<TppComponent *> owners{&report_};
    for (TppSubReport *subReport : report_.findChildren<TppSubReport *>())
        owners << subReport;
    for (TppComponent *one : owners) {
        const int tab = tbsPages_->addTab(one == &report_ ? tr("Main") : one->GetUserName());
        tbsPages_->setTabData(tab, QVariant::fromValue(one));
        if (one == owner)
            tbsPages_->setCurrentIndex(tab);
    }
    tbsPages_->setVisible(owners.size() > 1);
    tbsPages_->updateGeometry();        // before it is shown, Qt keeps the height that it had without tabs
}

void TppDesigner::Copy()
{
    TemplateObject all{"Copied", "TppBand"};
    for (const TppComponent *component : canvas_->Selection())
        if (component != canvas_->Owner())
            all.objects.push_back(SaveComponent(*component));
    if (all.objects.empty())
        return;
    auto *data = new QMimeData;
    data->setData(clipboardFormat, WriteTemplate(all));
    QGuiApplication::clipboard()->setMimeData(data);
}

void TppDesigner::Paste()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    TppBand *band = canvas_->CurrentBand();
    if (!data->hasFormat(clipboardFormat) || !band)
        return;
    TppBand copied;
    LoadComponent(copied, ReadTemplate(data->data(clipboardFormat)));
    QList<TppComponent *> pasted;
    for (TppComponent *component : copied.Parts<TppComponent>()) {
        const bool isBand = qobject_cast<TppBand *>(component);
        QList<TppComponent *> renamed = component->findChildren<TppComponent *>();
        for (TppComponent *one : renamed << component)
            if (report_.findChild<TppComponent *>(one->objectName())) {
                const std::unique_ptr<TppComponent> fresh(Make(one->metaObject()->className()));
                one->setObjectName(fresh->objectName());
                one->userName.clear();      // a filled form stores its values under these names, so no two fields may share one
            }
        component->setParent(isBand ? canvas_->Owner() : band);
        pasted << component;
    }
    canvas_->Select(pasted);
    Noted();
}

void TppDesigner::Delete()
{
    const QList<TppComponent *> selected = canvas_->Selection();
    if (selected.isEmpty() || selected.contains(canvas_->Owner()))
        return;
    TppComponent *band = canvas_->CurrentBand();
    canvas_->Select({selected.contains(band) ? canvas_->Owner() : band});
    qDeleteAll(selected);
    Noted();
}

void TppDesigner::Stack(bool front)
{
    for (TppComponent *component : canvas_->Selection()) {
        QObject *parent = component->parent();
        const QList<TppComponent *> others = static_cast<TppComponent *>(parent)->Parts<TppComponent>();
        for (TppComponent *other : front ? QList<TppComponent *>{component} : others)        // the last one covers the others
            if (front || other != component) {
                other->setParent(nullptr);
                other->setParent(parent);
            }
    }
    Noted();
}

void TppDesigner::SetStyle(TppTextual::FontStyle style)
{
    const auto *first = qobject_cast<TppTextual *>(canvas_->Selection().value(0));
    if (!first)
        return;
    const bool on = !first->fontStyle.testFlag(style);
    for (TppComponent *component : canvas_->Selection())
        if (auto *text = qobject_cast<TppTextual *>(component))
            text->fontStyle.setFlag(style, on);
    Noted();
}

void TppDesigner::Preview()
{
    TfrmPreviewContainer window(this);
    QStringList cut;
    {
        const WaitCursor wait;
        report_.Start();
        for (int page = 1; page <= report_.PageCount(); ++page)
            if (page <= 10 || page == report_.PageCount())      // a long list has nothing new in between
                cut += report_.GetPage(page).cut;
        cut.removeDuplicates();
        window.ZVPreview1->SetReport(&report_);
    }
    if (const QString missing = MissingText(report_.Faults(), cut); !missing.isEmpty())
        MessageDlgDefault(missing, mtWarning, mbOK);
    window.ShowModal();
}

// Pop-up menus

QMenu *TppDesigner::MakeMenu(TppComponent *component)
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const char *name, const QString &caption, auto handler) {
        QAction *action = menu->addAction(caption);
        action->setObjectName(name);
        on(action, &QAction::triggered, this, handler);
        return action;
    };
    const auto toggle = [&](const char *property, const QString &caption) {
        const QMetaProperty found = component->metaObject()->property(component->metaObject()->indexOfProperty(property));
        if (!found.isValid())
            return;
        QAction *action = add(property, caption, [this, property] { properties_->Toggle(property); });
        action->setCheckable(true);
        action->setChecked(found.read(component).toBool());
    };
    if (component != canvas_->Owner() && !qobject_cast<TppBand *>(component)) {
        add("BringToFront", tr("Bring to front"), [this] { Stack(true); });
        add("SendToBack", tr("Send to back"), [this] { Stack(false); });
        menu->addSeparator();
    }
    // An input field has the size that the form gives it.
    const bool isInput = qobject_cast<TZVppEdit *>(component) || qobject_cast<TZVppDate *>(component) || qobject_cast<TZVppDiagnose *>(component);
    if (qobject_cast<TmyCheckBox *>(component))
        toggle("Checked", tr("Checked"));
    if (!isInput) {
        toggle("AutoSize", tr("AutoSize"));
        toggle("WordWrap", tr("WordWrap"));
    }
    toggle("Stretch", tr("Stretch"));
    toggle("ReprintOnOverFlow", tr("ReprintOnOverFlow"));
    toggle("ShiftWithParent", tr("ShiftWithParent"));
    toggle("Transparent", tr("Transparent"));
    toggle("Visible", tr("Visible"));
    if (isInput || qobject_cast<TZVppMemo *>(component) || qobject_cast<TZVppFixMemo *>(component) || qobject_cast<TmyCheckBox *>(component))
        add("TabOrder", tr("Tab order..."), [this] { EditTabOrder(); });
    if (auto *edit = qobject_cast<TZVppEdit *>(component))
        add("EditMask", tr("Edit mask..."), [this, edit] {
            if (EditMask(this, edit->mask))
                Noted();
        });
    if (auto *box = qobject_cast<TmyDBCheckBox *>(component))
        add("Settings", tr("Settings..."), [this, box] { EditCheckBox(box); });
    return menu;
}

void TppDesigner::EditTabOrder()
{
    TZVTabOrder dialog(this, FillableComponents(*canvas_->Owner()), canvas_->Selection().value(0));
    dialog.onSelect = [this](TppComponent *component) { canvas_->Select({component}); };
    if (dialog.ShowModal() == mrOk) {
        const QList<TppComponent *> order = dialog.Order();
        for (int i = 0; i < order.size(); ++i)
            order[i]->tag = i + 1;
    }
    Noted();
}

void TppDesigner::EditCheckBox(TmyDBCheckBox *box)
{
    TfrmChkDlg dialog(this);
    dialog.cbxCheckStyle->setCurrentIndex(box->style);
    dialog.edtBooleanTrue->setText(box->booleanTrue);
    dialog.edtBooleanFalse->setText(box->booleanFalse);
    if (dialog.ShowModal() != mrOk)
        return;
    box->style = TmyCustomCheckBox::TmyCheckStyleType(dialog.cbxCheckStyle->currentIndex());
    box->booleanTrue = dialog.edtBooleanTrue->text();
    box->booleanFalse = dialog.edtBooleanFalse->text();
    Noted();
}

// While a text is typed these keys belong to it.
void TppDesigner::keyPressEvent(QKeyEvent *event)
{
    const bool onPage = canvas_->hasFocus();
    const auto run = [&](auto work) { guarded(this, work); };
    if (onPage && event->matches(QKeySequence::Delete))
        run([&] { Delete(); });
    else if (onPage && event->matches(QKeySequence::Copy))
        run([&] { Copy(); });
    else if (onPage && event->matches(QKeySequence::Paste))
        run([&] { Paste(); });
    else if (onPage && event->matches(QKeySequence::Cut))
        run([&] { Copy(); Delete(); });
    else if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)       // Enter ends a typed value, not the designer
        TZVStoredPosForm::keyPressEvent(event);
}
