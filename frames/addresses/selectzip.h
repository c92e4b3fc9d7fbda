#pragma once

// The place that a postal code stands for. Where several places share it the user chooses.
class TZVSelectZip {
public:
    QString ZipCode;                                    // looked up
    QString City, District, State, CityCode, DistrictCode, StateCode;       // empty when nothing was found or chosen

    bool Lookup();
};

// Looks the postal code up when its field is left with another text, and at Enter. Where the field serves several rows, another one may be
// current by then: "row" is called when the field is left, and its answer passed to "lookUp".
void OnZipCode(QLineEdit *field, std::function<int()> row, std::function<void(int row)> lookUp);
void OnZipCode(QLineEdit *field, std::function<void()> lookUp);

// Before a form is saved: a tool button or a letter with Alt leaves the focus in the field.
void FinishZipCode(QWidget *form);

// Fills in the place of the record's postal code. False when nothing was found or chosen.
template<class R> bool LookUpZipCode(R &record)
{
    TZVSelectZip zip{.ZipCode = record.zipCode.trimmed()};
    if (!zip.Lookup())
        return false;
    record.city = zip.City;
    record.state = zip.State;
    if constexpr (requires { record.district; })
        record.district = zip.District;
    if constexpr (requires { record.cityCode; }) {
        record.cityCode = zip.CityCode;
        record.districtCode = zip.DistrictCode;
        record.stateCode = zip.StateCode;
    }
    return true;
}
