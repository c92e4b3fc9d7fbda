#pragma once

// Days since 30 December 1899, the time as the fraction; local time without zone. Callers subtract, truncate and compare such
// values, and stored files hold them as numbers.
class DateTime {
public:
    constexpr DateTime() = default;                                     // no date
    constexpr explicit DateTime(double days) : days_(days) {}
    DateTime(QDate date, QTime time = QTime(0, 0));                     // an invalid date gives no date
    explicit DateTime(const QDateTime &value);

    constexpr double Value() const { return days_; }
    constexpr bool IsEmpty() const { return days_ <= noDate; }          // no date: shown as an empty text, stored as null
    DateTime Day() const;                                               // midnight of the day
    QDate ToQDate() const;                                              // invalid for no date
    QTime ToQTime() const;
    QDateTime ToQDateTime() const;
    DateTime AddMinutes(int minutes) const;
    DateTime AddDays(int days) const { return IsEmpty() ? *this : DateTime(days_ + days); }
    DateTime AddMonths(int months) const;

    // Half a millisecond apart is the same moment: sums of fractions are not exact.
    friend bool operator==(DateTime a, DateTime b) { return std::llround(a.days_ * 86400000.0) == std::llround(b.days_ * 86400000.0); }
    friend std::weak_ordering operator<=>(DateTime a, DateTime b)
    {
        return std::llround(a.days_ * 86400000.0) <=> std::llround(b.days_ * 86400000.0);
    }
    friend double operator-(DateTime a, DateTime b) { return a.days_ - b.days_; }    // in days

private:
    static constexpr double noDate = -657434.0;
    double days_ = noDate;
};

constexpr DateTime EmptyDate{-657434.0};

// The one clock of client and server; tests set it.
DateTime Now();
DateTime Today();
void SetNow(DateTime moment);       // stands still there; EmptyDate lets it run again
