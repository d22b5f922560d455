#pragma once

#include <QInputDialog>
#include <QMessageBox>

#include "base/ui_text.h"

// These return at once and delete themselves when the user has answered.
void show_message(QMessageBox::Icon icon, const UiText& title, const UiText& text,
                  Language language, QWidget* parent);
void show_warning(const UiText& text, Language language, QWidget* parent);
// `text` and `number` stand in the field at first; the lowest number is 0.
QInputDialog* ask_for_text(const UiText& title, const UiText& label, const QString& text,
                           Language language, QWidget* parent);
QInputDialog* ask_for_number(const UiText& title, const UiText& label, int number, int highest,
                             Language language, QWidget* parent);

// Pasted text can have line breaks, which a field shows as blanks; no word in a page has them.
QString in_one_line(const QString& text);
