#pragma once

// Pictures of one size that callers address by number.
class ImageList {
public:
    explicit ImageList(int size = 16) : size_(size) {}

    int Size() const { return size_; }
    int Count() const { return int(pictures_.size()); }
    QIcon Get(int index) const { return pictures_.value(index); }          // an empty icon outside the list
    int Add(const QIcon &picture)
    {
        pictures_ << picture;
        return Count() - 1;
    }
    void Insert(int index, const QIcon &picture) { pictures_.insert(index, picture); }
    void Draw(QPainter *painter, QPoint at, int index, bool enabled = true) const
    {
        Get(index).paint(painter, QRect(at, QSize(size_, size_)), Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
    }

private:
    int size_;
    QList<QIcon> pictures_;
};
