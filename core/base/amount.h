#pragma once
#include "core/base/record.h"

// A sum of money, counted in ten-thousandths, so that seventy times 10,10 is exactly 707. Halves of a ten-thousandth are rounded to the
// even one. An Amount can be the member of a Field, a Column or a bound field, also inside std::optional.
//
//     const Amount fee = rows.Get<Amount>("Fee");
//     rows.Set("Tax", fee * (percent / (percent + 100)));
class Amount {
public:
    constexpr Amount() = default;
    explicit Amount(double number);                     // throws ConvertError from a hundred billion on, as products and quotients do
    static constexpr Amount FromCount(qint64 count)
    {
        Amount amount;
        amount.count_ = count;
        return amount;
    }
    static constexpr int decimals = 4;

    constexpr qint64 Count() const { return count_; }
    constexpr double ToDouble() const { return double(count_) / 10000; }
    operator QVariant() const { return ToDouble(); }    // as recordsets and reports carry it
    Amount Rounded(int decimals) const;

    constexpr auto operator<=>(const Amount &) const = default;
    constexpr explicit operator bool() const { return count_ != 0; }
    constexpr Amount operator-() const { return FromCount(-count_); }
    constexpr Amount operator+(Amount other) const { return FromCount(count_ + other.count_); }
    constexpr Amount operator-(Amount other) const { return FromCount(count_ - other.count_); }
    constexpr Amount &operator+=(Amount other) { return *this = *this + other; }
    constexpr Amount &operator-=(Amount other) { return *this = *this - other; }
    Amount operator*(double factor) const;
    Amount operator/(double divisor) const;
    friend Amount operator*(double factor, Amount amount) { return amount * factor; }

private:
    qint64 count_ = 0;
};

// In the forms of the workstation.
int CurrencyDecimals();
Amount RoundMoney(Amount amount);                                       // to those decimals
QString MoneyText(Amount amount, int decimals = CurrencyDecimals());    // "1 234,50 kr", as in lists and labels
QString NumberText(Amount amount, int decimals = 2);                    // "1 234,50"
QString FixedText(Amount amount, int decimals = 2);                     // "1234,50"
QString AmountEditText(Amount amount);                                  // "1234,50" and "0,125": no decimal is dropped

// Reads an amount with comma or point, whichever the workstation uses, and each of the texts above. Thousands are only read in the form in
// which the workstation shows them. Nothing for an empty text and for one that is no amount.
std::optional<Amount> ReadAmount(const QString &text);
inline constexpr char amountMask[] =            // what can be typed, "1.250,50" too
    "-?(\\d{0,11}([.,]\\d{0,4})?|\\d{1,3}((\\.\\d{3})+(,\\d{0,4})?|(,\\d{3})+(\\.\\d{0,4})?))";

template<> inline Amount Recordset::Get<Amount>(FieldKey field) const { return Amount(Double(field)); }
template<> inline Amount ReadField<Amount>(const Recordset &rows, int field) { return rows.Get<Amount>(field); }
template<> inline void WriteField<Amount>(Recordset &rows, int field, const Amount &value) { rows.Set(field, value.ToDouble()); }
