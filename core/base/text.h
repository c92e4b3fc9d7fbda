#pragma once

// Fields of a separated text count from 1; every separator ends a field.
QString GetToken(const QString &text, int n, QChar separator, const QString &standard = {});     // standard: for an empty or missing field
QString DeleteToken(const QString &text, int n, QChar separator);
int CountTokens(const QString &text, QChar separator);
int GetIndexFromItemName(const QString &name);          // 12 for "OverView[12]", -1 without an index

QString ReplaceLineBreaks(const QString &text, const QString &replacement);
QString NormalizeLineBreaks(const QString &text);       // all CR LF, one final line break is dropped
QString EscapeXML(const QString &text);
QString WithoutAccents(const QString &text);            // as every keyboard has it: "Sorensen, Lukasz" for "Sørensen, Łukasz"

int ExtractLeadingNumber(const QString &text);          // the first run of digits, wherever it stands
QString FormatByteSize(qint64 bytes);
int CheckDigitMod10(const QString &digits);             // 10 for a text of zeros only, so that it never passes as a number
bool IsGUIDString(const QString &text);
QString CreateUniqueName(const QString &prefix);        // an identifier, if the prefix begins with a letter
QString GetLocaleLanguageAbbrev();                      // three letters

QString Base64EncodeAnsi(const QByteArray &bytes);
QByteArray Base64DecodeAnsi(const QByteArray &text);    // line breaks are allowed; throws ConvertError for what is no Base64
void Base64DecodeStream(QIODevice &source, QIODevice &target);
