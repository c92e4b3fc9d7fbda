#pragma once
#include "modules/patients/propertypage.h"

class PictureCanvas;

// Cuts a photo out of a picture, which can be moved, zoomed, turned and made lighter or richer in colour.
class TFramePatPictureEdit : public QWidget {
    Q_OBJECT

public:
    explicit TFramePatPictureEdit(QSize clip);

    void LoadImage(const QImage &picture);              // no larger than a photo needs
    QImage GetClippedBitmap() const;
    bool HandleKey(int key);                            // the arrows move the picture, plus and minus zoom

private:
    void Render();
    void Turn(int quarters);
    QImage source_;
    int quarterTurns_ = 0;                              // clockwise, before it is mirrored
    bool mirrored_ = false;
    PictureCanvas *const canvas_;
    QSlider *const sldZoom;
    QSpinBox *const seGamma, *const seSaturation;
    QLabel *const lblZoom, *const lblSize;
};

class TAttrib_Picture : public TZVEditPropertyFrame {
    Q_OBJECT

public:
    explicit TAttrib_Picture(QWidget *parent);
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void Announce() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void FillSources();                                 // of the menu: a file, and every scanner
    void LoadFromFile();
    void EditPicture(const QImage &picture);
    void Apply();
    void UpdateButtons();

    QImage photo_;
    QLabel *const imgPicture;
    TFramePatPictureEdit *const editor_;
    QPushButton *const btnAcquire, *const btnDelete, *const btnEdit, *const btnApply;
};
