#pragma once

#include <QDialog>

#include "analysis/runs/run_records.h"
#include "canvas/user_settings.h"

class QCheckBox;
class QLineEdit;
class QScrollArea;

// Asks what the user wants to see the values of. Rows that were accepted once are offered again.
class TraceParameterDialog : public QDialog {
  Q_OBJECT
 public:
  TraceParameterDialog(const UserSettings& settings, const QString& history_file, QWidget* parent);

  // What was accepted last.
  QList<TraceRow> rows() const { return rows_; }
  // Texts stay, also what is being typed.
  void untick_rows();

 private:
  struct Inputs {
    QCheckBox* is_ticked = nullptr;
    QList<QLineEdit*> texts = {};
  };

  QWidget* make_buttons();
  void show_rows();
  void add_row(const TraceRow& row);
  void enter(const Inputs& row);
  QList<TraceRow> typed_rows() const;
  void take_rows(const QString& history_file);

  const Language language_;
  QScrollArea* const area_;
  QList<Inputs> LineEdits_list_;
  QList<TraceRow> rows_;
};
