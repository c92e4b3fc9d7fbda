#pragma once
#include <QtEndian>

// A TIFF file of two pages, made of one: the second is the upper half of it.
inline QByteArray Fax(QByteArray page, int height)
{
    constexpr int entry = 12, tagOfHeight = 257;
    const auto directory = qFromUnaligned<quint32>(page.constData() + 4);
    const int length = 2 + entry * qFromUnaligned<quint16>(page.constData() + directory);
    QByteArray second = page.mid(directory, length + 4);
    for (int field = 2; field < length; field += entry)
        if (qFromUnaligned<quint16>(second.constData() + field) == tagOfHeight)
            qToUnaligned(quint32(height / 2), second.data() + field + 8);
    qToUnaligned(quint32(page.size()), page.data() + directory + length);
    return page + second;
}
