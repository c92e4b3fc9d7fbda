#include "shell/settings/registerimport.h"
#include "controls/layout.h"
#include "core/base/error.h"
#include "core/base/library.h"
#include "core/session/framedata.h"
#include "formats/xml/xmlschema.h"

void TZVRegisterImport::SetRegisters(const QSet<int> &kinds)
{
    kinds_ = kinds;
    BuildItems();
}

bool TZVRegisterImport::LoadFromFile(const QString &fileName)
{
    try {
        const auto load = [&fileName] {
            const WaitCursor wait;
            return LoadZRKData(fileName);
        };
        return LoadFromDocument(load());
    } catch (const Error &error) {
        MessageDlgDefault(error.Text(), mtError, mbOK);
        return false;
    }
}

bool TZVRegisterImport::LoadFromDocument(const ZRKData::TXMLZRKData &root)
{
    QByteArray schema;
    const LibraryResult read = ReadLibraryEntry(resourceFolder, "ZRKDataXsd", schema);
    if (read == LibraryMissing)
        MessageDlgDefault(tr("Function LoadLibrary failed: Zrkresource.dll"), mtError, mbOK);
    if (read != LibraryRead)
        return false;
    const auto validate = [&] {
        const WaitCursor wait;
        return ValidateXML(root.XML().toUtf8(), schema);        // without the declaration: that names the file's encoding, not this one
    };
    if (const QString reason = validate(); !reason.isEmpty()) {
        MessageDlgDefault(reason, mtError, mbOK);
        return false;
    }
    document_ = root;
    BuildItems();
    return true;
}

int TZVRegisterImport::RegisterKind(const QString &tag)
{
    static const QStringList fromTwo = QString(
        "RegMeasure RegDiagnose RegTerm RegZipCode RegAtcCode RegKeyword RegNoteTemplate RegExtModule RegPluginReport RegMeasurement "
        "RegSymbol RegMeasurementTemplate RegReportDef RegDocForm RegVaccine RegPrescReg RegCPSInfo RegZNXServer RegZNXClient "
        "RegLabCatalog RegTimeSerie RegStatusCheckTemplate RegDrugDosage RegPluginClassAdminImport RegHealthIssuesReg RegDrawSymbol "
        "RegDrawImage RegEcModule RegTmCode RegCodeNumbertype RegOccasionTemplate RegEDkArticles RegEDkArticleCodes RegEDkArticleGroup "
        "RegEDkPatientGroup RegEDkHealthInsuranceGroup RegEDkInvoiceType RegEDkOrganizationType RegEDkReferralType "
        "RegEDkListReferralType RegRadiologyCatalog RegDocType RegUserCodeSys RegUnitCodeSys RegAddressCodeSys RegPatientCodeSys "
        "RegPrSvTemplate RegAidProv RegExternalPrintout RegAutoCorrection").split(' ');
    return int(fromTwo.indexOf(tag)) + 2;       // 1 for a tag that is not there
}

void TZVRegisterImport::BuildItems()
{
    items_.clear();
    if (!document_)
        return;
    const TXMLNodeList nodes = document_.Data().ChildNodes();
    for (int i = 0; i < nodes.Count(); ++i) {
        const TXMLNode node = nodes.Items(i);
        const int kind = RegisterKind(node.NodeName());
        if (kinds_.contains(kind) || kinds_.contains(allRegisters))
            items_.append({node, node.NodeName(), i, kind});
    }
}

TZVRegImport::TZVRegImport(QWidget *owner) : TZVResizeForm(owner)
{
    using namespace ui;
    setWindowTitle(tr("Register import"));
    EditFile = new QLineEdit;
    EditFile->setObjectName("EditFile");
    EditFile->setMinimumWidth(int(Wide::Name));
    EditFile->setReadOnly(true);            // what is typed here would not be what is listed below
    QPushButton *btnFile = button("btnFile", tr("..."));
    lbRegister = new QListWidget;
    lbRegister->setObjectName("lbRegister");
    btnImport = button("btnImport", tr("Import"));
    btnImport->setDefault(true);
    btnImport->setEnabled(false);
    QPushButton *btnCancel = button("btnCancel", tr("Cancel")), *btnHelp = button("btnHelp", tr("Help"));
    setLayout(column(tr("Select XML-file to import:"), row(EditFile, btnFile), lbRegister, buttons(btnImport, btnCancel, btnHelp)));
    btnFile->setFocus();

    on(btnFile, &QPushButton::clicked, this, &TZVRegImport::ChooseFile);
    on(lbRegister, &QListWidget::itemChanged, this, &TZVRegImport::RegisterTicked);
    on(btnImport, &QPushButton::clicked, this, &TZVRegImport::Import);
    on(btnCancel, &QPushButton::clicked, this, &QDialog::reject);
    on(btnHelp, &QPushButton::clicked, this, [] { ShowHelpTopic(HelpContext(106)); });
}

void TZVRegImport::ChooseFile()
{
    QFileDialog dialog(this);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setNameFilter(tr("Xml files (*.xml)"));
    dialog.setDefaultSuffix("xml");
    dialog.selectFile(EditFile->text());
    if (!dialog.exec())
        return;
    EditFile->setText(dialog.selectedFiles().constFirst());
    importer_.LoadFromFile(EditFile->text());
    FillRegisters();
}

// Also after a file that failed: the registers of the last good one are still there.
void TZVRegImport::FillRegisters()
{
    const QSignalBlocker quiet(lbRegister);
    lbRegister->clear();
    for (int i = 0; i < importer_.ItemCount(); ++i) {
        const TRegisterItem &item = importer_.Item(i);
        const QString caption = onGetCaption ? onGetCaption(item.node, item.kind) : QString();
        auto *line = new QListWidgetItem(caption.isEmpty() ? item.name : caption, lbRegister);
        line->setCheckState(!caption.isEmpty() && !singleSelection_ ? Qt::Checked : Qt::Unchecked);
        if (caption.isEmpty())
            line->setFlags(Qt::NoItemFlags);
        else
            btnImport->setEnabled(true);
    }
}

void TZVRegImport::RegisterTicked(QListWidgetItem *ticked)
{
    if (!singleSelection_ || ticked->checkState() != Qt::Checked)
        return;
    const QSignalBlocker quiet(lbRegister);
    for (int i = 0; i < lbRegister->count(); ++i)
        if (lbRegister->item(i) != ticked)
            lbRegister->item(i)->setCheckState(Qt::Unchecked);
    lbRegister->viewport()->update();
}

void TZVRegImport::Import()
{
    bool any = false;
    for (int i = 0; i < lbRegister->count(); ++i) {
        if (lbRegister->item(i)->checkState() != Qt::Checked)
            continue;
        any = true;
        btnImport->setEnabled(false);       // after a failure half way, another press would import the first ones twice
        lbRegister->setCurrentRow(i);
        if (onImport)
            onImport(importer_.Item(i).node, importer_.Item(i).kind);
    }
    if (!any)
        return;
    MessageDlgDefault(tr("Import finished"), mtInformation, mbOK);
    done(mrOk);
}
