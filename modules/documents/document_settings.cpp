#include "modules/documents/document_settings.h"
#include "framework/modulesettings.h"

namespace {
using S = TZVDocumentSettings;
}

TZVDocumentSettings TZVDocumentSettings::Load()
{
    return ModuleSettings(miDocument).Read<S>();
}

void TZVDocumentSettings::Save() const
{
    ModuleSettings(miDocument).Write(*this);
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
    for (QComboBox *const list : {inkColor_, maskColor_})
        on(list, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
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
        OfferPenColors(inkColor_, settings.inkColor);
        OfferPenColors(maskColor_, settings.maskColor);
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
