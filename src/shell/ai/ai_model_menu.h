#pragma once

#include <QObject>
#include <QPointer>

class AiModelKeys;
class QDialog;
class QMenu;
class QWidget;
struct UserSettings;

// Lets the user choose the AI model that is asked, and asks for its key.
class AiModelMenu : public QObject {
  Q_OBJECT
 public:
  // The window is that over which the key is asked for.
  AiModelMenu(QMenu& menu, AiModelKeys& models, QWidget& window, const UserSettings& settings);

 private:
  void fill(QMenu& menu);
  void change_ai_model(const QString& model);

  AiModelKeys& models_;
  QWidget& window_;
  const UserSettings& settings_;
  QPointer<QDialog> key_dialog_;
};
