#pragma once

// A failure whose text the user may read.
class Error : public std::runtime_error {
public:
    explicit Error(const QString &text) : std::runtime_error(text.toStdString()), text_(text) {}
    const QString &Text() const { return text_; }

private:
    QString text_;
};

// A text or value that cannot be read as what it should be.
class ConvertError : public Error {
public:
    using Error::Error;
};
