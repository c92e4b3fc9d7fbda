#include "frames/casebookexport.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/facade/classadmin.h"
#include "core/facade/frameset.h"
#include "core/facade/journalexport.h"
#include "core/session/framedata.h"
#include "core/session/likeness.h"
#include "core/session/userrights.h"
#include "frames/addresses/addressformlist.h"
#include "frames/casebookprintout.h"
#include "framework/module.h"

// Registrations and periods that end when the copy is sent. Unless Keep() is called, the destructor opens them again.
class Endings {
public:
    using Read = std::function<Recordset()>;
    using Save = std::function<void(const Recordset &row)>;

    Endings() = default;
    ~Endings()
    {
        for (const auto &restore : restore_)
            guarded(nullptr, restore);
    }
    Q_DISABLE_COPY_MOVE(Endings)

    void Keep() { restore_.clear(); }

    // Ends it today, or on its first day when that is still to come. False when it has ended already, or has an end that must not be moved.
    bool End(const Read &read, const Save &save, bool mayComeEarlier, AddressID school = {})
    {
        Recordset row = read();
        if (row.IsEmpty())
            return false;
        const DateTime last = std::max(Today(), row.Date("StartDate"));
        if (!row.IsNull("EndDate") && (!mayComeEarlier || row.Date("EndDate") <= last))
            return false;
        const auto write = [=](Recordset row, DateTime end, const QVariant &address) {
            row.Set("EndDate", end);
            if (school)
                address.isValid() ? row.Set("SchoolAddressID", address) : row.Clear("SchoolAddressID");
            row.Post();
            save(row);
        };
        const DateTime end = row.Date("EndDate");
        const QVariant address = school ? row.Value("SchoolAddressID") : QVariant();
        write(row, last, school.value);
        restore_.prepend([=] { write(read(), end, address); });
        return true;
    }

private:
    QList<std::function<void()>> restore_;
};

TZVExport::TZVExport(QWidget *owner)
    : TZVStoredPosForm(owner, "ufrmExportJournal"), cmbCaseBook(new ChoiceBox), ddModules(new TZVEditDropDown), lstModules(new QListWidget(this)),
      chkEndHealthCare(new QCheckBox(tr("End child healthcare"))), chkAgree(new QCheckBox),
      memComment(ui::MakeField("memComment", {}, QMetaType::fromType<QString>())),
      btnSend(ui::button("btnSend", tr("Send casebook"))), btnPrint(ui::button("btnPrint", tr("Print casebook...")))
{
    using namespace ui;
    helpContext = HelpContext(LookupHelpID("TZVExport"));
    auto *const image = new QLabel;
    image->setPixmap(Icon("sendcasebook").pixmap(32));
    cmbCaseBook->setObjectName("cmbCaseBook");
    ddModules->setObjectName("ddModules");
    lstModules->setObjectName("lstModules");
    lstModules->hide();
    chkEndHealthCare->setObjectName("chkEndHealthCare");
    chkAgree->setObjectName("chkAgree");
    const auto edit = [this](const char *name, const QString &caption, Wide width) {
        edits_ << static_cast<QLineEdit *>(MakeField(name, {}, QMetaType::fromType<QString>(), width));
        return line(caption, edits_.last());
    };
    QPushButton *const btnAddress = button("btnAddress", tr("&Address...")), *const btnDelete = button("btnDelete", tr("De&lete address"));
    const auto text = [](const QString &paragraph) {
        QWidget *const label = Item(paragraph).widget;
        QSizePolicy policy = label->sizePolicy();           // a new one would forget that a narrow text is higher
        policy.setHorizontalPolicy(QSizePolicy::Expanding);
        label->setSizePolicy(policy);
        return label;
    };
    lblPurpose = static_cast<QLabel *>(text({}));
    lblPurpose->setObjectName("lblPurpose");
    lblAgree = text(tr("I have performed an evaluation of permits and regulations regarding the copying of these medical records") + ' '
                    + tr("and have found that performing this procedure is in accordance to these.") + '\n'
                    + tr("This statement will be logged with the comment below."));
    lblAgree->installEventFilter(this);
    chkAgree->setAccessibleName(static_cast<QLabel *>(lblAgree)->text());
    chkAgree->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setLayout(column(
        row(image, lblPurpose),
        CaptionedField(cmbCaseBook, tr("Casebook:")),
        line(tr("Modules:"), ddModules),
        group(tr("To address:"),
            row(edit("edtPerson", tr("Person"), Wide::LongChoice), edit("edtTitle", tr("Title"), Wide::LongChoice)),
            edit("edtName", tr("Name"), Wide::Name),
            edit("edtAddress1", tr("Address 1"), Wide::Name),
            edit("edtAddress2", tr("Address 2"), Wide::Name),
            row(edit("edtZipCode", tr("Zipcode"), Wide::Code), edit("edtCity", tr("City"), Wide::LongChoice)),
            row(btnAddress, btnDelete)),
        chkEndHealthCare,
        row(chkAgree, lblAgree),
        line(tr("Comment:"), memComment),
        ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose", .first = {btnSend, btnPrint}})));
    on(cmbCaseBook, &QComboBox::currentIndexChanged, this, [this] {
        LoadModules();
        ButtonCheck();
    });
    on(ddModules, &TZVEditDropDown::PopUp, this, [this](TZVfrmPopUp *form) {
        lstModules->setFixedSize(std::max(ddModules->width(), lstModules->sizeHintForColumn(0) + 32),
                                 std::max(1, lstModules->sizeHintForRow(0)) * std::clamp(lstModules->count(), 1, 14) + 4);
        form->SetContents(lstModules);
        lstModules->show();
    });
    on(lstModules, &QListWidget::itemChanged, this, &TZVExport::ShowModules);
    on(edits_[2], &QLineEdit::textChanged, this, &TZVExport::ButtonCheck);
    on(chkAgree, &QCheckBox::toggled, this, &TZVExport::ButtonCheck);
    on(btnAddress, &QPushButton::clicked, this, &TZVExport::ChooseAddress);
    on(btnDelete, &QPushButton::clicked, this, &TZVExport::DeleteAddress);
    on(btnSend, &QPushButton::clicked, this, &TZVExport::SendCaseBook);
    on(btnPrint, &QPushButton::clicked, this, &TZVExport::PrintCaseBook);
    btnAddress->setDefault(true);
    SetExportKind('P');
    ButtonCheck();
    if (!PositionRestored())
        resize(680, 600);
}

void TZVExport::SetExportKind(char kind)
{
    kind_ = kind;
    chkEndHealthCare->setVisible(kind == 'C');
    QString purpose = tr("This function will let you print or send an electronic copy of the medical records in the selected casebook.");
    if (kind != 'P')
        purpose += '\n' + (kind == 'S' ? tr("It is for pupils who leave: sending and printing end their school attendance today.")
                                       : tr("It is for children who leave: sending and printing end their registration at the centre today."))
                   + ' ' + tr("A copy that ends nothing is made by \"Send / Print casebook...\" in the menu \"File\" of the child's own casebook.");
    lblPurpose->setText(purpose);
}

void TZVExport::showEvent(QShowEvent *event)
{
    if (!event->spontaneous() && !std::exchange(isLoaded_, true))
        guarded(this, [this] { LoadCaseBooks(); });
    TZVStoredPosForm::showEvent(event);
}

bool TZVExport::eventFilter(QObject *label, QEvent *event)
{
    if (label == lblAgree && event->type() == QEvent::MouseButtonRelease)
        chkAgree->toggle();
    return TZVStoredPosForm::eventFilter(label, event);
}

// What to send

CaseBookID TZVExport::GetCaseBookID() const
{
    return CaseBookID(cmbCaseBook->currentData().toInt());
}

// Within a casebook this one is exported. In "My work" the user chooses a type.
void TZVExport::LoadCaseBooks()
{
    const WaitCursor wait;
    ShowWhose();
    Recordset types = CoFrameSet::CreateRemote(FrameData()->host)->GetJournalTypes(FrameData()->ticket, FrameData()->unitID);
    for (types.First(); !types.Eof(); types.Next())
        cmbCaseBook->addItem(types.Text("Name"), types.Int("JournalTypeID"));
    const CaseBookID open = FrameData()->GetActiveCaseBookID();
    cmbCaseBook->setCurrentIndex(open ? cmbCaseBook->findData(open.value) : cmbCaseBook->count() == 1 ? 0 : -1);
    cmbCaseBook->setEnabled(!open);
    LoadModules();
    ButtonCheck();
}

// A list sends what is ticked, also when another row is selected.
void TZVExport::ShowWhose()
{
    QString title = tr("Send / print casebook");
    if (!fields_.isEmpty())
        title += "   " + NameAndNumber(FrameData()->LoadPerson(fields_.first().patientID));
    if (fields_.size() > 1)
        title += ' ' + tr("and %1 more").arg(fields_.size() - 1);
    setWindowTitle(title);
}

void TZVExport::LoadModules()
{
    QVariantList chosen;
    for (int i = 0; i < lstModules->count(); ++i)
        if (lstModules->item(i)->checkState() == Qt::Checked)
            chosen << lstModules->item(i)->data(Qt::UserRole);
    lstModules->clear();
    TZVUserRights *const rights = TZVUserRights::Instance();
    for (const TZVdaModule *const module : FrameData()->GetFirstContainerModules())
        if (module->GetModuleFlags() & mfCaseBook && module->GetModuleID() != miNone && IsCaseBookModule(module->GetModuleID()) && GetCaseBookID() && rights
            && (rights->IsModuleAllowedForCaseBookType(GetCaseBookID(), module->GetModuleID()) || chosen.contains(int(module->GetModuleID())))) {
            auto *const item = new QListWidgetItem(module->GetCaption(), lstModules);
            item->setData(Qt::UserRole, int(module->GetModuleID()));
            item->setCheckState(chosen.contains(item->data(Qt::UserRole)) ? Qt::Checked : Qt::Unchecked);
        }
    ShowModules();
}

void TZVExport::ShowModules()
{
    QStringList chosen;
    for (int i = 0; i < lstModules->count(); ++i)
        if (lstModules->item(i)->checkState() == Qt::Checked)
            chosen << lstModules->item(i)->text();
    ddModules->setText(chosen.isEmpty() ? tr("[ All modules ]") : chosen.join(", "));
}

QString TZVExport::GetModuleList() const
{
    QString all = "<i>", chosen = all;
    for (int i = 0; i < lstModules->count(); ++i) {
        const QString module = lstModules->item(i)->data(Qt::UserRole).toString() + "</i><i>";
        all += module;
        if (lstModules->item(i)->checkState() == Qt::Checked)
            chosen += module;
    }
    if (chosen != "<i>")
        return chosen + "</i>";
    // Measurements and growth have no module to choose here, only curves, and are part of the whole casebook.
    for (const TModuleID module : {miMeasurement, miGrowth})
        if (TZVUserRights::Instance()->IsModuleAllowedForCaseBookType(GetCaseBookID(), module))
            all += QString::number(module) + "</i><i>";
    return all + "</i>";
}

// To whom

void TZVExport::ChooseAddress()
{
    TZVAddressFormList addresses(this);
    if (addresses.ShowModal() == mrOk && SetAddress(addresses.ChosenAddressID, addresses.ChosenPersonID))
        btnSend->setFocus();
    ButtonCheck();
}

// Whether the casebook can be sent to this address. It can be printed for everybody.
bool TZVExport::SetAddress(AddressID address, int person)
{
    const auto server = CoJournalExport::CreateRemote(FrameData()->host);
    const Recordset place = server->GetAddress(FrameData()->ticket, address);
    if (place.IsEmpty())
        return false;
    address_ = address;
    person_ = person;
    Recordset types = server->GetAddressMessageTypes(FrameData()->ticket, address);
    sendPossible_ = types.Locate("MsgType", "ZRKCaseBook", true) && !place.Text("EID").trimmed().isEmpty();
    FillAddr(server->GetPerson(FrameData()->ticket, person), place);
    return sendPossible_;
}

void TZVExport::FillAddr(const Recordset &person, const Recordset &address)
{
    const std::pair<const Recordset &, const char *> values[] = {{person, "Name"}, {person, "Title"}, {address, "Name"},
                                                                 {address, "Address1"}, {address, "Address2"},
                                                                 {address, "ZipCode"}, {address, "City"}};
    for (int i = 0; i < edits_.size(); ++i) {
        const auto &[rows, field] = values[i];
        edits_[i]->setText(rows.IsEmpty() ? QString() : rows.Text(field));
        edits_[i]->setReadOnly(i < 2 ? person_ > 0 : bool(address_));
    }
}

void TZVExport::DeleteAddress()
{
    address_ = {};
    person_ = -1;
    sendPossible_ = false;
    FillAddr({}, {});
    edits_.first()->setFocus();
}

void TZVExport::ButtonCheck()
{
    const bool may = GetCaseBookID() && chkAgree->isChecked();
    btnSend->setEnabled(may && sendPossible_);
    btnPrint->setEnabled(may && !edits_[2]->text().isEmpty());
}

// Sending and printing

bool TZVExport::EndChildCare(const TExportFields &child, Endings &endings) const
{
    const Ticket &ticket = FrameData()->ticket;
    const auto server = CoJournalExport::CreateRemote(FrameData()->host);
    const bool ended = endings.End([=] { return server->GetChildCareRegistration(ticket, child.registrationGUID); },
                                   [=](const Recordset &row) { server->SaveChildCareRegistration(ticket, row); }, false);
    if (chkEndHealthCare->isChecked())
        endings.End([=] { return server->GetChildHealthCare(ticket, child.patientID); },
                    [=](const Recordset &row) { server->SaveChildHealthCare(ticket, row); }, false, address_);
    return ended;
}

void TZVExport::SendCaseBook()
{
    const WaitCursor wait;
    const Ticket &ticket = FrameData()->ticket;
    const QString host = FrameData()->host, comment = ui::FieldValue(memComment, QMetaType::fromType<QString>()).toString();
    while (!fields_.isEmpty()) {
        const TExportFields patient = fields_.first();
        Endings endings;
        if (kind_ == 'S' && patient.attendanceID <= 0) {
            MessageDlgDefault(tr("The selected pupil does not have an school attendance."), mtInformation, mbOK);
            return accept();
        }
        // The receiver files the copy by code number. A child without one would leave here and arrive nowhere, so the user is asked.
        if (const TZVPerson person = FrameData()->LoadPerson(patient.patientID); person.codeNumberType != "C"
            && MessageDlgHelp(tr("%1 has no patient ID, and a clinic files the casebooks that it receives by it.\nDo you want "
                                 "to send this one all the same?").arg(DescribePerson(person)),
                              mtWarning, mbYes | mbNo, {}, mbNo) != mrYes)
            return;
        TModalResult withPrivate = mrNo;
        if (const int count = CoJournalExport::CreateRemote(host)->CountPrivateEntries(ticket, GetCaseBookID(), patient.patientID, GetModuleList()))
            withPrivate = MessageDlgHelp(tr("Private entries in the casebook of %1: %2.\nDo you want to send them too?")
                                             .arg(DescribePerson(FrameData()->LoadPerson(patient.patientID)), QString::number(count)),
                                         mtConfirmation, mbYes | mbNo | mbCancel, {}, mbNo);
        if (withPrivate == mrCancel)
            return;
        if (kind_ == 'S')
            endings.End([=] { return CoClassAdmin::CreateRemote(host)->GetPupilAttendance(ticket, patient.attendanceID); },
                        [=](const Recordset &row) { CoClassAdmin::CreateRemote(host)->SaveSchoolTransfer(ticket, row); }, true);
        else if (kind_ == 'C')
            EndChildCare(patient, endings);
        CoJournalExport::CreateRemote(host)->SendCaseBook(ticket, GetCaseBookID(), patient.patientID, GetModuleList(), address_, person_,
                                                          FrameData()->unitID, comment, withPrivate == mrYes);
        endings.Keep();
        fields_.removeFirst();          // sent: after an error only the others are sent again
        ShowWhose();
    }
    accept();
}

void TZVExport::PrintCaseBook()
{
    const Ticket &ticket = FrameData()->ticket;
    const QString host = FrameData()->host;
    const auto tell = [](const QString &text) { MessageDlgDefault(text, mtError, mbOK); };
    const CaseBookPrintout printout(kind_ == 'S' ? tpSchool : kind_ == 'C' ? tpChildCare : tpPatient);
    if (printout.GetState() == CaseBookPrintout::NotInstalled)
        return tell(tr("No printout is installed."));
    if (printout.GetState() != CaseBookPrintout::Ready)
        return tell(tr("The printout cannot be used on this computer."));

    Endings endings;
    CaseBookPrintout::Order order{.caseBook = GetCaseBookID(), .receiver = edits_[2]->text(), .modules = GetModuleList(),
                                  .comment = ui::FieldValue(memComment, QMetaType::fromType<QString>()).toString()};
    QStringList leftOut;
    for (const TExportFields &patient : fields_) {
        bool isPrinted = kind_ == 'P';
        if (kind_ == 'C')
            isPrinted = EndChildCare(patient, endings);
        else if (kind_ == 'S' && patient.attendanceID <= 0)
            MessageDlgDefault(tr("The selected pupil does not have an school attendance."), mtInformation, mbOK);
        else if (kind_ == 'S')
            isPrinted = endings.End([=] { return CoJournalExport::CreateRemote(host)->GetSchoolAttendance(ticket, patient.attendanceID); },
                                    [=](const Recordset &row) { CoJournalExport::CreateRemote(host)->SaveSchoolAttendance(ticket, row); }, true);
        if (isPrinted)
            order.patients << patient.patientID;
        else
            leftOut << FrameData()->LoadPatient(patient.patientID).name;
    }
    if (!order.patients.isEmpty() && !printout.Run(order))
        return;
    endings.Keep();
    fields_.clear();
    if (!leftOut.isEmpty())                             // these children had left before
        tell(tr("The casebook was not printed.") + '\n' + leftOut.join('\n'));
    accept();
}

#include "moc_casebookexport.cpp"
