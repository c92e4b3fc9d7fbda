#include "frames/imageframe.h"
#include "formats/xml/drawdoc.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/fax.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
QByteArray Picture(ImageFile::Format format, QSize size = {200, 100})
{
    ImageFile file{.image = QImage(size, QImage::Format_RGB32), .format = format};
    file.image.fill(Qt::white);
    file.image.setPixelColor(1, 1, Qt::blue);
    SetResolution(file.image, 300);
    return WriteImageFile(file);
}

struct Frame : TZVImgFrame {
    explicit Frame(TZVImageMode mode, bool withInk = false, const QString &ink = {}, TViewState state = vsEdit)
    {
        resize(700, 500);
        show();
        SetImageMode(mode);
        SetupInk(state, {.inkEnabled = withInk, .inkColor = Qt::red});
        SetInkXML(ink);
    }
    void Drag(QPoint from, QPoint to) const
    {
        QWidget *const image = findChild<QWidget *>("ImagePanel");
        QTest::mousePress(image, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, image->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(image, &move);
        QTest::mouseRelease(image, Qt::LeftButton, {}, to);
    }
    QImage Printed() { return ReadImageFile(GetPrintDataSet().Bytes("Attachment")).image; }
};

// Each file dialog takes the next name; an empty one is Cancel.
void ChooseFiles(QStringList names)
{
    AnswerDialog([names](QWidget &dialog) mutable {
        const QString name = names.takeFirst();
        if (!names.isEmpty())
            ChooseFiles(names);
        name.isEmpty() ? static_cast<QDialog &>(dialog).reject() : ChooseFile(dialog, name);
    });
}
}

class TestImageFrame : public QObject {
    Q_OBJECT

private slots:
    void filesKeepFormatAndResolution()
    {
        for (const ImageFile::Format format : {ImageFile::Bmp, ImageFile::Jpeg, ImageFile::Tiff, ImageFile::Gif, ImageFile::Png}) {
            const QByteArray bytes = Picture(format);
            const ImageFile file = ReadImageFile(bytes);
            QCOMPARE(file.format, format);
            QCOMPARE(file.image.size(), QSize(200, 100));
            QVERIFY(format == ImageFile::Jpeg || file.image.pixelColor(1, 1) == Qt::blue);
            QVERIFY(format == ImageFile::Gif || file.image.dotsPerMeterX() == 11811);
            for (const qsizetype length : {qsizetype(12), bytes.size() / 2, bytes.size() * 9 / 10})
                QVERIFY_THROWS_EXCEPTION(Error, ReadImageFile(bytes.left(length)));
        }
        QVERIFY_THROWS_EXCEPTION(Error, LoadPicture("/dev/zero"));
    }

    void whatIsClearIsWhiteOnPaper()
    {
        ImageFile sketch{.image = QImage(20, 20, QImage::Format_ARGB32), .format = ImageFile::Png};
        sketch.image.fill(Qt::transparent);
        sketch.image.setPixelColor(1, 1, Qt::black);
        Frame frame(imStoredImage);
        frame.LoadImage(WriteImageFile(sketch));
        QCOMPARE(frame.Printed().pixelColor(1, 1), Qt::black);
        QCOMPARE(frame.Printed().pixelColor(5, 5), Qt::white);
    }

    void eachPageOfAFaxIsShownAndPrinted()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const QByteArray fax = Fax(Picture(ImageFile::Tiff), 100);
        const auto heights = [](TZVImgFrame &frame) {
            QList<int> printed;
            for (Recordset pages = frame.GetPrintDataSet(); !pages.Eof(); pages.Next())
                printed << ReadImageFile(pages.Bytes("Attachment")).image.height();
            return printed;
        };
        Frame frame(imFilePicture, true);
        frame.LoadImage(fax);
        QVERIFY(!Trigger(frame, "btnRotateLeft") && !Trigger(frame, "btnCrop") && !Trigger(frame, "btnPrevious"));
        QTest::keyClick(&frame, Qt::Key_Return);
        const auto *const place = frame.findChild<QLabel *>("lblPages");
        QVERIFY(place->text() == "Page 2 of 2" && !Trigger(frame, "btnNext"));
        frame.Drag({10, 10}, {50, 10});         // ink lies on the first page
        QVERIFY(frame.GetInkXML().isEmpty());
        QCOMPARE(heights(frame), (QList{100, 50}));
        QCOMPARE(frame.SaveImageToStream(), fax);

        Frame reader(imStoredImage, false, {}, vsView);
        reader.HideCrop();
        reader.LoadImage(fax);
        QVERIFY(Trigger(reader, "btnNext") && Trigger(reader, "btnRotateLeft") && Trigger(reader, "btnPrevious"));
        QCOMPARE(heights(reader), (QList{100, 200}));
        QCOMPARE(reader.SaveImageToStream(), fax);
    }

    void aScannedPageIsOneBitInGroup4()
    {
        QTemporaryDir folder;
        for (const auto &[name, text] : {std::pair("dll.conf", "test\n"), {"test.conf", "number_of_devices 2\nresolution_min 100.0\nresolution_max 400.0\nresolution_quant 100.0\ntest-picture \"Grid\"\n"}}) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
        }
        qputenv("SANE_CONFIG_DIR", folder.path().toLocal8Bit());
        Frame frame(imScanDocument);
        frame.Resolution = 180;
        QTRY_VERIFY_WITH_TIMEOUT(frame.findChild<QAction *>("btnSource")->isEnabled(), 20'000);
        QString scanners;
        AnswerDialog([&](QWidget &dialog) {
            for (int i = 0; i < 2; ++i)
                scanners += dialog.findChild<QComboBox *>("cmbSource")->itemText(i) + '|';
            Type(dialog, "cmbSource", "Noname frontend-tester, test:1");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(frame, "btnSource"));
        QCOMPARE(scanners, "Noname frontend-tester, test:0|Noname frontend-tester, test:1|");        // two of one make
        auto *const offered = frame.findChild<QComboBox *>("cbResolution");
        QVERIFY(offered->count() == 4 && offered->currentText() == "200" && frame.Resolution == 200);
        QTRY_VERIFY(offered->isVisible() && !frame.findChild<QWidget *>("cxSpinResolution")->isVisible());
        offered->setCurrentIndex(0);
        QVERIFY(Trigger(frame, "btnScan") && frame.IsModified());
        const QByteArray bytes = frame.SaveImageToStream();
        QCOMPARE(ReadImageFile(bytes).image.dotsPerMeterX(), 3937);
        QVERIFY(bytes.contains(QByteArray("\x03\x01\x03\0\x01\0\0\0\x04\0", 10)));      // tag 259 is 4
        const ImageFile read = ReadImageFile(bytes);
        QVERIFY(read.blackAndWhite && frame.GetFileExtension() == "tif");
        QCOMPARE(read.image.convertToFormat(QImage::Format_RGB32), frame.Printed().convertToFormat(QImage::Format_RGB32));
        const Frame nextPage(imScanDocument);
        QTRY_COMPARE_WITH_TIMEOUT(nextPage.findChild<QAction *>("btnScan")->toolTip(), "Selected source: Noname frontend-tester, test:1", 20'000);
    }

    void aFileThatIsTooLargeOrNotChosenLeavesPictureAndInk()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        QTemporaryDir folder;
        const auto write = [&](const char *name, const QByteArray &bytes) {
            QFile file(folder.filePath(name));
            return file.open(QIODevice::WriteOnly), file.write(bytes), file.fileName();
        };
        const QString large = write("Large.BMP", Picture(ImageFile::Bmp, {600, 600})), small = write("Small.bmp", Picture(ImageFile::Bmp));
        Frame frame(imFilePicture, true);
        frame.MaxSize = 500'000;
        frame.RecommendedSize = 50'000;
        Answers answers{mrOk, mrOk, mrOk, mrOk, mrOk, mrOk};
        ChooseFiles({large, small});
        frame.AcquireImage();
        QVERIFY2(answers.texts.size() == 2 && answers.texts[0].startsWith("Selected image exceeding maxsize:") && answers.texts[1].contains("recommended size"),
                 qPrintable(answers.texts.join('|')));
        frame.Drag({10, 10}, {50, 10});
        ChooseFiles({large, ""});
        frame.AcquireImage();
        QVERIFY(frame.Printed().width() == 200 && !frame.GetInkXML().isEmpty());
        ChooseFiles({small});
        frame.AcquireImage();
        QVERIFY(frame.GetInkXML().isEmpty());
    }

    void aSelectionChangesNothingUntilItIsAgreed()
    {
        Frame frame(imStoredImage);
        const QByteArray stored = Picture(ImageFile::Jpeg);
        frame.LoadImage(stored);
        Answers answers{mrNo, mrYes};
        for (int round = 0; round < 2; ++round) {
            QVERIFY(Trigger(frame, "btnCrop"));
            frame.Drag({120, 60}, {20, 10});
            QVERIFY(frame.CropSelectionActive());
            QCOMPARE(frame.SaveImageToStream(), stored);
            frame.Drag({5, 5}, {5, 5});
        }
        QCOMPARE(answers.texts.last(), "Do you want to crop this image?");
        QCOMPARE(ReadImageFile(frame.SaveImageToStream()).image.size(), QSize(100, 50));
    }

    void inkLiesInLayersAndFollowsTheImage()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const QByteArray stored = Picture(ImageFile::Png);
        Frame first(imStoredImage, true);
        first.LoadImage(stored);
        first.Drag({10, 20}, {150, 20});
        QCOMPARE(first.SaveImageToStream(), stored);
        QCOMPARE(first.Printed().pixelColor(100, 20), Qt::red);

        Frame second(imStoredImage, true, first.GetInkXML());
        second.LoadImage(stored);
        second.Drag({10, 80}, {150, 80});
        QAction *const former = second.findChild<QMenu *>("CheckListLayers")->actions().last();
        QCOMPARE(former->text(), "2024-06-15 AB Norra enheten");
        {
            auto *const list = second.findChild<QMenu *>("CheckListLayers");
            list->popup({});
            QTest::mouseClick(list, Qt::RightButton, {}, list->actionGeometry(former).center());
            QMenu *const menu = list->findChild<QMenu *>();
            QVERIFY(menu->isVisible() && former->isChecked());
            Answers asked;
            menu->close();
            menu->actions().last()->trigger();
            QCOMPARE(asked.texts, QStringList{"Delete layer?"});
        }
        former->setChecked(false);
        QCOMPARE(second.Printed().pixelColor(100, 20), Qt::white);
        QVERIFY(Trigger(second, "btnCrop"));
        second.Drag({50, 10}, {190, 90});
        second.ApplyCrop();
        QVERIFY(Trigger(second, "btnRotateRight") && Trigger(second, "btnFlip"));
        const QString ink = second.GetInkXML();
        const auto layers = GetDrawDoc(LoadXMLText(ink)).DrawReg();
        QCOMPARE(layers.Items(0).StrokeIDs() + ' ' + layers.Items(1).StrokeIDs(), "2 1");

        Frame viewed(imStoredImage, true, ink, vsView);
        viewed.LoadImage(second.SaveImageToStream());
        viewed.Drag({40, 10}, {40, 100});
        const QImage paper = viewed.Printed();
        QVERIFY(paper.pixelColor(70, 100) == Qt::red && paper.pixelColor(10, 100) == Qt::red);
        QVERIFY(paper.pixelColor(70, 20) == Qt::white && paper.pixelColor(40, 50) == Qt::white);

        QVERIFY(Trigger(first, "BitBtnDelete"));
        first.Drag({60, 5}, {60, 50});
        QVERIFY(first.GetInkXML().isEmpty());

        Answers answers;
        const QString foreign = "<DrawDoc><Ink>QUJD</Ink></DrawDoc>";
        Frame other(imStoredImage, true, foreign);
        other.LoadImage(stored);
        QVERIFY(other.GetInkXML() == foreign && !Trigger(other, "btnFlip") && answers.texts.first().startsWith("Image contains ink."));
    }

    void aJpegWithScansWithoutEndIsRefused()
    {
        const QByteArray picture = Picture(ImageFile::Jpeg);
        const qsizetype scan = picture.indexOf("\xFF\xDA"), end = picture.lastIndexOf("\xFF\xD9");
        QVERIFY(!ReadImageFile(picture).image.isNull());
        QVERIFY_THROWS_EXCEPTION(Error, ReadImageFile(picture.first(end) + picture.sliced(scan, end - scan).repeated(300) + picture.sliced(end)));
    }
};

TEST_CLASS(TestImageFrame)
#include "imageframe.moc"
