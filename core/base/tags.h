#pragma once

// Fills the marked tags of a text: "<#P_NAME>", "<#WINDOW_TEMPFILENAME.txt>".
class TZVStringPars {
public:
    QString StartMark = "<#", EndMark = ">";
    QChar Separator;                    // none: the tag has no argument
    QString DefaultValue;
    // Called once for all tags that are the same. False stops everything.
    std::function<bool(const QString &name, const QString &argument, QString &value)> OnTag;

    // A value may bring further tags with it. The rest of the text stays as it is after a tag that cannot be replaced, and after one
    // whose value begins with a tag. False when the handler has stopped it: the text is then as it was.
    bool Parse(QString &text) const;
};

// Names, addresses and notes are put into texts that are then searched for tags, split and run as commands. A guarded value has none of the
// signs that mean something there, whatever was typed. It is made plain again when the text is no longer read as commands.
QString GuardValue(const QString &text);
QString PlainValue(const QString &text);
QString ReplaceGuarded(const QString &text, const std::function<QString(const QString &sign)> &by);       // all else stays
