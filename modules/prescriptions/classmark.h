#pragma once

// The button on a drug line that tells its interaction class, pregnancy category or lactation group. It is hidden at first.
class ClassMark : public QAbstractButton {
    Q_OBJECT

public:
    enum Kind { Interaction, Pregnancy, Lactation };
    enum Level { Unknown, Harmless, Minor, Caution, Danger };

    ClassMark(const char *name, Kind kind);
    void DrawClassGlyph(const QString &classText);      // and shows it
    Level GetLevel() const;
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const Kind kind_;
};

// Pictures of Prescription_EditImages16
enum PrescriptionImage { piNone = -1, piNarcotic, piAddictive, piPrescriptionRequired = 3, piRecommended, piInterchangeable, piAdvisedAgainst };
