#pragma once
#include "controls/richtext/richstyle.h"

// While it lives, texts get the letters of paper: others read it, and tables have no room there in the large ones that a user may have chosen
// for his notes.
class PaperLetters {
public:
    PaperLetters()
    {
        for (int i = 0; i < sheet_.text.size(); ++i) {
            double &size = sheet_.text[i].size;
            own_ << size;
            size = std::min(size, i < rtValue ? 12.0 : RichTextStyle().size);
        }
    }
    ~PaperLetters()
    {
        for (int i = 0; i < own_.size(); ++i)
            sheet_.text[i].size = own_[i];
    }
    Q_DISABLE_COPY_MOVE(PaperLetters)

private:
    RichStyleSheet &sheet_ = TdmRichViewStyle::RVStyle();
    QList<double> own_;
};
