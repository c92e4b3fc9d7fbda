#include "modules/planner/overview/resourceselect.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/style.h"

namespace {
template<class W> W *Named(const char *name)
{
    auto *widget = new W;
    widget->setObjectName(name);
    return widget;
}

QLabel *CaptionFor(const QString &caption, QWidget *field)
{
    auto *label = new QLabel(caption);
    label->setBuddy(field);
    return label;
}

void Fill(QWidget *panel, QLayout *layout)
{
    panel->setLayout(layout);
    layout->setContentsMargins({});
}

void AddEntry(QListWidget *list, const TzvPlannerResource *resource)
{
    new QListWidgetItem(Icon(resource->IsRoom() ? "house" : "user"), resource->name, list);
}

QList<int> SelectedRows(const QListWidget *list)
{
    QList<int> rows;
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->isSelected())
            rows << row;
    return rows;
}
}

TFrmZvResourceSelect::TFrmZvResourceSelect(QWidget *parent, Qt::Orientation lists)
    : QWidget(parent), cmbUnits(Named<ChoiceBox>("cmbUnits")), cxLstAvailResources(Named<QListWidget>("cxLstAvailResources")),
      lstSelectedResources(Named<QListWidget>("lstSelectedResources")), btnSelect(ui::button("btnSelect", ">")),
      btnUnselect(ui::button("btnUnselect", "<")), btnUnselectAll(ui::button("btnUnselectAll", tr("&Unselect all"))),
      pnlUnits(Named<QWidget>("pnlUnits")), pnlSelected(Named<QWidget>("pnlSelected"))
{
    using namespace ui;
    setObjectName("FrmZvResourceSelect");
    cmbUnits->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    lstSelectedResources->setSelectionMode(QAbstractItemView::ExtendedSelection);
    Fill(pnlUnits, column(CaptionFor(tr("U&nits"), cmbUnits), cmbUnits));
    QLayout *offered = column(CaptionFor(tr("&Resources"), cxLstAvailResources), cxLstAvailResources);
    QLayout *chosen = column(CaptionFor(tr("&Selected resources"), lstSelectedResources), lstSelectedResources);
    for (QPushButton *arrow : {btnSelect, btnUnselect})
        arrow->setFixedWidth(arrow->sizeHint().height() * 3 / 2);
    if (lists == Qt::Horizontal) {
        chosen->addWidget(btnUnselectAll);
        Fill(pnlSelected, row(column(stretch(), btnSelect, btnUnselect, stretch()), chosen));
        Fill(this, column(pnlUnits, row(offered, pnlSelected)));
    } else {
        Fill(pnlSelected, column(row(btnSelect, btnUnselect, btnUnselectAll), chosen));
        Fill(this, column(pnlUnits, offered, pnlSelected));
    }

    QAction *const select = action("Select1", tr("Select")), *const remove = action("Delete1", tr("Delete"));
    for (QAction *entry : {select, remove}) {
        entry->setParent(this);
        lstSelectedResources->addAction(entry);
    }
    lstSelectedResources->setContextMenuPolicy(Qt::ActionsContextMenu);
    using Me = TFrmZvResourceSelect;
    on(select, &QAction::triggered, this, &Me::SelectHighlighted);
    on(remove, &QAction::triggered, this, &Me::UnselectHighlighted);
    on(btnSelect, &QPushButton::clicked, this, &Me::SelectHighlighted);
    on(btnUnselect, &QPushButton::clicked, this, &Me::UnselectHighlighted);
    on(btnUnselectAll, &QPushButton::clicked, this, [this] {
        lstSelectedResources->selectAll();
        UnselectHighlighted();
    });
    on(cmbUnits, &QComboBox::activated, this, &Me::UnitChosen);
    on(cxLstAvailResources, &QListWidget::itemChanged, this, [this](QListWidgetItem *entry) {
        boxClicked_ = true;
        Choose(available_[cxLstAvailResources->row(entry)], entry->checkState() != Qt::Unchecked);
    });
    on(cxLstAvailResources, &QListWidget::itemPressed, this, [this] { boxClicked_ = false; });
    on(cxLstAvailResources, &QListWidget::itemClicked, this, [this](QListWidgetItem *entry) {
        lstSelectedResources->clearSelection();
        if (selectOnClick && !boxClicked_)
            Choose(available_[cxLstAvailResources->row(entry)], true);
    });
    on(cxLstAvailResources, &QListWidget::itemDoubleClicked, this, [this] {
        if (!boxClicked_ && !selectOnClick)
            SelectHighlighted();
    });
    on(lstSelectedResources, &QListWidget::itemClicked, cxLstAvailResources, &QListWidget::clearSelection);
    for (QListWidget *list : {cxLstAvailResources, lstSelectedResources}) {
        on(list, &QListWidget::itemSelectionChanged, this, &Me::UpdateButtons);
        list->installEventFilter(this);
    }
    UpdateButtons();
}

void TFrmZvResourceSelect::SetShowChecks(bool show)
{
    showChecks_ = show;
    pnlSelected->setHidden(show);
    ShowChoices();
}

void TFrmZvResourceSelect::SetShowUnits(bool show) { pnlUnits->setHidden(!show); }

void TFrmZvResourceSelect::Start()
{
    if (OnFillUnits) {
        cmbUnits->clear();
        OnFillUnits(cmbUnits);
    }
    if (cmbUnits->count() > 0) {
        cmbUnits->setCurrentIndex(std::max(0, cmbUnits->findData(selectedUnitID.value)));
        UnitChosen();
    }
    if (cxLstAvailResources->selectedItems().isEmpty())
        cxLstAvailResources->setCurrentRow(0);
}

void TFrmZvResourceSelect::UnitChosen()
{
    selectedUnitID = UnitID(cmbUnits->currentIndex() < 0 ? -1 : cmbUnits->currentData().toInt());
    if (OnUnitSelected)
        OnUnitSelected(this);
}

void TFrmZvResourceSelect::ClearAvailable()
{
    cxLstAvailResources->clear();
    available_.clear();
}

void TFrmZvResourceSelect::AddAvailableResource(const TzvPlannerResource *resource, bool clearFirst)
{
    if (clearFirst)
        ClearAvailable();
    if (!resource || std::ranges::count(available_, resource->id, &TzvPlannerResource::id))
        return;
    available_ << resource;
    AddEntry(cxLstAvailResources, resource);
    ShowChoices();
    if (IsSelected(resource))
        cxLstAvailResources->setCurrentRow(int(available_.size()) - 1);
}

void TFrmZvResourceSelect::SelectResource(const TzvPlannerResource *resource)
{
    if (!resource || IsSelected(resource))
        return;
    if (!multiSelect)
        ClearAll();
    selected_ << resource;
    AddEntry(lstSelectedResources, resource);
    ShowChoices();
}

void TFrmZvResourceSelect::UnselectResource(const TzvPlannerResource *resource)
{
    if (const int row = int(selected_.indexOf(resource)); row >= 0) {
        selected_.removeAt(row);
        delete lstSelectedResources->item(row);
        ShowChoices();
    }
}

void TFrmZvResourceSelect::ClearAll()
{
    selected_.clear();
    lstSelectedResources->clear();
    ShowChoices();
}

void TFrmZvResourceSelect::Choose(const TzvPlannerResource *resource, bool chosen)
{
    if (chosen == IsSelected(resource))
        return;
    if (chosen) {
        SelectResource(resource);
        emit OnResourceSelected(resource);
    } else {
        UnselectResource(resource);
        emit OnResourceUnselected(resource);
    }
}

void TFrmZvResourceSelect::SelectHighlighted()
{
    for (const int row : SelectedRows(cxLstAvailResources))
        Choose(available_[row], !IsSelected(available_[row]));
}

void TFrmZvResourceSelect::UnselectHighlighted()
{
    const QList<int> rows = SelectedRows(lstSelectedResources);
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        Choose(selected_[*row], false);
    if (!rows.isEmpty())
        lstSelectedResources->setCurrentRow(std::min(rows.first(), lstSelectedResources->count() - 1), QItemSelectionModel::ClearAndSelect);
}

void TFrmZvResourceSelect::ShowChoices()
{
    const QSignalBlocker quiet(cxLstAvailResources);
    for (int row = 0; row < available_.size(); ++row) {
        const bool chosen = IsSelected(available_[row]);
        QListWidgetItem *entry = cxLstAvailResources->item(row);
        if (showChecks_ || entry->data(Qt::CheckStateRole).isValid())
            entry->setData(Qt::CheckStateRole, showChecks_ ? QVariant(chosen ? Qt::Checked : Qt::Unchecked) : QVariant());
        entry->setData(Qt::ForegroundRole, chosen && !showChecks_ && !selectOnClick ? QVariant(Look().quiet) : QVariant());
    }
    UpdateButtons();
}

void TFrmZvResourceSelect::UpdateButtons()
{
    const TzvPlannerResource *highlighted = available_.value(SelectedRows(cxLstAvailResources).value(0, -1));
    btnSelect->setEnabled(highlighted && !IsSelected(highlighted));
    btnUnselect->setEnabled(!lstSelectedResources->selectedItems().isEmpty());
    btnUnselectAll->setEnabled(!selected_.isEmpty());
    cmbUnits->setEnabled(!oneUnitOnly || selected_.isEmpty());
}

bool TFrmZvResourceSelect::eventFilter(QObject *watched, QEvent *event)
{
    const bool offered = watched == cxLstAvailResources;
    if (event->type() == QEvent::FocusIn && offered && static_cast<QFocusEvent *>(event)->reason() != Qt::MouseFocusReason)
        cxLstAvailResources->setCurrentRow(std::max(0, cxLstAvailResources->currentRow()), QItemSelectionModel::ClearAndSelect);
    if (event->type() != QEvent::KeyPress)
        return false;
    const int key = static_cast<QKeyEvent *>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != (offered ? Qt::Key_Insert : Qt::Key_Delete))
        return false;
    guarded(this, [&] { offered ? SelectHighlighted() : UnselectHighlighted(); });
    return true;
}

TfrmSelectResources::TfrmSelectResources(QWidget *owner) : TZVStoredPosForm(owner, "frmSelectResources"), Frame(new TFrmZvResourceSelect)
{
    setWindowTitle(tr("Appointment participants"));
    helpContext = HelpContext(116018);
    setLayout(ui::column(Frame, ButtonRow()));
}

void TfrmSelectResources::showEvent(QShowEvent *event)
{
    TZVStoredPosForm::showEvent(event);
    if (!event->spontaneous())
        guarded(this, [this] { Frame->Start(); });
}
