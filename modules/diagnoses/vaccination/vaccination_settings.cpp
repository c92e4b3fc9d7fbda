#include "modules/diagnoses/vaccination/vaccination_settings.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"
#include "modules/diagnoses/vaccination/vaccination_data.h"

TZVVaccinationSettingsFrame::TZVVaccinationSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent), memBatch(new QListWidget)
{
    using namespace ui;
    helpContext = 18006;
    setWindowTitle(tr("Vaccination"));
    memBatch->setObjectName("memBatch");
    auto *const btnNew = button("btnNew", tr("New"));
    btnDelete = button("btnDelete", tr("Delete"));
    btnRename = button("btnRename", tr("Rename"));
    setLayout(column(group(tr("Lot number"), memBatch, row(btnNew, btnDelete, btnRename))));
    const auto ask = [this](const QString &before) {
        bool isAccepted = false;
        const QString number = QInputDialog::getText(this, tr("New lot number"), tr("New lot number"), QLineEdit::Normal, before, &isAccepted);
        return isAccepted && IsNewLotNumber(number) ? number : QString();
    };
    const auto store = [this] {
        QStringList numbers;
        for (int i = 0; i < memBatch->count(); ++i)
            numbers << memBatch->item(i)->text();
        StoreLotNumbers(numbers);
        UpdateButtons();
    };
    on(btnNew, &QPushButton::clicked, this, [=, this] {
        if (const QString number = ask({}); !number.isEmpty())
            memBatch->addItem(number);
        store();
    });
    on(btnDelete, &QPushButton::clicked, this, [=, this] {
        delete memBatch->currentItem();
        store();
    });
    on(btnRename, &QPushButton::clicked, this, [=, this] {
        if (const QString number = ask(memBatch->currentItem()->text()); !number.isEmpty())
            memBatch->currentItem()->setText(number);
        store();
    });
    on(memBatch, &QListWidget::currentItemChanged, this, [this] { UpdateButtons(); });
}

void TZVVaccinationSettingsFrame::LoadSettings()
{
    if (!IsLoaded())
        memBatch->addItems(LotNumbers());
    TZVSettingsFrame::LoadSettings();
    UpdateButtons();
}

bool TZVVaccinationSettingsFrame::IsNewLotNumber(const QString &number)
{
    const bool isEmpty = number.trimmed().isEmpty();
    if (!isEmpty && !LotNumbers().contains(number))
        return true;
    MessageDlgDefault(isEmpty ? tr("The inputed lot number is empty") : tr("The inputed lot number does already exist"), mtInformation, mbOK);
    return false;
}

void TZVVaccinationSettingsFrame::UpdateButtons()
{
    for (QPushButton *const button : {btnDelete, btnRename})
        button->setEnabled(memBatch->currentItem());
}

#include "moc_vaccination_settings.cpp"
