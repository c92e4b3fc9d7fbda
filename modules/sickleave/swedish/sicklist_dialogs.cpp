#include "modules/sickleave/swedish/sicklist_dialogs.h"
#include "controls/lists/picklist.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"
#include "modules/sickleave/choices.h"
#include "modules/sickleave/swedish/certificate.h"

namespace {
void ShowDigits(QListWidget &list, const QString &digits)
{
    for (int i = 0; i < list.count(); ++i)
        list.item(i)->setCheckState(CertificateFlags(digits)[i] ? Qt::Checked : Qt::Unchecked);
}

QString Digits(const QListWidget &list)
{
    QString digits;
    for (int i = 0; i < list.count(); ++i)
        digits += list.item(i)->checkState() == Qt::Checked ? '1' : '0';
    return digits;
}
}

TZVSickListSettingsFrame::TZVSickListSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent), PageControl1(new QStackedWidget)
{
    using namespace ui;
    setWindowTitle(tr("Sickleave (SV)"));
    helpContext = 14006;
    subPages = 2;
    cxlbMandatory = MakeTickList("cxlbMandatory", {tr("Diagnos"), tr("Diagnoskod"), tr("Anamnes"), tr("Status"), tr("Status - uppgifter baseras på"),
                                                   tr("Begränsning av arbetsförmåga"), tr("Rehabilitering"), tr("Arbetsstatus"),
                                                   tr("Nedsatt arbetsförmåga"), tr("Aktivitetsbegränsning"), tr("Prognos"),
                                                   tr("Resor & Kontakt med FK"), tr("Övrigt")});
    chkCompressedView = MakeField<QCheckBox>("chkCompressedView", tr("Endast ifyllda fält vid Visa"));
    cxlbExtendCopy = MakeTickList("cxlbExtendCopy", TfrmExtendSettings::Items());
    const auto addPage = [this](QLayout *contents) {
        auto *const sheet = new QWidget;
        contents->setContentsMargins(0, 0, 0, 0);
        sheet->setLayout(contents);
        PageControl1->addWidget(sheet);
    };
    addPage(column(tr("Obligatoriska fält i sjukintyget"), cxlbMandatory,
                   tr("OBS!!! Diagnos t.o.m Rehabilitering är inte obligatoriska fält om punkt 1. \"Avstängning på grund av smitta\" är förkryssad"),
                   chkCompressedView));
    addPage(column(tr("Ange fält att kopiera vid förlängning av sjukintyg"), cxlbExtendCopy));
    setLayout(column(PageControl1));
    for (QListWidget *const list : {cxlbMandatory, cxlbExtendCopy})
        on(list, &QListWidget::itemChanged, this, [this] { SetModified(); });
    on(chkCompressedView, &QCheckBox::toggled, this, [this] { SetModified(); });
}

QString TZVSickListSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("General"), tr("Extend")}.value(index);
}

void TZVSickListSettingsFrame::LoadSettings()
{
    if (!IsModified()) {
        const auto settings = ModuleSettings(miSickList).Read<TZVSickListSettings>();
        ShowDigits(*cxlbMandatory, settings.mandatory);
        ShowDigits(*cxlbExtendCopy, settings.settingsExtend);
        chkCompressedView->setChecked(settings.compressedView);
        SetModified(false);
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVSickListSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = ModuleSettings(miSickList).Read<TZVSickListSettings>();
    settings.mandatory = Digits(*cxlbMandatory);
    settings.settingsExtend = Digits(*cxlbExtendCopy);
    settings.compressedView = chkCompressedView->isChecked();
    ModuleSettings(miSickList).Write(settings);
    SetModified(false);
}

TfrmExtendSettings::TfrmExtendSettings(QWidget *owner)
    : TZVStoredPosForm(owner, "frmExtendSettings"), cxlbExtendCopy(MakeTickList("cxlbExtendCopy", Items()))
{
    using namespace ui;
    setWindowTitle(tr("Extend settings"));
    helpContext = HelpContext(14008);
    auto *const btnCopyAll = button("btnCopyAll", tr("Alla")), *const btnCopyNone = button("btnCopyNone", tr("Inga"));
    setLayout(column(tr("Markera de fält som ska kopieras till förlängning av intyg"), cxlbExtendCopy, row(btnCopyAll, btnCopyNone),
                     ButtonRow({.helpName = nullptr})));
    on(btnCopyAll, &QPushButton::clicked, this, [this] { SetCopyFlags(QString(13, '1')); });
    on(btnCopyNone, &QPushButton::clicked, this, [this] { SetCopyFlags({}); });
}

QStringList TfrmExtendSettings::Items()
{
    return {tr("1. Avstängning enligt SmL"), tr("2. Diagnos"), tr("3. Anamnes"), tr("4. Status"), tr("5. Begränsning"), tr("6. Föreskrift"),
            tr("7. Rehabilitering"), tr("8. Medicinsk bedömning"), tr("9. Aktivitetsbegränsning"), tr("10. Prognos"), tr("11. Resor"),
            tr("12. Kontakt med FK"), tr("13. Övrigt")};
}

void TfrmExtendSettings::SetCopyFlags(const QString &digits)
{
    ShowDigits(*cxlbExtendCopy, digits);
}

QString TfrmExtendSettings::GetCopyFlags() const
{
    return Digits(*cxlbExtendCopy);
}

TFormSickListSelectAddress::TFormSickListSelectAddress(QWidget *owner) : TZVStoredPosForm(owner, "FormSickListSelectAddress"), lbAddress(new PickList)
{
    setWindowTitle(tr("Select address"));
    helpContext = HelpContext(14007);
    lbAddress->setObjectName("lbAddress");
    setLayout(ui::column(tr("Multiple addresses are available. Select one in the list below."), lbAddress, ButtonRow()));
    OKButton()->setEnabled(false);
    on(lbAddress, &QListWidget::itemSelectionChanged, this, [this] { OKButton()->setEnabled(!lbAddress->selectedItems().isEmpty()); });
}

void TFormSickListSelectAddress::FillAddresses(Recordset addresses)
{
    lbAddress->clear();
    for (; !addresses.Eof(); addresses.Next())
        if (!addresses.IsNull("EID"))
            (new QListWidgetItem(addresses.Text("Name"), lbAddress))->setData(Qt::UserRole, addresses.Int("AddressID"));
}

AddressID TFormSickListSelectAddress::GetAddressID() const
{
    const QList<QListWidgetItem *> chosen = lbAddress->selectedItems();
    return chosen.isEmpty() ? AddressID() : AddressID(chosen.first()->data(Qt::UserRole).toInt());
}

#include "moc_sicklist_dialogs.cpp"
