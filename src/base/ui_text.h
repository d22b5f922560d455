#pragma once

#include <QString>

enum class Language { English, Chinese };

// A text for the user in both languages; the place that shows it chooses one.
struct UiText {
  QString english;
  QString chinese;

  const QString& in(Language language) const {
    return language == Language::Chinese ? chinese : english;
  }

  // Fills %1, %2 and so on in both languages at once, so that an argument holding "%1" is safe.
  template <typename... Texts>
  UiText arg(const Texts&... texts) const {
    return {english.arg(QString(texts)...), chinese.arg(QString(texts)...)};
  }

  bool operator==(const UiText&) const = default;
};

inline UiText ui_text(const QString& english, const QString& chinese) { return {english, chinese}; }
