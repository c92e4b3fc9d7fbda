#include "modules/national_billing/talon/talon_codes.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "core/base/ansi.h"
#include "core/base/library.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"

namespace {
INameValue Numbered(int first, int digits, const QStringList &names)
{
    INameValue codes{{"", " "}};
    for (const QString &name : names)
        codes.Add(name, QString("%1").arg(first++, digits, 10, QChar('0')));
    return codes;
}

INameValue Specialities()
{
    INameValue codes{{"", " "}};
    const auto add = [&](const QString &entries) {
        for (const QString &entry : entries.split(';'))
            codes.Add(entry.section(' ', 0, 0) + " - " + entry.section(' ', 1), entry.section(' ', 0, 0));
    };
    add("A011 Kardiologs;A012 Reimatologs;A013 Pneimonologs;A014 Endokrinologs;A015 Nefrologs;A016 Gastroenterologs;"
        "A141 Onkologijas ginekologs;A151 Neonatologs;A1510 Bernu alergologs;A152 Bernu infektologs;A153 Bernu kardiologs;"
        "A154 Bernu reimatologs;A155 Bernu pneimonologs;A156 Bernu endokrinologs;A157 Bernu nefrologs;A158 Bernu gastroenterologs;"
        "A159 Bernu hematoonkologs;A161 Onkologs kimijterapeits;A162 Onkologijas kirurgs;A163 Onkologijas apaksspecialitate;"
        "A191 Bernu psihiatrs;A231 Ortodonts;A232 Periodontologs");
    for (int method = 1; method <= 59; ++method)
        if (method <= 55 || method == 59)
            add(QString("M%1 Arstniecibas metode %2").arg(method, 2, 10, QChar('0')).arg(method));
    add("P01 Internists;P02 Aimenes arsts;P03 Kirurgs;P04 Neirokirurgs;P05 Torakalais kirurgs;P06 Sirds kirurgs;P07 Asinsvadu kirurgs;"
        "P08 Urologs;P09 Plastikas kirurgs;P10 Transplantologs;P11 Medicinas genetikis;P12 Bernu kirurgs;P13 Traumatologs, ortopeds;"
        "P14 Ginekologs, dzemdibu specialists;P15 Pediatrs;P16 Onkologs;P17 Hematologs;P18 Anesteziologs, reanimatologs;P19 Psihiatrs;"
        "P20 Neirologs;P21 Bernu neirologs;P22 Oftalmologs;P23 Otolaringologs;P24 Infektologs;P26 Mutes, sejas un zoklu kirurgs;"
        "P27 Dermatologs, venerologs;P28 Narkologs;P31 Radiologs terapeits;P35 Rehabilitologs;P44 Arodslimibu arsts");
    for (const int further : {1, 2, 3, 9, 11, 15, 18})
        add(QString("PP%1 Papildspecialitate %2").arg(further, 2, 10, QChar('0')).arg(further));
    return codes;
}

// The list exists before a message about it is shown: a frame that is painted behind the message may ask for it.
const INameValue &Once(std::optional<INameValue> &list, const char *name, const QString &failure)
{
    if (!list) {
        list.emplace();
        *list = CoTalonCodes::LoadResource({}, name, failure);
    }
    return *list;
}
}

const INameValue &CoTalonCodes::PayerCodes()
{
    static const INameValue codes = Numbered(0, 1, {"Valsts", "Pacients", "Apdroðinâtâjs", "Darba devçjs", "Cits maksâtâjsclass"});
    return codes;
}

const INameValue &CoTalonCodes::InsurerCodes()
{
    static const INameValue codes = Numbered(1, 2, {"A/S Balta", "Baltijas mârketinga kompânija", "Baltijas transporta apdroðinâðana BTA",
        "Baltikums", "Balva", "Ergo Dzîvîba", "Parekss apdroðinâðana", "Rîgas slimokase (RSK)", "Salamandra Baltic", "Sezam Life Latvia",
        "Ergo Latvija", "IF Latvija", "Baltikums Dzîvîba"});
    return codes;
}

const INameValue &CoTalonCodes::TerritoryCodes()
{
    static const INameValue codes{{"", " "}, {"Kurzemes", "10"}, {"Rîgas", "12"}, {"Zemgales", "13"}, {"Vidzemes", "14"}, {"Latgales", "15"}};
    return codes;
}

const INameValue &CoTalonCodes::UnitTypeCodes()
{
    static const INameValue codes = Numbered(0, 1, {"cits", "uznemšanas nodala", "traumpunkts", "neatliekamas mediciniskas palidzibas stacija",
                                                    "dienas stacionars", "dežurarsts"});
    return codes;
}

const INameValue &CoTalonCodes::AssistanceTypeCodes()
{
    static const INameValue codes = Numbered(0, 1, {"cita veida", "stacionara pacientam", "konsultacija", "tiešas pieejamibas specialista konsultacija"});
    return codes;
}

const INameValue &CoTalonCodes::EpisodeCodes()
{
    static const INameValue codes = Numbered(1, 1, {"akutu saslimšanu vai traumu", "pirmoreiz muža diagnosticetu hronisku slimibu",
        "iepriekš diag-nosticetas hroniskas slimibas paasinajumu", "profilaktisko apskati, vakcinaciju, patronažu",
        "dinamis-ku noverošanu hronisku slimibu gadijuma", "citiem iemesliem", "tikai paligkabinetu pakalpojumu"});
    return codes;
}

const INameValue &CoTalonCodes::SpecialityCodes()
{
    static const INameValue codes = Specialities();
    return codes;
}

const INameValue &CoTalonCodes::PatientGroupCodes()
{
    static std::optional<INameValue> codes;
    return Once(codes, "ZRKTalonPatientGroups", tr("Failed to load patient groups!"));
}

const INameValue &CoTalonCodes::ManipulationCodes()
{
    static std::optional<INameValue> codes;
    return Once(codes, "ZRKTalonManipulations", tr("Failed to load manipulations!"));
}

INameValue CoTalonCodes::LoadResource(const QString &folder, const QString &name, const QString &failure)
{
    QByteArray bytes;
    const LibraryResult result = ReadLibraryEntry(folder, name, bytes);
    if (result == LibraryRead)
        return ReadTalonResourceText(bytes);
    if (result == LibraryMissing)
        MessageDlgDefault(tr("Function LoadLibrary failed: Zrkresource.dll"), mtError, mbOK);
    MessageDlgDefault(failure + "\r\n" + tr("Get the latest ZRKResource.dll"), mtWarning, mbOK);
    return {};
}

INameValue ReadTalonResourceText(const QByteArray &bytes)
{
    const std::optional<QStringConverter::Encoding> marked = QStringConverter::encodingForData(bytes);
    const QString text = marked ? QStringDecoder(*marked).decode(bytes) : FromAnsi(bytes);
    INameValue codes;
    for (const QString &line : text.section(QChar(0), 0, 0).split('\n'))
        if (const qsizetype tab = line.indexOf('\t'); !line.trimmed().isEmpty())
            codes.Add(line.mid(tab + 1).trimmed(), tab < 0 ? QString() : line.left(tab).trimmed());
    return codes;
}

QStringList PatientGroupsOf(const QString &text)
{
    QStringList codes;
    for (const QString &code : text.split(','))
        if (!code.trimmed().isEmpty())
            codes << code.trimmed();
    return codes;
}

QComboBox *MakeCodeBox(const char *name, const INameValue &codes, bool codesAlone)
{
    auto *const box = ui::MakeField<QComboBox>(name, {}, codesAlone ? ui::Wide::Code : ui::Wide::Name);
    const QStringList names = codes.GetNames(), values = codes.GetValues();
    for (qsizetype i = 0; i < names.size(); ++i)
        box->addItem(codesAlone ? values[i] : names[i], values[i]);
    return box;
}

void ChooseCode(QComboBox *box, const QString &code)
{
    box->setCurrentIndex(std::max(0, box->findData(code.trimmed())));
}

void ApplyPayerRule(QComboBox *payer, QComboBox *insurer)
{
    const auto apply = [=] {
        constexpr int insurerPays = 3;
        insurer->setEnabled(payer->currentIndex() == insurerPays);
    };
    apply();
    on(payer, &QComboBox::currentIndexChanged, insurer, apply);
    on(ChoiceBox::Of(payer), &ChoiceBox::Picked, insurer, [=] {
        if (payer->hasFocus() && insurer->isEnabled() && insurer->isVisible())
            insurer->showPopup();
    });
}

QList<TTalonReferral> TTalonReferral::Load(const TRegItem &settings)
{
    QList<TTalonReferral> all;
    const TRegItem *const stored = settings.FindItem("Referrals");
    for (int i = 0; stored && i < stored->Count(); ++i) {
        const QString values = stored->GetChild(i)->GetValueAsString();
        all.append({values.section(';', 0, 0), values.section(';', 1, 1), values.section(';', 2, 2), values.section(';', 3)});     // an alias may hold ";"
    }
    return all;
}

void TTalonReferral::Save(TRegItem &settings, const QList<TTalonReferral> &all)
{
    settings.DeleteItem("Referrals");
    for (const TTalonReferral &one : all)
        settings.WriteValueList("Referrals\\Referral[]", {one.code, one.unitCode, one.specialityCode.trimmed(), one.alias.trimmed()});
}

TRegItem *TZVTalonSettings::OwnNode()
{
    return FrameData()->settings->GetItem(ModuleSettingsPath(miTalon));
}

TZVTalonSettings TZVTalonSettings::Load()
{
    return TZVCustomSettings(OwnNode()).Read<TZVTalonSettings>();
}

TZVTalonSettings TZVTalonSettings::Of(UserID user)
{
    return TZVCustomSettings(GetTalonSettingsNode(user, FrameData()->unitID).get()).Read<TZVTalonSettings>();
}

void TZVTalonSettings::Save() const
{
    TZVCustomSettings(OwnNode()).Write(*this);
}

std::unique_ptr<TRegItem> GetTalonSettingsNode(UserID user, UnitID unit)
{
    const TZVFrameData &session = *FrameData();
    if (!user || user == session.user.userID)
        return session.settings->CloneItem(ModuleSettingsPath(miTalon));
    return LoadSettingsForUser({session.host, session.ticket, user, unit}, ModuleSettingsPath(miTalon), false);
}
