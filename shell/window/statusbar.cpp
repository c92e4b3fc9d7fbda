#include "shell/window/statusbar.h"
#include "controls/imagelists.h"
#include "controls/paint.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/facade/frameset.h"
#include "core/session/codenumber.h"
#include "core/session/party.h"
#include "frames/casebookcommands.h"
#include "framework/container.h"
#include "framework/macrodialogs.h"
#include "shell/window/actions.h"
#include "shell/window/commands.h"
#include "shell/window/containers.h"
#include "shell/window/window.h"

class StatusPanel : public QAbstractButton {
public:
    StatusPanel(int index, int width) : icon_(index < 5 ? ImageModule2().cxMain_StatusBar16.Get(index) : QIcon()), width_(width)
    {
        setObjectName(QString("Panel%1").arg(index));
        setFont(TextFont(TextStyle::Small));
        setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred);
        SetHasArrow(false);
    }

    // Not the button's own text: an "&" in the name of a unit would become a shortcut.
    void SetText(const QString &text)
    {
        text_ = text;
        setAccessibleName(text);
        updateGeometry();
        update();
    }
    const QString &GetText() const { return text_; }
    void SetHasArrow(bool on)               // without one a click does nothing
    {
        hasArrow_ = on;
        setFocusPolicy(on ? Qt::TabFocus : Qt::NoFocus);
        setAttribute(Qt::WA_Hover, on);
        update();
    }

    QSize sizeHint() const override
    {
        return {std::max(width_, textLeft + fontMetrics().horizontalAdvance(text_) + 6 + (hasArrow_ ? arrow : 0)), 23};
    }
    QSize minimumSizeHint() const override { return {std::min(width_, 60), 23}; }

protected:
    bool event(QEvent *e) override
    {
        if (e->type() != QEvent::ToolTip || width() >= sizeHint().width())
            return QAbstractButton::event(e);
        QToolTip::showText(static_cast<QHelpEvent *>(e)->globalPos(), HintText(text_), this);
        return true;
    }
    void paintEvent(QPaintEvent *) override
    {
        const ColourScheme &look = Look();
        QPainter painter(this);
        if (hasArrow_ && (underMouse() || isDown()))
            PaintBox(&painter, rect().adjusted(1, 1, -2, -1), look.idleSelection, {});
        icon_.paint(&painter, 7, (height() - 16) / 2, 16, 16);
        const QRect area = rect().adjusted(textLeft, 0, hasArrow_ ? -arrow : -4, 0);
        painter.setPen(look.text);
        painter.drawText(area, Qt::AlignLeft | Qt::AlignVCenter, fontMetrics().elidedText(text_, Qt::ElideRight, area.width()));
        if (hasArrow_)
            PaintChevron(&painter, {width() - arrow, 0, 14, height()}, Way::Up, isEnabled() ? look.text : look.edge);
        if (hasFocus())
            PaintBox(&painter, rect().adjusted(1, 1, -2, -1), {}, look.accent, 3, 1.5);
        if (!icon_.isNull())
            painter.fillRect(QRect(width() - 1, 5, 1, height() - 10), look.hairline);
    }

private:
    static constexpr int textLeft = 27, arrow = 18;
    const QIcon icon_;
    const int width_;
    QString text_;
    bool hasArrow_ = false;
};

namespace {
// Names of patients and casebooks may have an "&" of their own.
QAction *AddEntry(QMenu *menu, const QString &text, const QIcon &icon = {})
{
    return menu->addAction(icon, QString(text).replace('&', "&&"));
}
}

TZVStatusBarPlugin::TZVStatusBarPlugin(TfrmMain &main) : main_(main), popUp_(TZVfrmPopUp::CreatePopUp(main.statusBar())), macro_(new TfrmMacroRunView)
{
    constexpr int widths[] = {150, 150, 120, 200, 150, 50};
    auto *const all = new QWidget;
    auto *const row = new QHBoxLayout(all);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    for (int i = 0; i < 6; ++i)
        row->addWidget(panels_[i] = new StatusPanel(i, widths[i]));
    row->addStretch();
    main.statusBar()->setSizeGripEnabled(false);
    main.statusBar()->addWidget(all, 1);
    popUp_->SetContents(macro_);
    on(panels_[Macro], &QAbstractButton::pressed, this, &TZVStatusBarPlugin::MacroPanelClick);
    on(panels_[Patients], &QAbstractButton::pressed, this, &TZVStatusBarPlugin::ShowContainerMenu);
    on(panels_[CaseBook], &QAbstractButton::pressed, this, &TZVStatusBarPlugin::ShowCaseBookMenu);
    on(macro_, &TfrmMacroRunView::Closed, this, &TZVStatusBarPlugin::MacroViewClosed);
    panels_[Patients]->SetHasArrow(true);
    panels_[CaseBook]->SetHasArrow(true);
}

void TZVStatusBarPlugin::SetText(Panel panel, const QString &text)
{
    panels_[panel]->SetText(text);
    if (panel == Macro)
        panels_[panel]->SetHasArrow(!text.isEmpty());
    else if (panel == CaseBook)                         // empty in "My work"
        panels_[panel]->setEnabled(!text.isEmpty());
}

QString TZVStatusBarPlugin::GetText(Panel panel) const
{
    return panels_[panel]->GetText();
}

void TZVStatusBarPlugin::SetMacroText(const QString &name)
{
    SetText(Macro, name.isEmpty() ? QString() : tr("Macro running: ") + name);
}

// The running macro

void TZVStatusBarPlugin::MacroPanelClick()
{
    panels_[Macro]->setDown(false);
    main_.commands->HandleMacroRunView(*macro_);
    if (macro_->GetMacroCaption().isEmpty())
        return;
    popUp_->adjustSize();
    popUp_->PopUp({50, -10 - popUp_->height()});
}

void TZVStatusBarPlugin::MacroViewClosed()
{
    popUp_->ClosePopUp();
    if (macro_->WantsContinue())
        main_.commands->ContinueMacro(*macro_);
    else if (macro_->WantsUnload())
        main_.commands->AbortMacro();
}

// Menus. They are built anew each time, and what they name is looked up when it is chosen: meanwhile a casebook can have been closed.

void TZVStatusBarPlugin::ShowMenu(Panel panel, QMenu *menu)
{
    menu->setAttribute(Qt::WA_DeleteOnClose);
    panels_[panel]->setDown(false);                     // the menu takes the release of the mouse
    on(menu, &QMenu::aboutToHide, panels_[panel], [button = panels_[panel]] {      // and that it has left
        button->setAttribute(Qt::WA_UnderMouse, false);
        button->update();
    });
    menu->popup(panels_[panel]->mapToGlobal(QPoint(0, -menu->sizeHint().height())));
}

void TZVStatusBarPlugin::ShowContainerMenu()
{
    if (!main_.actions->IsUIEnabled())
        return;
    auto *const menu = new QMenu(main_.statusBar());
    menu->addAction(main_.actions->Get("act03GetPatient"));
    menu->addSeparator();
    const QList<TZVFramesetContainer *> containers = main_.containers->GetContainers().mid(1);
    QList<TZVPatient> patients;
    for (const TZVFramesetContainer *const one : containers)
        if (const TZVPatient &patient = one->GetParty()->GetPatient(); std::ranges::find(patients, patient.patientID, &TZVPatient::patientID) == patients.end())
            patients << patient;
    for (const TZVPatient &patient : patients) {
        // Two patients can have one name.
        const bool isAlone = std::ranges::count(patients, patient.name, &TZVPatient::name) == 1;
        const QString name = isAlone ? patient.name : NameAndNumber(patient);
        const auto isHis = [&](const TZVFramesetContainer *one) { return one->GetParty()->GetPatient().patientID == patient.patientID; };
        QMenu *const group = std::ranges::count_if(containers, isHis) > 1 ? menu->addMenu(QString(name).replace('&', "&&")) : nullptr;
        for (TZVFramesetContainer *const one : containers) {
            if (!isHis(one))
                continue;
            QAction *const entry = group ? AddEntry(group, main_.frameData->GetCaseBookName(one->GetParty()->GetCaseBookID())) : AddEntry(menu, name);
            const bool isActive = one == main_.GetActiveContainer();
            for (QAction *const marked : {entry, group ? group->menuAction() : entry}) {
                marked->setCheckable(true);
                marked->setChecked(isActive || (marked != entry && marked->isChecked()));
            }
            on(entry, &QAction::triggered, this, [this, one = QPointer(one)] { main_.SwitchToContainer(int(main_.containers->GetContainers().indexOf(one))); });
        }
    }
    ShowMenu(Patients, menu);
}

void TZVStatusBarPlugin::ShowCaseBookMenu()
{
    if (main_.GetActiveIndex() < 1 || !main_.actions->IsUIEnabled())
        return;
    const TZVFrameData &session = *main_.frameData;
    if (caseBooks_.isEmpty()) {
        const WaitCursor wait;
        Recordset types = CoFrameSet::CreateRemote(session.host)->GetJournalTypes(session.ticket, session.unitID);
        caseBooks_ << std::pair(patientAdministration, main_.frameData->GetCaseBookName(patientAdministration));
        for (types.First(); !types.Eof(); types.Next())
            caseBooks_ << std::pair(types.Get<CaseBookID>("JournalTypeID"), types.Text("Name"));
    }
    auto *const menu = new QMenu(main_.statusBar());
    const PatientID patient = main_.GetActiveContainer()->GetParty()->GetPatient().patientID;
    for (const auto &[caseBook, name] : caseBooks_) {
        int open = -1;
        main_.containers->FindContainer(patient, caseBook, open);
        const ImageList &marks = ImageModule2().cxMain_16;
        QAction *const entry = AddEntry(menu, name, open < 0 ? QIcon() : marks.Get(main_.GetContainer(open)->GetParty()->IsEditing() ? 40 : 39));
        if (caseBook == patientAdministration)
            menu->addSeparator();
        on(entry, &QAction::triggered, this, [=, this, caseBook = caseBook] {
            main_.ExecuteCommandText(OpenCaseBookCommand(patient, caseBook, true));
        });
    }
    ShowMenu(CaseBook, menu);
}

#include "moc_statusbar.cpp"
