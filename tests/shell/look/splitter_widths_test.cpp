#include "shell/look/splitter_widths.h"

#include <QSplitter>

#include "test_registry.h"

using Widths = QList<int>;

class SplitterWidthsTest : public QObject {
  Q_OBJECT
 private slots:
  void an_outer_pane_is_widened_until_the_next_call() {
    const struct {
      Widths before;
      bool widen_right;
      Widths widened;
    } cases[] = {
        {{10, 900, 200}, true, {10, 500, 600}},
        {{10, 700, 400}, true, {10, 100, 1000}},  // never wider than 1000
        {{10, 390, 200}, true, {10, 100, 490}},   // the middle pane keeps 100
        {{10, 40, 50}, true, {10, 40, 50}},       // the widened one 50
        {{200, 900, 10}, false, {600, 500, 10}},
        {{200, 390, 10}, false, {490, 100, 10}},
        {{600, 400}, true, {600, 400}},  // not three panes
    };
    for (const auto& [before, widen_right, widened] : cases) {
      QSplitter splitter;
      SplitterWidths widths(splitter);
      fill(splitter, before);
      widths.adjust_widths(widen_right);
      QCOMPARE(splitter.sizes(), widened);
      widths.adjust_widths(widen_right);
      QCOMPARE(splitter.sizes(), before);
    }
  }

  void the_fixed_division() {
    QSplitter splitter;
    fill(splitter, {10, 979, 10});
    SplitterWidths(splitter).adjust_widths0();
    QCOMPARE(splitter.sizes(), Widths({199, 301, 499}));
  }

 private:
  static void fill(QSplitter& splitter, const Widths& widths) {
    splitter.setHandleWidth(0);
    for ([[maybe_unused]] int width : widths) splitter.addWidget(new QWidget);
    splitter.resize(std::accumulate(widths.begin(), widths.end(), 0), 100);
    splitter.show();
    splitter.setSizes(widths);
    QCOMPARE(splitter.sizes(), widths);
  }
};

const AddTest<SplitterWidthsTest> add("splitter_widths_test");
#include "splitter_widths_test.moc"
