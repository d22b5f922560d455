#pragma once

#include <QObject>

#include "base/ui_text.h"

// Somebody who is asked questions and may take long to answer.
class AnswerSource : public QObject {
  Q_OBJECT
 public:
  using QObject::QObject;

  virtual bool is_asking() const = 0;                 // an answer is awaited
  virtual UiText asked_name() const = 0;              // who is to give it
  virtual bool awaits_user() const { return false; }  // who has to decide how to go on
  virtual void give_up() = 0;

 signals:
  void asking_changed();
};
