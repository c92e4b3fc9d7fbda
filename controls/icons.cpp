#include "controls/style.h"
#include <QSvgRenderer>

// In the global namespace, as Q_INIT_RESOURCE asks for: a static library's resources are left out of the program unless something names them.
static void InitIcons()
{
    Q_INIT_RESOURCE(icons);
}

namespace {
QImage Faded(QImage image)      // what cannot be used: grey, at 55 %
{
    image = image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (auto *pixel = reinterpret_cast<QRgb *>(image.scanLine(y)), *end = pixel + image.width(); pixel != end; ++pixel) {
            const int grey = qGray(*pixel);
            *pixel = qRgba(grey, grey, grey, qAlpha(*pixel) * 55 / 100);
        }
    return image;
}

// Drawn anew for each size, so nothing is ever scaled.
class SvgIcon : public QIconEngine {
public:
    SvgIcon(const QString &name, const QString &badge) : name_(name), badge_(badge) {}

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override
    {
        const QString key = QString("%1 %2 %3 %4 %5").arg(name_, badge_).arg(size.width()).arg(size.height()).arg(mode == QIcon::Disabled);
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;
        QImage image(size, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        for (const QString &layer : {name_, badge_})
            if (!layer.isEmpty()) {
                QSvgRenderer svg(":/icons/" + layer + ".svg");
                svg.setAspectRatioMode(Qt::KeepAspectRatio);
                svg.render(&painter);
            }
        painter.end();
        pixmap = QPixmap::fromImage(mode == QIcon::Disabled ? Faded(image) : image);
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }
    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        const double scale = std::max(1.0, std::abs(painter->combinedTransform().m11()) + std::abs(painter->combinedTransform().m12()));
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * scale).toSize(), mode, state));
    }
    QSize actualSize(const QSize &size, QIcon::Mode, QIcon::State) override { return size; }
    QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override { return {{16, 16}, {24, 24}, {32, 32}}; }
    QIconEngine *clone() const override { return new SvgIcon(*this); }
    QString key() const override { return "zrk"; }
    QString iconName() override { return name_; }
    bool isNull() override { return false; }

private:
    QString name_, badge_;
};
}

QIcon Icon(const QString &name, const QString &badge)
{
    static const bool ready = (InitIcons(), true);
    Q_UNUSED(ready);
    if (!QFile::exists(":/icons/" + name + ".svg")) {
        qWarning("There is no icon \"%s\"", qPrintable(name));
        return {};
    }
    return QIcon(new SvgIcon(name, badge));
}
