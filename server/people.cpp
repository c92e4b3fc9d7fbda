#include "server/people.h"

QString SelectPatient()
{
    return QString("SELECT %1, p.NMark, p.PhoneNumber AS HomePhone, p.WorkPhone, p.MobilePhone, p.Email, a.AddressType, a.CareOf, a.Address1, "
                   "a.Address2, a.ZipCode, a.City, a.District, a.State, a.Country, a.CityCode, a.DistrictCode, a.StateCode, "
                   "a.PhoneNumber AS AddressPhone, p.FDUserID, p.FDUnitID, p.FDStatus, p.InterpreterNeeded, p.Private, %2 "
                   "FROM Patient p LEFT JOIN PatientAddress a ON a.PatientAddressID = (SELECT x.PatientAddressID FROM PatientAddress x "
                   "WHERE x.PatientID = p.PatientID AND (x.Active = 1 OR x.Domiciled = 1) ORDER BY x.Active DESC, x.PatientAddressID LIMIT 1) ")
        .arg(fields::person, fields::doubleReg);
}

SqlValue CodeNumberKey(const QString &codeNumber)
{
    static const QRegularExpression passedOver(R"([\s-]+)");
    const QString key = QString(codeNumber).remove(passedOver).toUpper();
    return key.isEmpty() || key == QString(16, 'X') ? SqlValue(nullptr) : SqlValue(key);
}

Recordset InOrder(Recordset rows, const QString &sort)
{
    rows.SetSort(sort);
    Recordset sorted(rows.Fields());
    for (rows.First(); !rows.Eof(); rows.Next()) {
        QVariantList values;
        for (int i = 0; i < rows.FieldCount(); ++i)
            values << rows.Value(i);
        sorted.AddRow(std::move(values));
    }
    sorted.First();
    return sorted;
}
