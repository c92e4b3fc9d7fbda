#include "shell/window/form.h"
#include "controls/layout.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "framework/errors.h"

namespace {
constexpr int infoHeight = 42;

class Ground : public QWidget {
protected:
    void paintEvent(QPaintEvent *e) override
    {
        QPainter painter(this);
        PaintGround(&painter, this, e->rect());
    }
};

// "My work" has no card: nobody can take the own name for a patient's.
class PersonCard : public QWidget {
protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (GetWorkspace(this) > 1)
            PaintBox(&painter, rect(), Look().base, TitleColor(this), 10, 2);
    }
};

class HiddenScreen : public QWidget {
public:
    HiddenScreen() : picture_(LoadBitmapFromLibrary("Zrkresource.dll", "ZRKHideScreen")) {}

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Look().window);
        if (picture_.isNull())
            return;
        QRect place(QPoint(), picture_.size().scaled(size().boundedTo(picture_.size()), Qt::KeepAspectRatio));
        place.moveCenter(rect().center());
        painter.drawPixmap(place, picture_);
        painter.setPen(Look().edge);
        painter.drawRect(place.adjusted(0, 0, -1, -1));
    }

private:
    const QPixmap picture_;
};

template<class T> T *Named(T *widget, const char *name)
{
    widget->setObjectName(name);
    return widget;
}

// "72 years  [2024-06-14]": another day than today's stands out, because new records get it.
class DatedText : public QLabel {
public:
    QSize sizeHint() const override { return QLabel::sizeHint() + QSize(DateAt() < 0 ? 0 : 16, 0); }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *e) override
    {
        const qsizetype at = DateAt();
        if (at < 0)
            return QLabel::paintEvent(e);
        QPainter painter(this);
        const QString before = text().left(at), date = text().mid(at).trimmed();
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(rect(), Qt::AlignVCenter, before);
        const int left = before.isEmpty() ? 0 : fontMetrics().horizontalAdvance(before + "  ");
        const QRect box(left, (height() - 22) / 2, fontMetrics().horizontalAdvance(date) + 12, 22);
        PaintBox(&painter, box, Look().dueFill, Look().dueLine);
        painter.setPen(Look().due);
        painter.drawText(box, Qt::AlignCenter, date);
    }

private:
    qsizetype DateAt() const { return text().endsWith(']') ? text().lastIndexOf("  [") : -1; }
};

class CutLabel : public QLabel {
protected:
    void paintEvent(QPaintEvent *) override
    {
        const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width());
        setToolTip(shown == text() ? QString() : "<qt>" + text().toHtmlEscaped());
        QPainter(this).drawText(contentsRect(), Qt::AlignVCenter, shown);
    }
};

// Cut only when the buttons beside the card have lost their texts: a name of 100 letters would push the warnings off the screen.
class PatientName : public CutLabel {
    QSize minimumSizeHint() const override { return CutLabel::minimumSizeHint().boundedTo({200, infoHeight}); }
};
class ButtonPlace : public QWidget {
    QSize sizeHint() const override { return minimumSizeHint(); }
};

QLabel *Text(const char *name, TextStyle style, QLabel *label = new QLabel)
{
    Named(label, name);
    label->setTextFormat(Qt::PlainText);
    label->setFont(TextFont(style));
    return label;
}

QHBoxLayout *Row(QWidget *widget, QMargins margins, int spacing)
{
    auto *row = new QHBoxLayout(widget);
    row->setContentsMargins(margins);
    row->setSpacing(spacing);
    return row;
}
}

MainForm::MainForm(QMainWindow *window)
    : ControlBar_Top(Named(new QMainWindow, "ControlBar_Top")), TabPanel(Named(new TZVTabPanel, "TabPanel")), pnlWorksp(Named(new Ground, "pnlWorksp")),
      pnlContainerInfo(Named(new QWidget, "pnlContainerInfo")), lblWrap(Text("lblWrap", TextStyle::CasebookName, new CutLabel)),
      pnlPerson(Named(new PersonCard, "pnlPerson")), imgPrivate(Named(new QLabel, "imgPrivate")),
      lblContainerName(Text("lblContainerName", TextStyle::Title, new PatientName)),
      lblContainerText(Text("lblContainerText", TextStyle::Normal, new DatedText)),
      pnlPrivate(Named(new QWidget, "pnlPrivate")), NotPrivateUnitButton(Named(new TZVDropDownButton, "NotPrivateUnit")),
      PrivateUnitButton(Named(new TZVDropDownButton, "PrivateUnit")), pnlImageView(Named(new ButtonPlace, "pnlImageView")),
      Splitter1(Named(new QSplitter, "Splitter1")), SlidNavigator(Named(new TZVSlidePanel(Qt::LeftEdge), "SlidNavigator")),
      pnlNavigator(Named(new QWidget, "pnlNavigator")), pnlFrameset(Named(new QWidget, "pnlFrameset")), Image2(Named(new HiddenScreen, "Image2"))
{
    ControlBar_Top->setWindowFlags(Qt::Widget);
    ControlBar_Top->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);

    imgPrivate->setPixmap(Icon("lock").pixmap(16, 16));
    imgPrivate->setToolTip(QCoreApplication::translate("TfrmMain", "Private casebook entries"));
    imgPrivate->hide();
    NotPrivateUnitButton->setIcon(Icon("house"));
    NotPrivateUnitButton->setToolTip(QCoreApplication::translate("TfrmMain", "View casebook entries on other units"));
    PrivateUnitButton->setIcon(Icon("lock"));
    PrivateUnitButton->setToolTip(QCoreApplication::translate("TfrmMain", "View patient private casebook entries on other units"));
    QHBoxLayout *row = Row(pnlPrivate, {}, 2);
    row->addWidget(NotPrivateUnitButton);
    row->addWidget(PrivateUnitButton);

    row = Row(pnlPerson, {12, 0, 12, 0}, 8);
    for (QWidget *part : std::initializer_list<QWidget *>{imgPrivate, lblContainerName, lblContainerText})
        row->addWidget(part);
    pnlPerson->setFixedHeight(32);

    Row(pnlImageView, {}, 0);
    pnlContainerInfo->setFixedHeight(infoHeight);
    lblWrap->setContentsMargins(10, 0, 4, 0);
    row = Row(pnlContainerInfo, {0, 0, 8, 0}, 6);
    row->addWidget(lblWrap);
    row->addWidget(pnlPerson);
    row->addWidget(pnlPrivate);
    row->addWidget(pnlImageView, 1);

    auto *navigators = new QVBoxLayout(pnlNavigator);
    navigators->setContentsMargins(0, 0, 0, 0);
    auto *contents = new QVBoxLayout;
    contents->setContentsMargins(0, 0, 0, 0);
    contents->addWidget(pnlNavigator);
    SlidNavigator->SetBare(true);
    SlidNavigator->setWindowIcon(Icon("navigator"));
    SlidNavigator->SetContents(contents);
    SlidNavigator->SlideScrollBox->widget()->setAutoFillBackground(false);
    auto *containers = new QVBoxLayout(pnlFrameset);
    containers->setContentsMargins(0, 0, 0, 0);
    Splitter1->addWidget(SlidNavigator);
    Splitter1->addWidget(pnlFrameset);
    Splitter1->setStretchFactor(1, 1);
    Splitter1->setChildrenCollapsible(false);
    pnlWorksp->setLayout(ui::areas(pnlContainerInfo, Splitter1));

    auto *all = new QWidget;
    auto *workspace = new QWidget;
    row = Row(workspace, {}, 0);
    row->addWidget(TabPanel);
    row->addWidget(pnlWorksp, 1);
    row->addWidget(Image2, 1);
    Image2->hide();
    all->setLayout(ui::areas(ControlBar_Top, workspace));
    window->setCentralWidget(all);
}
