#pragma once
#include "core/base/error.h"

enum TKeywordValueType : quint8 { kvtNone, kvtDate, kvtTime, kvtText, kvtMask, kvtCustom };
QString KeywordValueTypeToString(int type);

// What the owner of the editor knows of a keyword.
struct TKeywordProperties {
    TKeywordValueType ValueType = kvtNone;
    int TermID = 0;                     // of the keyword's term; 0 none, negative: it is not in the keyword list
    bool operator==(const TKeywordProperties &) const = default;
};

// A paragraph as the editor reads it. A short heading followed by a tab is a keyword, what follows is its value; tabs before the
// heading make it a sub-keyword. The item numbers are those of the text it was read from.
struct TParagraph {
    QString Keyword;                    // empty for a plain paragraph
    int Level = 0;                      // 0 plain, 1 top keyword, n with n - 1 tabs before it
    int FirstItemNo = 0, KeywordItemNo = -1;
    int ValueItemNo = 0;                // the one after the keyword's tab; the first one of a plain paragraph
    int FirstLineEndItemNo = 0, LastItemNo = 0;
    TKeywordProperties KeywordProp;
    bool IsValid = false;               // the first line is a value that the keyword's term allows
    QString FirstLineText;              // of keywords that have a value type
    bool AskAgain = false;              // the owner's answer failed

    bool IsKeyword() const { return Level > 0; }
    bool HasValueType() const { return IsKeyword() && KeywordProp.ValueType != kvtNone; }
    bool IsValidValueItem(int item) const { return IsValid && ValueItemNo <= item && item <= FirstLineEndItemNo; }
};

struct TKeywordParent {
    QString Keyword;
    int TermID;
};

// A place in a paragraph, which counts from 0. The offset counts from 1; a tab and a line break are one character each.
struct TParaPos {
    int Para = -1, Offset = -1;
    auto operator<=>(const TParaPos &) const = default;
};

// A place in an item: before the first character of a text it is 1, before a tab 0.
struct TItemPos {
    int Item = 0, Offset = 0;
    auto operator<=>(const TItemPos &) const = default;
};

// A paragraph to load. The text is tagged as the editor's tags say.
struct TParaRec {
    QString Keyword;
    int TermID = 0;
    int Level = 0;
    QString Value, Text;
    TKeywordValueType ValueType = kvtNone;
};
using TParaRecs = QList<TParaRec>;

// How the marks of a tagged text are spelled. What is empty is neither written nor read.
enum TKeywordTag {
    ktTab, ktLineBreak, ktParaOpen, ktParaClose, ktKeywordOpen, ktKeywordClose, ktValueOpen, ktValueClose, ktTextOpen, ktTextClose,
    ktEmphasizedOpen, ktEmphasizedClose, ktSuperscriptOpen, ktSuperscriptClose, ktSubscriptOpen, ktSubscriptClose,
    ktStrikeoutOpen, ktStrikeoutClose, ktIDOpen, ktIDClose, ktValueTypeOpen, ktValueTypeClose, ktCount
};
using TKeywordTagStrings = std::array<QString, ktCount>;
extern const TKeywordTagStrings HTMLTagStrings, KeywordTextTagStrings;
extern const TKeywordTagStrings NoteTagStrings;         // of stored notes: never change them

class EListError : public Error {
public:
    using Error::Error;
};
