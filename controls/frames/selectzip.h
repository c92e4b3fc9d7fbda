#pragma once

// The place that a postal code stands for. Where several places share it the user chooses.
class TZVSelectZip {
public:
    QString ZipCode;                                    // looked up
    QString City, District, State, CityCode, DistrictCode, StateCode;       // empty when nothing was found or chosen

    bool Lookup();
};
