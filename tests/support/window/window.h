#pragma once

// What a user does in a window. All of it answers false when the widget is missing, hidden, disabled or read-only.
bool Type(QWidget &window, const char *name, const QString &text);      // in place of what stands there; in a list the entry is chosen
bool Trigger(QWidget &window, const char *name);                        // a button, tick or action

// Waits for the next modal dialog and lets the function answer it: AnswerDialog([](QWidget &d) { Trigger(d, "btnOk"); });
void AnswerDialog(std::function<void(QWidget &dialog)> answer);

// In a dialog that asks for a file. QFileDialog::selectFile() alone does nothing once the name has the focus, the name alone nothing before.
void ChooseFile(QWidget &dialog, const QString &name);

// Makes every caption twice as long, as other languages do: install it before a form is made.
class LongTexts : public QTranslator {
public:
    LongTexts() { QCoreApplication::installTranslator(this); }
    QString translate(const char *context, const char *text, const char *disambiguation, int n) const override;
    bool isEmpty() const override { return false; }
};
