#pragma once

constexpr qint64 mostPixels = 130'000'000;      // that are read: a file can claim any size

// An image with what its file says about how it is stored.
struct ImageFile {
    enum Format { Bmp, Jpeg, Tiff, Gif, Png };
    enum Compression { Group4 = 4, PackBits = 32773 };      // of a TIFF: the values of its tag

    QImage image;                       // with its resolution; black and white is held as grey
    Format format = Bmp;
    int compression = PackBits;
    int quality = 95;                   // of a JPEG, and of a TIFF that is coded like one
    bool blackAndWhite = false;         // one bit a pixel
    int pages = 1;                      // of the file; the image is one of them

    QString Extension() const;          // "jpg"
};

void SetResolution(QImage &image, double dotsPerInch);
QByteArray LoadPicture(const QString &fileName);        // for the next one; throws Error, also for a device: it can be read without end
// Whatever its name was; throws Error with the reason. No drawing (SVG): it can have other files read, and a device without an end.
ImageFile ReadImageFile(const QByteArray &bytes, int page = 0);
QImage PictureOf(const QByteArray &bytes);              // the same for what is only shown: as it is, or none
QByteArray WriteImageFile(const ImageFile &file);       // nothing without an image
