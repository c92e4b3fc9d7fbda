#include "modules/communication/messages/communication_action.h"
#include "controls/addresscards.h"
#include "core/base/ansi.h"
#include "core/base/compress.h"
#include "core/base/text.h"
#include "core/facade/address.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/facade/getpatient.h"
#include "core/facade/journalexport.h"
#include "core/facade/levels.h"
#include "core/session/likeness.h"
#include "core/session/registrations.h"
#include "core/session/together.h"
#include "formats/xml/patientattributes.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_pages.h"
#include "modules/communication/messages/messageframes.h"
#include "modules/record/sending.h"
#include "shell/patients/getpatient.h"

namespace {
using Data = TZVCommunicationData;

QString Lines(QStringList texts)
{
    texts.removeAll(QString());
    return texts.join('\n');
}

QString NumberAndName(const TZVPerson &person)
{
    return person.GetCodeNumberText() + ' ' + person.name;
}

// What the message says beside what the register has, and the choice of a casebook.
class FilingAction : public TfrmCommunication_ActionBase {
    Q_DECLARE_TR_FUNCTIONS(TfrmCommunication_Action)

public:
    bool IsReadyToImport() const override { return MessageFrame && MessageFrame->IsReady(); }
    QString GetLogComment() const override { return cxBlobEdit1 ? ui::FieldText(cxBlobEdit1) : QString(); }
    QString GetPatientText() const override
    {
        return PatientCard2 ? PatientCard2->GetPatientName() + ' ' + PatientCard2->GetCodeNumber() : QString();      // none for a type that is not filed
    }
    QStringList GetFaults() const override { return MessageFrame && !MessageFrame->HasWords ? MessageFrame->Faults : QStringList(); }

protected:
    // The controls of the register's side that only some types have are handed in.
    void Build(QWidget *belowPatient = nullptr, QWidget *userCaption = nullptr, QWidget *users = nullptr)
    {
        using namespace ui;
        const auto header = root.Header();
        const TXMLNode patient = header.Patient();
        TCodeNumberHandler number = GetCodeNumberHandler();
        number.SetCodeNumber(TextOf(patient, "CodeNumber"));
        QLabel *const lblPat = TextLabel("lblPat", Lines({number.GetDisplayText(), users ? TextOf(patient, "BirthDate") : QString(), TextOf(patient, "Name"),
                                                          TextOf(patient, "Address1"), (TextOf(patient, "ZipCode") + ' ' + TextOf(patient, "City")).trimmed(),
                                                          TextOf(patient, "PhoneNumber"), TextOf(patient, "MobilePhone")}));
        QLabel *const lblUser = TextLabel("lblUser", Lines({TextOf(header.Receiver(), "Name"), TextOf(header.Receiver(), "Title"),
                                                            TextOf(header.Receiver(), "PhoneNumber")}));
        lblCaseBook = TextLabel("lblCaseBook", {});
        PatientCard2 = new TZVPatientAddressCard;
        PatientCard2->setObjectName("PatientCard2");
        InitPatientCard(PatientCard2);
        cmbCaseBooks = MakeField<QComboBox>("cmbCaseBooks", {}, Wide::LongChoice);
        cxBlobEdit1 = MakeField<QPlainTextEdit>("cxBlobEdit1");
        cxBlobEdit1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);       // what room the choices leave
        cxBlobEdit1->setMinimumHeight(3 * cxBlobEdit1->fontMetrics().lineSpacing());
        on(cxBlobEdit1, &QPlainTextEdit::textChanged, this, [this] { MarkModified(); });

        const auto head = [](const QString &text) {
            auto *const label = new QLabel(text);
            SetLabelLook(label, true, false);
            return label;
        };
        auto *const sides = new QGridLayout;
        sides->setHorizontalSpacing(16);
        sides->setVerticalSpacing(8);
        sides->addWidget(head(tr("Info in message")), 0, 1);
        sides->addWidget(head(tr("Info in ZRK")), 0, 2);
        int line = 0;
        for (const auto &[caption, label] : {std::pair{tr("Patient"), lblPat}, {tr("Reciever"), lblUser}, {tr("Casebook"), lblCaseBook}}) {
            sides->addWidget(head(caption), ++line, 0, Qt::AlignTop);
            sides->addWidget(label, line, 1);
            label->setAlignment(Qt::AlignTop);
        }
        auto *const registered = new QVBoxLayout;
        registered->setSpacing(6);
        registered->addWidget(PatientCard2);
        lblDoubleReg = MakeField<QLabel>("lblDoubleReg");
        SetLabelLook(lblDoubleReg, true, true);
        registered->addLayout(belowPatient ? row(belowPatient, lblDoubleReg) : row(lblDoubleReg));
        registered->addStretch();
        sides->addLayout(registered, 1, 2);
        if (users)
            sides->addLayout(row(users, userCaption), 2, 2, Qt::AlignTop);
        sides->addLayout(row(cmbCaseBooks), 3, 2, Qt::AlignTop);
        sides->setColumnStretch(1, 2);
        sides->setColumnStretch(2, 3);
        auto *const Panel1 = new QWidget;
        sides->setContentsMargins(0, 0, 0, 0);
        Panel1->setLayout(sides);
        Panel1->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
        MessageFrame->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
        setLayout(areas(page(Panel1, MessageFrame, group(tr("Comment to log"), cxBlobEdit1))));
        setFocusProxy(users ? users : cmbCaseBooks);
        on(cmbCaseBooks, &QComboBox::currentIndexChanged, this, [this] {
            MarkModified();
            ChooseCaseBook(false);
        });

        MessageFrame->Message = root;
        MessageFrame->MsgType = message.type;
        MessageFrame->FromAddressID = message.fromAddress;
        MessageFrame->Received = message.created;
        MessageFrame->OnReadyChange = [this] {
            OnStatusChange();
            if (MessageFrame->IsReady())
                MarkModified();
        };
        MessageFrame->InitMessage();
    }

    // Of two patients with the number none is taken, nor one who was born on another day: clinics give out reserve numbers of their own.
    // The numbers of twins differ in one digit, so neither is taken when it was the other's record that is answered.
    void MatchPatient()
    {
        PatientFromMessage = false;
        ChoosePatient({});
        const QString number = TextOf(root.Header().Patient(), "CodeNumber").trimmed();
        if (number.isEmpty())
            return;
        const Recordset found = Ask(&IGetPatient::FindPatientByCodeNumber, number);
        if (found.RecordCount() != 1)
            return;
        const auto id = found.Get<PatientID>("PatientID");
        if ((PatientFromMessage = MayBeBornOn(found.Date("BirthDate")) && !MessageFrame->AnswersOther(id)))
            ChoosePatient(FrameData()->LoadPatient(id));
    }

    bool MayBeBornOn(DateTime registered) const
    {
        const DateTime said = BirthDateInMessage();
        return said.IsEmpty() || registered.IsEmpty() || registered.Day() == said;
    }

    TZVPerson NamedPerson() const
    {
        const TXMLNode patient = root.Header().Patient();
        TZVPerson named;
        named.name = TextOf(patient, "Name").simplified();
        named.codeNumber = TextOf(patient, "CodeNumber").trimmed();
        named.birthDate = BirthDateInMessage();
        named.sex = TextOf(patient, "Sex");
        return named;
    }

    DateTime BirthDateInMessage() const { return DateTime(QDate::fromString(TextOf(root.Header().Patient(), "BirthDate"), "yyyy-M-d")); }

    bool IsSurePatient(const TZVPerson &named) const
    {
        return IsTakenFor(named, MessageFrame->GetPatientID(), tr("The message is about %1.\nThe chosen patient is %2.\nIs this the same person?"));
    }

    void ChoosePatient(const TZVPatient &patient)
    {
        FillPatientCard(PatientCard2, patient);
        lblDoubleReg->setText(patient.doubleReg ? tr("Double registered!") : QString());
        MessageFrame->SetPatient(patient.patientID, patient.isPrivate);
    }

    void WarnOfDouble() const
    {
        if (!lblDoubleReg->text().isEmpty())
            MessageDlgDefault(tr("Patient is doubleregistered !"), mtWarning, mbOK);
    }

    // Those in which the unit may do everything: access is given to units, not to users.
    void FillCaseBooks(UserDataID owner)
    {
        {
            const QSignalBlocker quiet(cmbCaseBooks);
            cmbCaseBooks->clear();
            MessageFrame->SetPlace(owner, CaseBookID(-1));
            for (Recordset rows = Ask(&IFrameSet::GetJournalTypes, FrameData()->unitID); !rows.Eof(); rows.Next())
                if (rows.Int("AccessType") == alAll)
                    cmbCaseBooks->addItem(rows.Text("Name"), rows.Int("JournalTypeID"));
            cmbCaseBooks->setCurrentIndex(cmbCaseBooks->count() == 1 ? 0 : cmbCaseBooks->findData(TZVCommunicationSettings::Load().defaCaseBook.value));
        }
        if (cmbCaseBooks->currentIndex() >= 0)
            ChooseCaseBook(true);
        MarkModified();
    }

    void ChooseCaseBook(bool automatic)
    {
        MessageFrame->SetPlace(MessageFrame->GetUserID(), CaseBookID(cmbCaseBooks->currentData().toInt()));
        CaseBookAutomatic = automatic;
    }

    void Log(const char *code, const QString &text) const { Ask(&ICommunication::AddInMessageLog, message.id, code, text); }
    void LogCaseBook() const
    {
        if (!CaseBookAutomatic)
            Log("CBSE", cmbCaseBooks->currentText());
    }

    TZVMessageFrame *MessageFrame = nullptr;
    TZVPatientAddressCard *PatientCard2 = nullptr;
    QLabel *lblCaseBook = nullptr, *lblDoubleReg = nullptr;
    QComboBox *cmbCaseBooks = nullptr;
    QPlainTextEdit *cxBlobEdit1 = nullptr;
    bool PatientFromMessage = false, CaseBookAutomatic = false;
};

// Documents and lab results: for which patient, for which user, into which casebook.
class TfrmCommunication_Action : public FilingAction {
public:
    void Prepare() override
    {
        using namespace ui;
        if (!(MessageFrame = TZVMessageFrame::Create(message.type))) {
            MessageDlgDefault(tr("Unprocessable message type"), mtInformation, mbOK);
            return;
        }
        QPushButton *const Button1 = button("Button1", tr("Find/Reg pat..."));
        ZVCBUser = MakeField<QLabel>("ZVCBUser");
        cmbUsers = MakeField<QComboBox>("cmbUsers", {}, Wide::LongChoice);
        Build(Button1, ZVCBUser, cmbUsers);
        ShowUserOrigin(false);
        for (Recordset users = Ask(&IFrameSet::GetUnitUsers, FrameData()->unitID); !users.Eof(); users.Next())
            cmbUsers->addItem(users.Text("Name"), users.Int("UserDataID"));
        cmbUsers->setCurrentIndex(-1);
        on(Button1, &QPushButton::clicked, this, [this] { FindPatient(); });
        on(cmbUsers, &QComboBox::currentIndexChanged, this, [this] {
            ReceiverFromMessage = false;
            ShowUserOrigin(false);
            const int chosen = CaseBookAutomatic || cmbUsers->currentIndex() < 0 ? -1 : cmbCaseBooks->currentIndex();     // all users have the same ones
            FillCaseBooks(UserDataID(cmbUsers->currentData().toInt()));
            if (chosen >= 0)
                cmbCaseBooks->setCurrentIndex(chosen), ChooseCaseBook(false);       // also where it is the usual one
            else if (const auto answered = MessageFrame->FindReferencedRow())   // a colleague has its question in the same casebook
                ChooseAnsweredCaseBook(answered->caseBook);
        });
        Propose();
        WarnOfDouble();
    }

    void Propose() override
    {
        MatchPatient();             // first: only a record of his can be the one that is answered
        cmbUsers->setCurrentIndex(-1);          // who has asked for another patient does not stay the receiver
        MatchReceiver();
        modified &= MessageFrame->Processable();          // else there is nothing to save
    }

    std::function<void()> Filing() override
    {
        const auto answered = MessageFrame->FindReferencedRow();        // it may have been filed or deleted since the message was opened
        TZVPerson named = NamedPerson();
        if (answered && named.name.isEmpty())           // some laboratories name nobody, only the order
            named.patientID = MessageFrame->GetPatientID();
        if (!IsSurePatient(named)) {
            ChoosePatient({});
            throw Error(tr("The message was not filed. Choose its patient, or ask the sender whose it is."));
        }
        return [this] {
            const DataRowID id = MessageFrame->ImportMessage();
            Data::AddInMessageComment(message.id, GetLogComment());
            Log("DRID", QString::number(id.value));
            if (!PatientFromMessage)
                Log("PASE", GetPatientText());
            if (UserFromReferencedRow || !ReceiverFromMessage)
                Log(UserFromReferencedRow ? "CLDR" : "CLSE", cmbUsers->currentText());
            LogCaseBook();
        };
    }

private:
    void MatchReceiver()
    {
        const UserID receiver = Ask(&ICommunication::GetReceiverUserID, message.fromAddress, TextOf(root.Header().Receiver(), "ID"));
        ReceiverFromMessage = receiver && ChooseUser(FrameData()->GetUserByUserID(receiver).userDataID);
        const auto answered = MessageFrame->FindReferencedRow();
        if (!answered)
            return TellOfDeleted();
        // A laboratory answers whoever has sent the order, also when the order names a colleague for the reply.
        const auto person = [](UserDataID user) { return FrameData()->GetUser(user).userID; };
        const bool isForColleague = answered->writer && person(answered->writer) == receiver && person(answered->owner) != receiver;
        if (ReceiverFromMessage && !isForColleague && ChooseAnsweredCaseBook(answered->caseBook))
            return;
        if (answered->owner && ChooseUser(FrameData()->GetCurrentUserDataID(answered->owner)))
            ShowUserOrigin(true);
        ChooseAnsweredCaseBook(answered->caseBook);
    }

    // It may have been deleted because it was written for the wrong patient.
    void TellOfDeleted()
    {
        lblCaseBook->setText(MessageFrame->AnswersDeleted() ? tr("The message answers a record that has been deleted.") : QString());
        SetLabelLook(lblCaseBook, false, true);
    }

    bool ChooseUser(UserDataID user)
    {
        const int index = cmbUsers->findData(user.value);
        if (index < 0)
            return false;
        const QSignalBlocker quiet(cmbUsers);
        cmbUsers->setCurrentIndex(index);
        FillCaseBooks(user);
        return true;
    }

    // Where the user may not file it, he chooses: in his usual casebook the answer would not be found with its question.
    bool ChooseAnsweredCaseBook(CaseBookID caseBook)
    {
        cmbCaseBooks->setCurrentIndex(cmbCaseBooks->findData(caseBook.value));
        CaseBookAutomatic = cmbCaseBooks->currentIndex() >= 0;
        lblCaseBook->setText(FrameData()->GetCaseBookName(caseBook));
        SetLabelLook(lblCaseBook, false, false);
        return CaseBookAutomatic;
    }

    void ShowUserOrigin(bool fromRecord)
    {
        UserFromReferencedRow = fromRecord;
        ZVCBUser->setText(fromRecord ? tr("User from datarow info") : tr("User"));
        SetLabelLook(ZVCBUser, false, fromRecord);
    }

    void FindPatient()
    {
        const TXMLNode said = root.Header().Patient();
        const auto data = NewPatientAttributes();
        const auto patient = data.Patient();
        for (const char *name : {"Name", "CodeNumber", "Sex", "PhoneNumber", "MobilePhone", "Email", "WorkPhone"})
            patient.Child(name).SetNodeText(TextOf(said, name));
        patient.SetNameMark(TextOf(said, "NMark"));
        if (QDate::fromString(TextOf(said, "BirthDate"), "yyyy-M-d").isValid())
            patient.SetBirthDate(TextOf(said, "BirthDate"));
        for (const char *name : {"Address1", "Address2", "ZipCode", "City", "Country", "State", "CityCode", "DistrictCode", "StateCode", "District"})
            patient.Address().Child(name).SetNodeText(TextOf(said, name));
        TGetPatientInterfaceImplementor choice;
        choice.SetPatientData(data);
        choice.SetFindPatient(true);
        const QPointer alive = this;
        const bool confirmed = choice.Execute();
        if (!alive)
            return;
        MarkModified();
        if (!confirmed)
            return;
        const PatientID id = choice.GetPatientIDs().first();
        const PatientID other = MessageFrame->AnswersOther(id);
        const bool isSure = !other
            || MessageDlgHelp(tr("The message answers a record of another patient. Do you want to continue?") + "\r\n\r\n" + Described(other, id), mtWarning,
                              mbYes | mbNo, {}, mbNo) == mrYes;
        if (!alive || !isSure)
            return;
        PatientFromMessage = false;
        ChoosePatient(FrameData()->LoadPatient(id));
        // In another casebook than where it was asked for, the answer would not be found with its order.
        const auto answered = MessageFrame->FindReferencedRow();
        const bool hasChosenUser = cmbUsers->currentIndex() >= 0 && !ReceiverFromMessage && !UserFromReferencedRow;
        const bool hasChosenCaseBook = cmbCaseBooks->currentIndex() >= 0 && !CaseBookAutomatic;
        if (!answered)
            TellOfDeleted();
        else if (!hasChosenUser && !hasChosenCaseBook)
            MatchReceiver();
        else if (!hasChosenCaseBook)
            ChooseAnsweredCaseBook(answered->caseBook);
        WarnOfDouble();
    }

    // It may be the same person, whose answer belongs in the casebook where it was asked for.
    static QString Described(PatientID other, PatientID chosen)
    {
        return IsSamePerson(other, chosen) ? OtherRegistration(other) : NumberAndName(FrameData()->LoadPerson(other));
    }

    QComboBox *cmbUsers = nullptr;
    QLabel *ZVCBUser = nullptr;
    bool ReceiverFromMessage = false, UserFromReferencedRow = false;
};

// A copy of a casebook from another clinic. It is filed by whoever is logged in, at the patient with the message's number.
class TfrmCommunication_CaseBook : public FilingAction {
public:
    void Prepare() override
    {
        MessageFrame = TZVMessageFrame::Create(message.type);
        Build();
        Propose();
        WarnOfDouble();
    }

    void Propose() override
    {
        MatchPatient();
        FillCaseBooks(FrameData()->GetUserByUserID(FrameData()->user.userID).userDataID);
    }

    std::function<void()> Filing() override
    {
        if (!MessageFrame->GetPatientID()) {
            MatchPatient();             // registered since
            WarnOfDouble();
        }
        if (!MessageFrame->GetPatientID()) {
            const QString number = TextOf(root.Header().Patient(), "CodeNumber").trimmed();
            if (number.isEmpty())
                throw Error(tr("The message has no patient ID, by which the casebook is filed. Ask the sender for a copy when the patient has one, or on paper."));
            QStringList holders;
            for (Recordset row = Ask(&IGetPatient::FindPatientByCodeNumber, number); !row.Eof(); row.Next())
                holders << NumberAndName(TZVPerson::FromRow(row)) + ", " + TZVPerson::FromRow(row).GetBirthDateText();
            if (!holders.isEmpty())
                throw Error(tr("The casebook was not filed. It is that of %1, %2, and here the patient ID is that of %3. If this is the same person, correct the date "
                               "of birth that is wrong.").arg(TextOf(root.Header().Patient(), "Name"),
                                                              TextOf(root.Header().Patient(), "BirthDate"), holders.join("; ")));
            // Whoever had the number before may be another: it can have been typed wrongly. Registered anew he would stand here twice.
            QStringList former;
            for (Recordset row = Ask(&IGetPatient::FindPatientsByCodeNumberHistory, number); !row.Eof(); row.Next())
                former << NumberAndName(TZVPerson::FromRow(row));
            if (!former.isEmpty())
                throw Error(tr("Nobody has the patient ID of the message now. Earlier it was that of %1. If this is the patient, ask the sender for a copy with the new "
                               "patient ID.").arg(former.join(", ")));
            throw Error(tr("The patient of the message is not registered with this patient ID. Enter it for the patient if he is registered with a reserve number, or else "
                           "register him. Then process the message again."));
        }
        if (!IsSurePatient(NamedPerson()))
            throw Error(tr("The casebook was not filed. Ask the sender whose it is."));
        const QString copy = FromAnsi(Inflate(Base64DecodeAnsi(root.Body().ZRKCasebook().Data().toLatin1())));
        return [this, copy] {
            Ask(&IJournalExport::ImportCasebook, copy, FrameData()->unitID, MessageFrame->GetCaseBookID(), MessageFrame->GetPatientID(),
                TextOf(root.Envelope().FromSystem(), "Name"), message.id);
            Data::AddInMessageComment(message.id, GetLogComment());
            LogCaseBook();
        };
    }
};

// Addresses of other systems on the network, with the types of message that each takes.
class TZVDownloadAddressInputMessage : public TfrmCommunication_ActionBase {
    Q_DECLARE_TR_FUNCTIONS(TZVDownloadAddressInputMessage)

public:
    void Prepare() override
    {
        using namespace ui;
        const auto side = [](const QString &caption, const QByteArray &suffix, QList<QLabel *> &labels) {
            QFormLayout *const values = form();
            for (const Part &part : Parts())
                AddRow(values, line(part.caption, labels.emplace_back(MakeField<QLabel>(part.label + suffix))));
            return group(caption, values);
        };
        chkAddressList->setObjectName("chkAddressList");
        setLayout(areas(page(group(tr("Addresses to import"), chkAddressList),
                             SideBySide(side(tr("Info in message"), "", said_), side(tr("Info in ZRK"), "ZRK", registered_)))));
        setFocusProxy(chkAddressList);
        for (const auto &address : Addresses()) {
            const QString name = TextOf(address.Address(), "Name"), doubt = DoubtAbout(address.Address(), name);
            (new QListWidgetItem(doubt.isEmpty() ? name : name + " - " + doubt, chkAddressList))->setCheckState(doubt.isEmpty() ? Qt::Checked : Qt::Unchecked);
        }
        on(chkAddressList, &QListWidget::currentRowChanged, this, [this] { ShowAddress(); });
        on(chkAddressList, &QListWidget::itemChanged, this, [this] { Changed(); });
        chkAddressList->setCurrentRow(0);
        if (chkAddressList->count())
            Changed();
    }

    bool IsReadyToImport() const override
    {
        for (int i = 0; i < chkAddressList->count(); ++i)
            if (IsTicked(i))
                return true;
        return false;
    }

    std::function<void()> Filing() override
    {
        return [this] {
            for (int i = 0; i < chkAddressList->count(); ++i)
                if (IsTicked(i))
                    Store(Addresses().Items(i));
            Data::AddInMessageComment(message.id, "EANDownload");
            Together::Then([this] { ShowAddress(); });
        };
    }

private:
    struct Part {
        const char *field, *label;
        QString caption;
    };
    static QList<Part> Parts()
    {
        return {{"Name", "lblName", tr("Name:")}, {"Address1", "lblAddress1", tr("Address1:")}, {"Address2", "lblAddress2", tr("Address2:")},
                {"ZipCode", "lblZipCode", tr("Zipcode:")}, {"City", "lblCity", tr("City:")}, {"Country", "lblCountry", tr("Country:")},
                {"EID", "lblEId", tr("EId:")}, {"PhoneNumber", "lblPhone", tr("Phonenumber:")}, {"FaxNumber", "lblFax", tr("Fax number:")},
                {"Email", "lblEmail", tr("Email:")}, {"State", "lblState", tr("State:")}};
    }
    static QString Said(const ZRKMessage::TXMLSystemType &address, const char *field) { return qstrcmp(field, "EID") ? TextOf(address, field) : address.ID(); }
    // Asked anew each time: another message, or this one a moment ago, may have brought the address.
    static Recordset Registered(const ZRKMessage::TXMLSystemType &address)
    {
        return address.ID().isEmpty() ? Ask(&IAddress::GetAddresses) : Ask(&IAddress::GetAddressByEID, address.ID());
    }
    // Whoever can send a message could otherwise put himself beside a known clinic, or in its place, and get its letters.
    static QString DoubtAbout(const ZRKMessage::TXMLSystemType &address, const QString &name)
    {
        const Recordset known = Registered(address);
        if (!known.IsEmpty())
            return known.Text("Name") == name ? QString() : tr("is \"%1\" here").arg(known.Text("Name"));
        return Ask(&IAddress::FindSimilarAddresses, name, QString(), QString(), QString()).IsEmpty() ? QString() : tr("there is another one of this name");
    }
    TXMLList<ZRKMessage::TXMLServiceAddress> Addresses() const { return root.Body().ZRKAddress().AsList(); }
    bool IsTicked(int index) const { return chkAddressList->item(index)->checkState() == Qt::Checked; }

    void Changed()
    {
        MarkModified();
        OnStatusChange();
    }

    void ShowAddress()
    {
        if (chkAddressList->currentRow() < 0)
            return;
        const auto address = Addresses().Items(chkAddressList->currentRow()).Address();
        const Recordset stored = Registered(address);
        int i = 0;
        for (const Part &part : Parts()) {
            said_[i]->setText(Said(address, part.field));
            registered_[i++]->setText(stored.Text(part.field));
        }
    }

    static void Store(const ZRKMessage::TXMLServiceAddress &sent)
    {
        Recordset address = Registered(sent.Address());
        if (address.IsEmpty()) {
            address.Append();
            address.Set("Active", true);
        }
        for (const Part &part : Parts())
            SetFieldAsString(address, part.field, Said(sent.Address(), part.field), true);
        address.Post();
        const AddressID id = Ask(&IAddress::SaveAddress, address);
        Recordset known = Ask(&IAddress::GetMessageTypes), taken = Ask(&IAddress::GetAddressMessageTypes, id);
        for (const TXMLNode &service : sent.Service()) {
            const QString type = TextOf(service, "ZRKMessageType");
            if (TextOf(service, "Action") != "Add" || !known.Locate("MsgType", type) || taken.Locate("MsgType", type))
                continue;
            taken.Append();
            taken.Set("AddressID", id);
            taken.Set("MsgType", type);
            taken.Set("ReceiptWanted", false);
            taken.Post();
        }
        Ask(&IAddress::SaveAddressMessageTypes, taken);
    }

    QListWidget *const chkAddressList = new QListWidget;
    QList<QLabel *> said_, registered_;
};
}

TfrmCommunication_ActionBase *TfrmCommunication_ActionBase::Create(const IncomingMessage &message, const ZRKMessage::TXMLZRKMessage &root)
{
    TfrmCommunication_ActionBase *action;
    if (message.type == "ZRKAddress")
        action = new TZVDownloadAddressInputMessage;
    else if (message.type == "ZRKCasebook")
        action = new TfrmCommunication_CaseBook;
    else
        action = new TfrmCommunication_Action;
    action->message = message;
    action->root = root;
    return action;
}

void TfrmCommunication_ActionBase::MarkModified()
{
    modified = true;
    OnChange();
}

void TfrmCommunication_ActionBase::Import()
{
    const std::function<void()> file = Filing();
    Together together;
    Ask(&ICommunication::MarkImported, message.id, message.status, message.takenBack);      // first: of two who file it at once, one is refused
    file();
    together.Commit();
    message.status = msProcessed;
    modified = false;
}

#include "moc_communication_action.cpp"
