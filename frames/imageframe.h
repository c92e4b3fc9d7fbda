#pragma once
#include "controls/imagefile.h"
#include "controls/scanner.h"
#include "core/base/moduleid.h"
#include "core/base/recordset.h"
#include "frames/inkframe.h"

enum TZVImageMode { imScanDocument, imTwainPicture, imFilePicture, imStoredImage };

// One image: scanned, opened or stored; zoomed, turned, cropped and drawn on. Its host stores it.
//     frame->SetImageMode(imStoredImage);
//     frame->SetupInk(vsEdit, settings);
//     frame->SetInkXML(ink);
//     frame->LoadImage(bytes);
class TZVImgFrame : public QWidget {
    Q_OBJECT

public:
    explicit TZVImgFrame(QWidget *parent = nullptr);

    QString InitialDir;
    double Resolution = 150;                            // of a scan
    qint64 MaxSize = 0, RecommendedSize = 0;            // 0: no limit
    bool StandaloneViewer = false;                      // a window's only content; set it before the mode
    QComboBox *const cmbImgType;                        // with the name: see ShowLabSource
    QLineEdit *const edtAttaName;

    void SetImageMode(TZVImageMode mode);
    void ShowLabSource();
    void HideCrop();
    void SetupInk(TViewState state, const TZVInkSettings &settings);
    void SetInkXML(const QString &text);
    void LoadImage(const QByteArray &bytes);
    void AcquireImage();                                // as the button for scanning or opening does

    bool IsModified() const { return modified_; }
    QByteArray SaveImageToStream() const;               // a stored image keeps its bytes until it is turned or cropped
    QString GetInkXML() const;
    QString GetFileExtension() const { return file_.image.isNull() ? QString() : file_.Extension(); }
    QString GetImageInfoText() const;
    const Recordset &GetPrintDataSet();                 // AttaName, Attachment: the image with its ink; a row for each page

    // A selection that waits for the user's answer is only shown: the image is whole until it is applied.
    bool CropSelectionActive() const { return crop_ == Crop::Waiting; }
    void ApplyCrop();
    void ClearCrop();

signals:
    void Modified();
    void FolderChosen();
    void ResolutionChanged();
    void SizeChanged();                                 // what GetImageInfoText tells

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    enum class Crop { Idle, Armed, Selecting, Waiting };
    void ChooseSource();
    void FillResolutions();
    std::optional<ImageFile> ScanImage();
    bool Take(ImageFile file, const QByteArray &read = {});
    bool CheckImageSize(qint64 size) const;
    void Hold(const ImageFile &file, const QByteArray &bytes);
    std::optional<ImageFile> GetPage(int page) const;
    void ShowPage(int page);
    void ImageEdited();
    void MarkChanged();
    void Rotate(int angle);
    void Flip();
    void CropClick();

    void ShowImage();
    double FittingZoom() const;
    void SetZoom(double zoom);
    void Fit();
    void UpdateControls();
    void Paint(const QRect &part);
    void Mouse(const QMouseEvent &event);
    void ScrollBy(QPoint pixels);
    TFrameInk *Ink() const { return page_ ? nullptr : ink_; }          // it lies on the first page
    bool Draws() const { return Ink() && ink_->IsEditable(); }

    QToolBar *bar_;
    QAction *btnScan, *btnSource, *btnCrop, *btnPrevious, *btnNext;
    QAction *resolutionCaption_, *resolutionSpin_, *resolutionList_;
    QList<QAction *> viewTools_, editTools_;
    QSpinBox *const cxSpinResolution;
    QComboBox *const cbResolution;
    QLabel *const lblResolution, *const lblZoom, *const lblPages, *const lblNoScanner;
    QWidget *const pnlLabSource, *const canvas_;
    QScrollArea *const ScrollBox1;
    TFrameInk *ink_ = nullptr;

    TZVImageMode mode_ = imStoredImage;
    QList<ScanSource> sources_;
    QPointer<QProcess> search_;         // for them
    int source_ = 0;
    static inline QString lastSource_;         // the next page lies in the same scanner
    ImageFile file_;
    mutable QByteArray bytes_;          // of the image as it stands, once they have been made
    int page_ = 0;                      // the one that file_ holds
    QMap<int, ImageFile> turned_;       // other pages that the reader has turned
    QImage reduced_;                    // for a zoom below 100 %
    QString unshownInk_;                // stored ink that cannot be shown here
    Recordset printed_;
    double zoom_ = 1;
    bool modified_ = false, followsSize_ = false;       // until the user zooms, a large image is fitted anew
    Crop crop_ = Crop::Idle;
    QPoint corner_, grabbed_;
    QRect selection_;
};
