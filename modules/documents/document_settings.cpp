#include "modules/documents/document_settings.h"

namespace {
using S = TZVDocumentSettings;

TZVCustomSettings SettingsNode()
{
    return {FrameData()->settings.get(), ModuleSettingsPath(miDocument)};
}

void AddColor(QComboBox *list, const QString &name, const QColor &color)
{
    QPixmap sample(16, 16);
    sample.fill(color);
    list->addItem(sample, name, color);
}

void ShowColor(QComboBox *list, const QColor &color)
{
    if (list->findData(color) < 0)
        AddColor(list, color.name(), color);
    list->setCurrentIndex(list->findData(color));
}
}

TZVDocumentSettings TZVDocumentSettings::Load()
{
    return SettingsNode().Read<S>();
}

void TZVDocumentSettings::Save() const
{
    SettingsNode().Write(*this);
}

double TZVDocumentSettings::Resolution() const
{
    const double value = QString(resolution).replace(',', '.').toDouble();
    return value > 0 ? value : S().resolution.toDouble();
}

TZVDocumentSettingsFrame::TZVDocumentSettingsFrame(QWidget *parent)
    : RecordSettings(parent, tr("Document")), pages_(new QStackedWidget), inkColor_(ui::MakeField<QComboBox>("cmbInkColor")),
      maskColor_(ui::MakeField<QComboBox>("cmbMaskColor"))
{
    using namespace ui;
    helpContext = 8006;
    subPages = 2;
    const auto addPage = [this](QLayout *contents) {
        auto *const page = new QWidget;
        contents->setContentsMargins({});
        page->setLayout(contents);
        pages_->addWidget(page);
    };
    addPage(column(group(tr("Overview"), bind("spnNodesToExp", tr("Number of nodes to expand:"), &S::nodesToExp)),
                   group(tr("View"), bind("chkFocusFirstAtta", tr("Always focus first attachment"), &S::focusFirstAtta)),
                   group(tr("New document"), bind("chkNewStarts", tr("New starts in 'Choose template'"), &S::newStarts),
                         bind("chkSaveSend", tr("Always send on save"), &S::saveSend)),
                   stretch()));
    addPage(column(bind("chkInkEnabled", tr("Enable ink"), &S::inkEnabled),
                   group(tr("Default ink pen"), line(tr("Color"), inkColor_), bind("spnInkWidth", tr("Width"), &S::inkWidth)),
                   group(tr("Mask pen"), line(tr("Color"), maskColor_), bind("spnMaskWidth", tr("Width"), &S::maskWidth)),
                   stretch()));
    setLayout(column(pages_));
    bind.FieldOf<QSpinBox>(&S::nodesToExp)->setRange(0, 20);
    bind.FieldOf<QSpinBox>(&S::inkWidth)->setRange(1, 50);
    bind.FieldOf<QSpinBox>(&S::maskWidth)->setRange(1, 50);

    const std::pair<QString, QColor> colors[] = {
        {tr("Black"), Qt::black}, {tr("Maroon"), Qt::darkRed}, {tr("Green"), Qt::darkGreen}, {tr("Olive"), Qt::darkYellow},
        {tr("Navy"), Qt::darkBlue}, {tr("Purple"), Qt::darkMagenta}, {tr("Teal"), Qt::darkCyan}, {tr("Gray"), Qt::darkGray},
        {tr("Silver"), Qt::lightGray}, {tr("Red"), Qt::red}, {tr("Lime"), Qt::green}, {tr("Yellow"), Qt::yellow},
        {tr("Blue"), Qt::blue}, {tr("Fuchsia"), Qt::magenta}, {tr("Aqua"), Qt::cyan}, {tr("White"), Qt::white}};
    for (QComboBox *const list : {inkColor_, maskColor_}) {
        for (const auto &[name, color] : colors)
            AddColor(list, name, color);
        on(list, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
    }
}

QString TZVDocumentSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("Document"), tr("Ink")}.value(index);
}

void TZVDocumentSettingsFrame::ShowPage(int index)
{
    pages_->setCurrentIndex(index);
}

void TZVDocumentSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const S settings = S::Load();
        ShowColor(inkColor_, settings.inkColor);
        ShowColor(maskColor_, settings.maskColor);
    }
    RecordSettings::LoadSettings();
}

void TZVDocumentSettingsFrame::SaveSettings()
{
    if (IsModified()) {
        S settings = S::Load();
        settings.inkColor = inkColor_->currentData().value<QColor>();
        settings.maskColor = maskColor_->currentData().value<QColor>();
        settings.Save();
    }
    RecordSettings::SaveSettings();
}

#include "moc_document_settings.cpp"
