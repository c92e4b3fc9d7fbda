#include "modules/economy/dialogs/smalldialogs.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "frames/patientcards.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/settings/ecsettings.h"
#include "reports/producer.h"

using namespace ui;

namespace {
enum GroupColumn { gcName, gcVisitDate };

// The code and the text of a line of the short list. A dot before a digit belongs to the code.
std::pair<QString, QString> SplitDiagnosis(const QString &entry)
{
    static const QRegularExpression dot("\\.(?![0-9])");
    const qsizetype at = entry.indexOf(dot);
    return {at < 0 ? QString() : entry.left(at).trimmed(), entry.mid(at + 1).trimmed()};
}

class TFormEditPrinterSettings : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TFormEditPrinterSettings)

public:
    static constexpr const char *keys[] = {"CASH_PRINTER", "INVOICE_PRINTER", "CARD_PRINTER", "INVOICEBASIS_PRINTER"};      // by kind of payment

    TFormEditPrinterSettings() : TZVStoredPosForm(nullptr, "FormEditPrinterSettings")
    {
        setWindowTitle(tr("Printer settings"));
        helpContext = HelpContext(113040);
        const TZVCustomSettings settings = TZVEconomySettings::LocalNode();
        QList<QComboBox *> lists;
        for (const char *name : {"ComboBoxCash", "ComboBoxInvoice", "ComboBoxCard", "ComboBoxInvoiceBasis"}) {
            const QString stored = settings.ReadString(keys[lists.size()], {});
            QComboBox *const list = lists.emplace_back(MakeField<QComboBox>(name, {}, Wide::LongChoice));
            list->addItems(Printers().names());
            list->setCurrentIndex(list->findText(stored.isEmpty() ? Printers().standard() : stored));
        }
        const auto store = [=] {
            for (int i = 0; i < lists.size(); ++i)
                settings.WriteString(keys[i], lists[i]->currentText());
            return true;
        };
        setLayout(column(line(tr("Cash receipt:"), lists[0]), line(tr("Invoice:"), lists[1]), line(tr("Card receipt:"), lists[2]),
                         line(tr("Invoice basis:"), lists[3]), stretch(), ButtonRow({.onOK = store})));
    }
};
}

TFormHotKeys::TFormHotKeys() : TZVStoredPosForm(nullptr, "FormHotKeys")
{
    setWindowTitle(tr("Hot keys"));
    const auto key = [](const QString &name, const QString &does) { return line(name, new QLabel(does)); };
    setLayout(column(
        group(tr("Article list"), key(tr("Ins:"), tr("Add article to reciept")), key(tr("Grey plus:"), tr("Opens description")),
              key(tr("Grey minus:"), tr("Closes description")), key(tr("Search by name:"), tr("Search by typing any part of the articles name")),
              key(tr("Search by id:"), tr("Search by typing the articles id")), key(tr("Return:"), tr("Add and proceed to check out"))),
        group(tr("General"), key(tr("Grey multiply:"), tr("Toggle between article- and filter list")),
              key(tr("Esc:"), tr("Reset and move focus to article list"))),
        group(tr("Filter list"), key(tr("Return:"), tr("Choose and proceed to next level")),
              key(tr("Backspace or") + ' ' + tr("num pad comma:"), tr("Back to previous level"))),
        stretch(), ButtonRow({.cancelName = nullptr, .helpName = nullptr})));
}

TFormVisitdate::TFormVisitdate(DateTime date) : TZVStoredPosForm(nullptr, "FormVisitdate"), calendar_(new TZVMonthCalendar)
{
    setWindowTitle(tr("Visit date"));
    helpContext = HelpContext(113056);
    calendar_->setObjectName("MonthCalendar");
    calendar_->SetWeekNumbers(true);
    calendar_->SetDate(date);
    setLayout(column(above(tr("Visit date:"), calendar_),
                     tr("This date will not change the") + ' ' + tr("date of the transaction, only the ") + tr("date of the actual visit."), ButtonRow()));
    on(calendar_, &TZVMonthCalendar::Select, this, &QDialog::accept);
    calendar_->setFocus();
}

TFormGroupRegistration::TFormGroupRegistration(QWidget *owner, DateTime visitDate)
    : TZVStoredPosForm(owner, "FormGroupRegistration"), visitDate_(visitDate), list_(new TZVTreeList)
{
    setWindowTitle(tr("Group registration"));
    helpContext = HelpContext(113051);
    list_->setObjectName("cxGrid1");
    list_->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    list_->AddColumn(tr("Visit date"), 120).SetInput(CellInput::Date);
    QPushButton *const add = button("ButtonAddPatient", tr("&Add patient..."));
    setLayout(column(above(tr("Select patient:"), list_), ButtonRow({.onOK = [this] { return Check(); }, .first = {add}})));
    on(add, &QPushButton::clicked, this, [this] {
        if (const PatientID patient = ChoosePatient())
            AddPatient(patient);
        list_->setFocus();
    });
    on(list_->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete)
            return;
        key->accept();
        list_->DeleteRow(list_->GetSelectedRow());
    });
    add->setFocus();
    resize(500, 380);
}

void TFormGroupRegistration::AddPatient(PatientID patient)
{
    TZVTreeListRow *const row = list_->AddRow(0, false, NameAndNumber(FrameData()->LoadPerson(patient)));
    row->SetTag(patient.value);
    row->GetCell(gcVisitDate)->SetText(DateToDisplayString(false, visitDate_));
    list_->SetSelectedRow(row->GetIndex());
}

bool TFormGroupRegistration::Check()
{
    members_.clear();
    const auto refuse = [this](int row, const QString &caption, const QString &why) {
        list_->SetSelectedRow(row);
        MessageDlgCaption(caption, why, mtInformation, mbOK, {}, mbOK);
        list_->setFocus();
        return false;
    };
    for (int i = 0; i < list_->GetRowCount(); ++i) {
        const TZVTreeListRow *const row = list_->GetRow(i);
        const PatientID patient(row->GetTag());
        DateTime date;
        if (!TryParseDate(row->GetText(gcVisitDate), date) || date.IsEmpty() || date > Now())
            return refuse(i, tr("Visit date"), tr("Wrong visit date"));
        if (std::ranges::any_of(members_, [&](const Member &one) { return one.patientID == patient && one.visitDate.Day() == date.Day(); }))
            return refuse(i, tr("Group registration"),      // he would pay twice
                          tr("%1 is listed twice for this visit date. The Delete key removes a row.").arg(row->GetText(gcName)));
        members_.push_back({patient, row->GetText(gcName), date});
    }
    return true;
}

TFormRefundType::TFormRefundType() : TZVStoredPosForm(nullptr, "FormRefundType")
{
    setWindowTitle(tr("Refund"));
    helpContext = HelpContext(113025);
    setWindowFlags((windowFlags() | Qt::CustomizeWindowHint) & ~Qt::WindowCloseButtonHint);
    const auto choice = [this](const char *name, const QString &caption, int kind) {
        QPushButton *const choose = button(name, caption);
        on(choose, &QPushButton::clicked, this, [this, kind] {
            RefundKind = kind;
            accept();
        });
        return choose;
    };
    QPushButton *const card = choice("ButtonCard", tr("Car&d refund"), pkCard);
    setLayout(column(buttons(card, choice("ButtonCash", tr("Cas&h refund"), pkCash))));
    card->setDefault(true);
}

TFormCloseSessionConfirm::TFormCloseSessionConfirm()
    : TZVStoredPosForm(nullptr, "FormCloseSessionConfirm"), print_(MakeField<QCheckBox>("CheckBoxPrint", tr("Print "))),
      byArticle_(MakeField<QCheckBox>("CheckBoxByArticle", tr("Show statistics by article"))),
      events_(MakeField<QCheckBox>("CheckBoxEvents", tr("Show events"))),
      byItem_(MakeField<QCheckBox>("CheckBoxByItem", tr("Show statistics item"))), summary_(MakeField<QCheckBox>("CheckBoxSummary", tr("Show summary")))
{
    setWindowTitle(tr("Closing session"));
    helpContext = HelpContext(113039);
    print_->setChecked(true);
    summary_->setChecked(true);
    setLayout(column(group(tr("Output options"), print_, summary_, events_, byItem_, byArticle_), stretch(), ButtonRow()));
    const QList<QCheckBox *> parts{byArticle_, events_, byItem_, summary_};
    for (QCheckBox *const part : parts)
        on(part, &QCheckBox::toggled, this, [this, parts] { OKButton()->setEnabled(std::ranges::any_of(parts, &QCheckBox::isChecked)); });
}

SessionReportOptions TFormCloseSessionConfirm::Options() const
{
    return {print_->isChecked(), summary_->isChecked(), events_->isChecked(), byItem_->isChecked(), byArticle_->isChecked()};
}

TFormEditItemReport::TFormEditItemReport(TZVTreeList *itemTree)
    : TZVStoredPosForm(nullptr, "FormEditItemReport"),
      CheckBoxFilterPaymentList(MakeField<QCheckBox>("CheckBoxFilterPaymentList", tr("&Filter payment list by selected item"))), tree_(itemTree),
      home_(itemTree->parentWidget()), ticked_(itemTree->GetCheckedRows())
{
    setWindowTitle(tr("Edit item report"));
    helpContext = HelpContext(113057);
    setLayout(column(above(tr("Select report items:"), itemTree), CheckBoxFilterPaymentList, ButtonRow()));
    itemTree->show();
    resize(420, 460);
}

TFormEditItemReport::~TFormEditItemReport()
{
    if (tree_) {
        tree_->setParent(home_);
        tree_->hide();
    }
}

void TFormEditItemReport::reject()
{
    for (int i = 0; tree_ && i < tree_->GetRowCount(); ++i)
        tree_->GetRow(i)->SetChecked(std::ranges::count(ticked_, tree_->GetRow(i)));
    TZVStoredPosForm::reject();
}

TFormEcSelectDiagnose::TFormEcSelectDiagnose(const TPatDiaRec &stored)
    : TZVStoredPosForm(nullptr, "FormEcSelectDiagnose"), EditDiagnosisCode(MakeField<QLineEdit>("EditDiagnosisCode", {}, Wide::Code)),
      EditDiagnoseText(MakeField<QLineEdit>("EditDiagnoseText", {}, Wide::Page)),
      cxComboBoxShortList(MakeField<QComboBox>("cxComboBoxShortList", {}, Wide::Name)),
      CheckBoxSave(MakeField<QCheckBox>("CheckBoxSave", tr("Save &to short list")))
{
    setWindowTitle(tr("Select diagnose"));
    helpContext = HelpContext(113041);
    SetFieldSize(EditDiagnosisCode, 10);
    SetFieldSize(EditDiagnoseText, 500);
    cxComboBoxShortList->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    CheckBoxSave->setChecked(true);
    QPushButton *const remove = button("ButtonRemove", tr("&Remove"));
    setLayout(column(line(tr("&Short list:"), cxComboBoxShortList, remove), line(tr("&Code:"), EditDiagnosisCode), line(tr("&Diagnosis:"), EditDiagnoseText),
                     CheckBoxSave, stretch(), ButtonRow({.onOK = [this] { return SaveToShortList(), true; }})));
    on(EditDiagnosisCode, &QLineEdit::textChanged, this, [this](const QString &code) {
        if (const int place = EditDiagnosisCode->cursorPosition(); code != code.toUpper()) {
            EditDiagnosisCode->setText(code.toUpper());
            EditDiagnosisCode->setModified(true);
            EditDiagnosisCode->setCursorPosition(place);
        }
    });
    on(EditDiagnosisCode, &QLineEdit::textEdited, this, [this, stored](const QString &typed) {
        QList<TPatDiaRec> known{stored};
        for (int i = 0; i < cxComboBoxShortList->count(); ++i) {
            const auto [code, text] = SplitDiagnosis(cxComboBoxShortList->itemText(i));
            known << TPatDiaRec{.code = code, .name = text};
        }
        ClearNameOfAnother(EditDiagnoseText, typed, known);
    });
    EditDiagnosisCode->setText(stored.code);
    EditDiagnoseText->setText(stored.name);
    on(cxComboBoxShortList, &QComboBox::activated, this, [this] {
        const auto [code, text] = SplitDiagnosis(cxComboBoxShortList->currentText());
        EditDiagnosisCode->setText(code);
        EditDiagnoseText->setText(text);
    });
    cxComboBoxShortList->installEventFilter(this);
    cxComboBoxShortList->view()->installEventFilter(this);
    on(remove, &QPushButton::clicked, this, [this] {
        cxComboBoxShortList->removeItem(cxComboBoxShortList->currentIndex());
        cxComboBoxShortList->setCurrentIndex(-1);
    });
}

void TFormEcSelectDiagnose::SetShortList(const QString &lines)
{
    cxComboBoxShortList->clear();
    cxComboBoxShortList->addItems(lines.split(QRegularExpression("[\r\n]+"), Qt::SkipEmptyParts));
    cxComboBoxShortList->setCurrentIndex(-1);
}

QString TFormEcSelectDiagnose::GetShortList() const
{
    QString lines;
    for (int i = 0; i < cxComboBoxShortList->count(); ++i)
        lines += cxComboBoxShortList->itemText(i) + "\r\n";
    return lines;
}

void TFormEcSelectDiagnose::changeEvent(QEvent *event)
{
    TZVStoredPosForm::changeEvent(event);
    // Not earlier: in a list that drops down before that, one Enter takes a diagnosis and stores it.
    if (event->type() != QEvent::ActivationChange || !isActiveWindow() || std::exchange(activated_, true))
        return;
    if (!EditDiagnosisCode->text().isEmpty()) {
        OKButton()->setFocus();
    } else if (!cxComboBoxShortList->count()) {
        EditDiagnosisCode->setFocus();
    } else {
        cxComboBoxShortList->setFocus();
        QTimer::singleShot(0, this, [this] {
            if (isVisible())
                cxComboBoxShortList->showPopup();
        });
    }
}

// What is typed over the open list is the diagnosis, and no search in it: "M17.1" would take the "M54.5" that stands there.
bool TFormEcSelectDiagnose::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Show)
        object->installEventFilter(this);       // before the box itself, which has begun to listen for its search
    if (event->type() != QEvent::KeyPress)
        return TZVStoredPosForm::eventFilter(object, event);
    const auto &key = static_cast<const QKeyEvent &>(*event);
    if (key.text().isEmpty() || !key.text()[0].isPrint() || key.text()[0].isSpace() || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return TZVStoredPosForm::eventFilter(object, event);
    if (object == cxComboBoxShortList || cxComboBoxShortList->view()->isVisible()) {
        cxComboBoxShortList->hidePopup();
        cxComboBoxShortList->setCurrentIndex(-1);
        EditDiagnosisCode->setFocus();
        EditDiagnosisCode->clear();
        EditDiagnoseText->clear();
    }
    QCoreApplication::sendEvent(EditDiagnosisCode, event);      // also what was typed before the list had closed, and still comes to it
    return true;
}

void TFormEcSelectDiagnose::SaveToShortList()
{
    const QString code = EditDiagnosisCode->text().trimmed(), text = EditDiagnoseText->text().trimmed();
    if (!CheckBoxSave->isChecked() || code.isEmpty())
        return;
    for (int i = 0; i < cxComboBoxShortList->count(); ++i) {
        const auto [knownCode, knownText] = SplitDiagnosis(cxComboBoxShortList->itemText(i));
        if (knownCode.compare(code, Qt::CaseInsensitive) != 0)
            continue;
        if (!text.isEmpty() && knownText != text)       // without the blank a leading digit would be read as part of the code
            cxComboBoxShortList->setItemText(i, code + (!text.isEmpty() && text[0].isDigit() ? ". " : ".") + text);
        return;
    }
    cxComboBoxShortList->addItem(code + ". " + text);
}

QString SelectPrinter(int ecPaymentType, bool ask)
{
    using Form = TFormEditPrinterSettings;
    if (Printers().names().isEmpty()) {
        MessageDlgDefault(Form::tr("No printers installed."), mtInformation, mbOK);
        return {};
    }
    if (ask)
        Form().ShowModal();
    const bool known = ecPaymentType >= pkCash && ecPaymentType <= pkInvoiceBasis;
    const QString stored = known ? TZVEconomySettings::LocalNode().ReadString(Form::keys[ecPaymentType - pkCash], {}) : QString();
    return stored.isEmpty() && ask ? Printers().standard() : stored;
}

#include "moc_smalldialogs.cpp"
