#include "modules/prescriptions/swedish/prescription_common.h"

// ISO 639-1. The names are printed on Swedish forms, whatever language the user works in.
const TNameValue &LanguageCodes()
{
    static const TNameValue sorted = [] {
        TNameValue languages{
            {"afar", "AA"}, {"abchasiska", "AB"}, {"afrikaans", "AF"}, {"amhariska", "AM"}, {"arabiska", "AR"}, {"assamesiska", "AS"},
            {"aymara", "AY"}, {"azeriska", "AZ"}, {"basjkiriska", "BA"}, {"vitryska", "BE"}, {"bulgariska", "BG"}, {"bihari", "BH"},
            {"bislama", "BI"}, {"bengali", "BN"}, {"tibetanska", "BO"}, {"bretonska", "BR"}, {"katalanska", "CA"}, {"korsikanska", "CO"},
            {"tjeckiska", "CS"}, {"walesiska", "CY"}, {"danska", "DA"}, {"tyska", "DE"}, {"dzhongkha", "DZ"}, {"grekiska", "EL"},
            {"engelska", "EN"}, {"esperanto", "EO"}, {"spanska", "ES"}, {"estniska", "ET"}, {"baskiska", "EU"}, {"persiska", "FA"},
            {"finska", "FI"}, {"fiji", "FJ"}, {"färöiska", "FO"}, {"franska", "FR"}, {"frisiska", "FY"}, {"iriska", "GA"},
            {"gaeliska", "GD"}, {"galiciska", "GL"}, {"guarani", "GN"}, {"gujarati", "GU"}, {"hausa", "HA"}, {"hebreiska", "HE"},
            {"hindi", "HI"}, {"kroatiska", "HR"}, {"ungerska", "HU"}, {"armeniska", "HY"}, {"interlingua", "IA"}, {"interlingue", "IE"},
            {"inupiak", "IK"}, {"indonesiska", "ID"}, {"isländska", "IS"}, {"italienska", "IT"}, {"inuktitut", "IU"}, {"japanska", "JA"},
            {"javanesiska", "JV"}, {"georgiska", "KA"}, {"kazakiska", "KK"}, {"grönländska", "KL"}, {"kambodianska", "KM"},
            {"kannada", "KN"}, {"koreanska", "KO"}, {"kashmiri", "KS"}, {"kurdiska", "KU"}, {"kirgiziska", "KY"}, {"latin", "LA"},
            {"lingala", "LN"}, {"laotiska", "LO"}, {"litauiska", "LT"}, {"lettiska", "LV"}, {"madagaskiska", "MG"}, {"maori", "MI"},
            {"makedonska", "MK"}, {"mayalam", "ML"}, {"mongoliska", "MN"}, {"moldaviska", "MO"}, {"marathi", "MR"}, {"malajiska", "MS"},
            {"maltesiska", "MT"}, {"burmesiska", "MY"}, {"nauriska", "NA"}, {"nepalesiska", "NE"}, {"nederländska", "NL"},
            {"norska", "NO"}, {"occitanska", "OC"}, {"afan (oromo)", "OM"}, {"oriya", "OR"}, {"punjabi", "PA"}, {"polska", "PL"},
            {"pashto", "PS"}, {"portugisiska", "PT"}, {"quechua", "QU"}, {"rätoromanska", "RM"}, {"kurundi", "RN"}, {"rumänska", "RO"},
            {"ryska", "RU"}, {"kinyarwanda", "RW"}, {"sanskrit", "SA"}, {"sindhi", "SD"}, {"sangho", "SG"}, {"serbokroatiska", "SH"},
            {"singalesiska", "SI"}, {"slovakiska", "SK"}, {"slovenska", "SL"}, {"samoiska", "SM"}, {"shona", "SN"}, {"somaliska", "SO"},
            {"albanska", "SQ"}, {"serbiska", "SR"}, {"siswati", "SS"}, {"sesotho", "ST"}, {"sundanesiska", "SU"}, {"svenska", "SV"},
            {"swahili", "SW"}, {"tamil", "TA"}, {"telugu", "TE"}, {"tajik", "TG"}, {"thailändska", "TH"}, {"tigrinja", "TI"},
            {"turkmenska", "TK"}, {"tagalog", "TL"}, {"setswana", "TN"}, {"tonganska", "TO"}, {"turkiska", "TR"}, {"tsonga", "TS"},
            {"tatariska", "TT"}, {"twi", "TW"}, {"uiguriska", "UG"}, {"ukrainska", "UK"}, {"urdu", "UR"}, {"uzbekiska", "UZ"},
            {"vietnamesiska", "VI"}, {"volapük", "VO"}, {"wolof", "WO"}, {"xhosa", "XH"}, {"jiddisch", "YI"}, {"yoruba", "YO"},
            {"zhuang", "ZA"}, {"kinesiska", "ZH"}, {"zulu", "ZU"},
        };
        languages.Sort();
        return languages;
    }();
    return sorted;
}

bool IsLabelLanguage(const QString &name)
{
    static const QStringList printable = QString("AM AR CS DE EL EN ES FA FI FR HU IT KU PL RO RU SH SO SQ TI TR VI ZH").split(' ');
    const QString code = LanguageCodes().GetValue(name);
    return printable.contains(code) && LanguageCodes().GetNameOfValue(code) == name;
}
