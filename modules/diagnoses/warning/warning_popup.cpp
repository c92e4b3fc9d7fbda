#include "modules/diagnoses/warning/warning_popup.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/panelhead.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"

TfrmWarningPopupFormat::TfrmWarningPopupFormat(const Warning &warning, const TZVPatient &patient)
{
    auto *const head = new TZVPanelHead;
    head->setBackgroundRole(QPalette::ToolTipBase);
    head->setAutoFillBackground(true);
    head->SetCols(3);
    head->SetImage(Icon("sign" + QString::number(GetSignStateImageIndex(warning.version, warning.firstSignedVersion, warning.signedBy.value, warning.draft))));
    head->GetColumn(0)->SetCaption(DateToDisplayString(warning.useTime, warning.dataDate));
    head->GetColumn(1)->SetCaption(FrameData()->GetUser(warning.ownedBy).initial);
    QFormLayout *const rows = ui::form();
    ui::AddValue(rows, "lblAtc", TfrmWarningPopUp::tr("ATC:"), warning.atcCode);
    if (QLabel *const text = ui::AddValue(rows, "lblText", TfrmWarningPopUp::tr("Text:"), warning.text))
        text->setFont(TextFont(TextStyle::Bold));
    ui::AddValue(rows, "lblComment", TfrmWarningPopUp::tr("Comment:"), warning.comment);
    if (warning.patientID != patient.patientID) {
        const TZVPerson other = FrameData()->LoadPerson(warning.patientID);
        ui::AddValue(rows, "lblDouble", TfrmWarningPopUp::tr("Double registered:"), other.GetCodeNumberText() + ' ' + other.name);
    }
    rows->setContentsMargins(8, 4, 8, 8);
    setLayout(ui::areas(head, rows));
}

TfrmWarningPopUp::TfrmWarningPopUp(QWidget *owner, const TZVPatient &patient, std::vector<Warning> warnings) : TZVStoredPosForm(owner, "frmWarningPopUp")
{
    using namespace ui;
    setWindowTitle(tr("Warning") + "   " + NameAndNumber(patient));
    helpContext = HelpContext(3008);
    auto *const title = new QLabel(tr("Warning!"));
    title->setFont(TextFont(TextStyle::Alarm));
    QPalette palette;
    palette.setColor(QPalette::WindowText, Look().warning);
    title->setPalette(palette);
    QLabel *icons[2];
    for (QLabel *&icon : icons) {
        icon = new QLabel;
        icon->setPixmap(Icon("warning").pixmap(32));
        QSizePolicy stays = icon->sizePolicy();
        stays.setRetainSizeWhenHidden(true);
        icon->setSizePolicy(stays);
    }
    std::stable_sort(warnings.begin(), warnings.end(), [](const Warning &a, const Warning &b) { return a.dataDate > b.dataDate; });
    auto *const blocks = new QVBoxLayout;
    for (const Warning &warning : warnings)
        blocks->addWidget(new TfrmWarningPopupFormat(warning, patient));
    blocks->addStretch(1);
    blocks->setContentsMargins(0, 0, 0, 0);
    auto *const all = new QWidget;
    all->setLayout(blocks);
    ScrollBox1 = new QScrollArea;
    ScrollBox1->setWidgetResizable(true);
    ScrollBox1->setWidget(all);
    ScrollBox1->viewport()->setBackgroundRole(QPalette::Base);
    setLayout(column(row(icons[0], title, stretch(), icons[1]), ScrollBox1, ButtonRow({.okCaption = tr("Close"), .cancelName = nullptr})));
    if (!PositionRestored())
        resize(460, 340);
    // A warning below the edge is not read, whatever size the user gave the form for a patient with fewer.
    layout()->activate();
    const QSize room = ScrollBox1->size() - 2 * QSize(ScrollBox1->frameWidth(), ScrollBox1->frameWidth());
    const int missing = std::max(all->heightForWidth(room.width() - ScrollBox1->verticalScrollBar()->sizeHint().width()),
                                 all->minimumSizeHint().height()) - room.height();
    if (missing > 0)
        resize(width(), std::min(height() + missing, screen()->availableGeometry().height() - 2 * style()->pixelMetric(QStyle::PM_TitleBarHeight)));
    if (PositionRestored())
        EnsureFormOnScreen(this);
    OKButton()->setFocus();
    // The icons blink three times and stay.
    on(&Timer1, &QTimer::timeout, this, [this, left = icons[0], right = icons[1]] {
        ++ticks_;
        for (QLabel *const icon : {left, right})
            icon->setVisible(ticks_ % 2 == 0);
        if (ticks_ == 6)
            Timer1.stop();
    });
    Timer1.start(500);
}

void TfrmWarningPopUp::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        ScrollBox1->verticalScrollBar()->triggerAction(event->key() == Qt::Key_PageDown ? QAbstractSlider::SliderPageStepAdd
                                                       : QAbstractSlider::SliderPageStepSub);
    else
        TZVStoredPosForm::keyPressEvent(event);
}

#include "moc_warning_popup.cpp"
