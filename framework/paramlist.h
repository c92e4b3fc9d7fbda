#pragma once

// Line breaks, blanks and the signs that divide a command text travel inside it as "¤" and two digits.
QString EncodeCommandText(const QString &text);
QString DecodeCommandText(const QString &text);

// The parameters of a module command, joined by ":": bare words, or a name, "|" and a value.
class TZVParamList {
public:
    TZVParamList() = default;
    explicit TZVParamList(const QString &text) { SetText(text); }

    void Clear() { items_.clear(); }
    int Count() const { return int(items_.size()); }

    void Add(const QString &name, const QString &value = {});       // keeps the value of a name that is already there
    void SetValue(const QString &name, const QString &value);
    void AddRaw(const QString &text);                               // one bare item
    void Remove(const QString &name);

    bool Has(const QString &name) const { return Find(name) >= 0; }
    QString GetValue(const QString &name) const;                    // names in any case; empty when absent, as is all below
    QString GetItemValue(int index) const;                          // the whole item, the text of a bare one
    QString GetItemName(int index) const;
    QString GetItemValuePart(int index) const;

    QString GetText() const { return items_.join(':'); }
    void SetText(const QString &text);

    bool operator==(const TZVParamList &) const = default;

private:
    int Find(const QString &name) const;
    QStringList items_;         // as they stand in the text, so that a command is written again as it was read
};
