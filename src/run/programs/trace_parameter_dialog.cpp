#include "run/programs/trace_parameter_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

#include "base/background.h"
#include "base/python_text.h"
#include "canvas/widgets/dialog_parts.h"
#include "run/programs/trace_history.h"

namespace {

struct Column {
  UiText heading;
  UiText example;
  QString TraceRow::*text;
};

const std::array<Column, 4>& columns() {
  static const std::array<Column, 4> all = {{
      {ui_text("Function or its line", "函数名或行号"), ui_text("whole file", "整个文件"),
       &TraceRow::function},
      {ui_text("Variables", "变量"), ui_text("x, total", "x, total"), &TraceRow::variables},
      {ui_text("Lists", "列表"), ui_text("rows, names", "rows, names"), &TraceRow::lists},
      {ui_text("Class attribute", "类属性"), ui_text("Order.price", "Order.price"),
       &TraceRow::class_attribute},
  }};
  return all;
}

}  // namespace

TraceParameterDialog::TraceParameterDialog(const UserSettings& settings,
                                           const QString& history_file, QWidget* parent)
    : QDialog(parent), language_(settings.language), area_(new QScrollArea) {
  setWindowTitle(ui_text("Trace Parameters", "追踪参数").in(language_));
  area_->setFrameShape(QFrame::NoFrame);
  area_->setWidgetResizable(true);
  area_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel(
      ui_text(
          "After the next run, \"Print Trace\" shows the values that the ticked rows name in the "
          "file that was run.",
          "下次运行后，可用“打印追踪记录”查看所运行文件中已勾选行各名称的值。")
          .in(language_)));
  layout->addWidget(area_);
  layout->addWidget(make_buttons());
  show_rows();

  connect(this, &QDialog::accepted, this, [this, history_file] { take_rows(history_file); });
  connect(this, &QDialog::rejected, this, &TraceParameterDialog::show_rows);
  const auto read = [history_file] { return read_trace_history(history_file); };
  in_background(this, read, [this](const QList<QList<TraceRow>>& history) {
    if (!rows_.isEmpty() || !typed_rows().isEmpty()) return;
    rows_ = history.value(0);
    show_rows();
  });
}

void TraceParameterDialog::untick_rows() {
  for (TraceRow& row : rows_) row.is_ticked = false;
  for (const Inputs& inputs : std::as_const(LineEdits_list_)) inputs.is_ticked->setChecked(false);
}

QWidget* TraceParameterDialog::make_buttons() {
  auto* buttons = make_dialog_buttons(*this, ui_text("OK", "确定").in(language_),
                                      ui_text("Cancel", "取消").in(language_));
  const QPushButton* add_button =
      buttons->addButton(ui_text("Add Row", "添加一行").in(language_), QDialogButtonBox::ResetRole);
  connect(add_button, &QPushButton::clicked, this, [this] {
    add_row({});
    enter(LineEdits_list_.last());
  });
  return buttons;
}

void TraceParameterDialog::show_rows() {
  auto* content = new QWidget;
  auto* grid = new QGridLayout(content);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setSpacing(10);
  grid->setAlignment(Qt::AlignTop);
  for (int i = 0; i < int(columns().size()); ++i)
    grid->addWidget(new QLabel(columns()[i].heading.in(language_)), 0, i + 1);
  area_->setWidget(content);
  LineEdits_list_.clear();
  for (const TraceRow& row : std::as_const(rows_)) add_row(row);
  if (rows_.isEmpty()) add_row({});
  enter(LineEdits_list_.first());
}

void TraceParameterDialog::add_row(const TraceRow& row) {
  auto* grid = static_cast<QGridLayout*>(area_->widget()->layout());
  const int place = grid->rowCount();
  Inputs& inputs = LineEdits_list_.emplace_back(Inputs{new QCheckBox});
  inputs.is_ticked->setChecked(row.is_ticked);
  grid->addWidget(inputs.is_ticked, place, 0);
  for (const Column& column : columns()) {
    auto* input = new QLineEdit(row.*column.text);
    input->setPlaceholderText(column.example.in(language_));
    connect(input, &QLineEdit::textEdited, inputs.is_ticked,
            [tick = inputs.is_ticked] { tick->setChecked(true); });
    inputs.texts += input;
    grid->addWidget(input, place, int(inputs.texts.size()));
    input->show();  // or it has no size yet
  }
}

// The dialog grows with its rows as long as it fits every screen; then they scroll.
void TraceParameterDialog::enter(const Inputs& row) {
  constexpr int most_height = 300;
  const QSize least = area_->widget()->minimumSizeHint();
  area_->setMinimumSize(least.width() + area_->verticalScrollBar()->sizeHint().width(),
                        std::min(least.height(), most_height));
  QLineEdit* input = row.texts.first();
  input->setFocus();
  QTimer::singleShot(0, input, [this, input] { area_->ensureWidgetVisible(input); });
}

QList<TraceRow> TraceParameterDialog::typed_rows() const {
  QList<TraceRow> rows;
  for (const Inputs& inputs : LineEdits_list_) {
    TraceRow row;
    row.is_ticked = inputs.is_ticked->isChecked();
    bool is_empty = true;
    for (int i = 0; i < inputs.texts.size(); ++i) {
      row.*columns()[i].text = inputs.texts[i]->text();
      is_empty &= is_blank(inputs.texts[i]->text());
    }
    if (!is_empty) rows += row;
  }
  return rows;
}

void TraceParameterDialog::take_rows(const QString& history_file) {
  rows_ = typed_rows();
  show_rows();
  if (rows_.isEmpty()) return;
  in_background([history_file, rows = rows_] {
    if (const Result<> added = add_to_trace_history(history_file, rows); !added)
      log_error(added.error().english);
  });
}
