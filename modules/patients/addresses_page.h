#pragma once
#include "modules/patients/propertypage.h"

struct PatientAddress : EditedRow {
    int addressType = 0;                                // 0 the domicile address, the others as GetAddressTypeName tells
    bool active = false, domiciled = false;
    QString careOf, address1, address2, zipCode, city, district, state, country, phoneNumber, cityCode, districtCode, stateCode;

    bool HasData() const;                               // of an address; a telephone number alone is none

    static constexpr auto Fields()
    {
        using A = PatientAddress;
        return std::tuple{Field{"AddressType", &A::addressType}, Field{"Active", &A::active}, Field{"Domiciled", &A::domiciled}, Field{"CareOf", &A::careOf},
                          Field{"Address1", &A::address1}, Field{"Address2", &A::address2}, Field{"ZipCode", &A::zipCode}, Field{"City", &A::city},
                          Field{"District", &A::district}, Field{"State", &A::state}, Field{"Country", &A::country}, Field{"PhoneNumber", &A::phoneNumber},
                          Field{"CityCode", &A::cityCode}, Field{"DistrictCode", &A::districtCode}, Field{"StateCode", &A::stateCode}};
    }
};

// All addresses but the domicile, which stands on the page of the personal data. At most one of all is active, so they are stored
// together: this page takes the changed domicile address along.
class TAttrib_OtherAddresses : public PropertyRows<PatientAddress> {
    Q_OBJECT

public:
    explicit TAttrib_OtherAddresses(QWidget *parent);

    bool HasActiveAddress();
    void DeactivateAddresses();                         // the domicile address has become the active one
    Recordset GetAddresses();                           // as they stand here, with the stored domicile
    void SetDomicile(const std::optional<PatientAddress> &domicile);    // to store; none: unchanged
    void Write(IEditPatient::Changes &changes) override;

signals:
    void OnAddressChanged();                            // one of these has become the active one

protected:
    void Load() override;
    void Announce() override;
    void RowShown() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void Add();

    QComboBox *const cmbAddressType;
    QPushButton *const btnAdd, *const btnDelete;
    QCheckBox *const chkActive;
    QGroupBox *grpAddress_;
    std::optional<PatientAddress> domicile_;
};
