#include <QRandomGenerator>
#include <QStyleOptionGraphicsItem>

#include "canvas/drawing/code_metrics.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/long_line_layout.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// Letters that are narrow, wide, made of several characters, and none.
const QString words = QStringLiteral(
    "'中文 é' + naïve * 'e\u0301 👨‍👩‍👧 🙂' + some_name(12.5, x), ");

void show(TestCanvas& canvas) {
  canvas.widget.show();
  canvas.widget.activateWindow();
  if (!QTest::qWaitForWindowActive(&canvas.widget)) qFatal("no window");
}

// The end of a line that is very long, or not.
class EditedEnd {
 public:
  explicit EditedEnd(const QString& head) : canvas_(head + words), start_(int(head.size())) {
    show(canvas_);
    canvas_.scene().edit().enter({canvas_.line(1), -1});
  }

  void press(Qt::Key key, Qt::KeyboardModifiers held) {
    QTest::keyClick(&canvas_.view(), key, held);
  }
  void compose(const QString& text) {
    QInputMethodEvent begin("ni", {});
    QCoreApplication::sendEvent(&canvas_.view(), &begin);
    canvas_.view().viewport()->repaint();
    QInputMethodEvent end;
    end.setCommitString(text);
    QCoreApplication::sendEvent(&canvas_.view(), &end);
  }
  // Text, text cursor and where the marked text begins.
  std::tuple<QString, int, int> state() {
    const QTextCursor cursor = item().textCursor();
    return {canvas_.scene().document().text().sliced(start_), cursor.position() - start_,
            cursor.anchor() - start_};
  }
  CanvasCodeLineItem& item() { return *canvas_.scene().item_in_edit(); }

 private:
  TestCanvas canvas_;
  int start_;
};

QImage picture_of(CanvasCodeLineItem& item) {
  QImage image(300, 40, QImage::Format_RGB32);
  image.fill(Qt::black);
  QPainter painter(&image);
  QStyleOptionGraphicsItem option;
  option.state = QStyle::State_Enabled;
  option.exposedRect = item.boundingRect();
  static_cast<QGraphicsItem&>(item).paint(&painter, &option, nullptr);
  return image;
}

}  // namespace

class LongLineTest : public QObject {
  Q_OBJECT
 private slots:
  void keys_do_the_same_as_in_an_ordinary_line() {
    EditedEnd ordinary("");
    EditedEnd very_long(QString("a + ").repeated(3000));
    QVERIFY(LongLineLayout::of(very_long.item()) && !LongLineLayout::of(ordinary.item()));
    constexpr auto none = Qt::NoModifier;
    constexpr auto shift = Qt::ShiftModifier;
    constexpr auto control = Qt::ControlModifier;
    static constexpr std::pair<Qt::Key, Qt::KeyboardModifiers> keys[] = {
        {Qt::Key_X, none},        {Qt::Key_Space, none},           {Qt::Key_Left, none},
        {Qt::Key_Left, none},     {Qt::Key_Right, none},           {Qt::Key_Left, shift},
        {Qt::Key_Left, shift},    {Qt::Key_Right, shift},          {Qt::Key_Left, control},
        {Qt::Key_Right, control}, {Qt::Key_Left, control | shift}, {Qt::Key_Backspace, none},
        {Qt::Key_Delete, none},   {Qt::Key_Backspace, control},    {Qt::Key_Delete, control},
        {Qt::Key_Z, control}};
    QRandomGenerator random(1);
    for (int step = 0; step < 400; ++step) {
      const auto [key, held] = keys[random.bounded(int(std::size(keys)))];
      const bool composes = random.bounded(10) == 0;
      const bool is_near_start = std::get<1>(ordinary.state()) < 25;
      for (EditedEnd* line : {&ordinary, &very_long}) {
        if (is_near_start) line->press(Qt::Key_End, Qt::NoModifier);
        composes ? line->compose(is_near_start ? words : "你") : line->press(key, held);
      }
      const QString what =
          QString("step %1: %2").arg(step).arg(QKeySequence(key | held).toString());
      QVERIFY2(ordinary.state() == very_long.state(), qPrintable(what));
    }
  }

  // A cost that grows with the square of the length would take minutes here.
  void a_million_characters_can_be_edited() {
    QString data = "data = [";
    for (int i = 0; data.size() < 1'000'000; ++i) data += QString("'é%1', ").arg(i);
    const QString text = "import os\n" + data + "]\n";
    const int middle = int(data.indexOf("'é", data.size() / 2));
    TestCanvas canvas(text);
    show(canvas);
    const auto shown_text = [&] {
      canvas.view().viewport()->repaint();
      return canvas.scene().document().text();
    };
    QElapsedTimer time;
    time.start();
    canvas.scene().edit().enter({canvas.line(2), middle});
    QTest::keyClick(&canvas.view(), Qt::Key_X);
    const QString typed = QString(text).insert(10 + middle, 'x');
    QVERIFY(shown_text() == typed);
    QTest::keyClick(&canvas.view(), Qt::Key_Return);
    QCOMPARE(shown_text().size(), typed.size() + 1);
    QTest::keyClick(&canvas.view(), Qt::Key_Backspace);
    QVERIFY(shown_text() == typed);
    canvas.scene().search().search_text("1");
    canvas.scene().search().draw_searched_lines_flag = true;
    QTest::keyClick(&canvas.view(), Qt::Key_Up);
    QVERIFY(shown_text() == typed);
    while (canvas.widget.undo_stack.canUndo()) canvas.scene().undo().undo();
    QVERIFY(shown_text() == text);
    QVERIFY(time.elapsed() < 30'000);
  }

  void looks_like_an_ordinary_line() {
    for (const QString& text :
         {QString("x = [1, 'two'] + three(4)"), QString("名 = 'é中文' + words")}) {
      CanvasCodeLineItem ordinary(text + " # " + text.repeated(10));
      CanvasCodeLineItem very_long(text + " # " + text.repeated(1000));
      QCOMPARE(very_long.h(), ordinary.h());
      QCOMPARE(very_long.w(), CodeMetrics::of().size(very_long.toPlainText()).width());
      for (CanvasCodeLineItem* item : {&ordinary, &very_long}) {
        item->highlight_between_indices(2, 5, Qt::blue);
        QTextCursor marked(item->document());
        marked.setPosition(8);
        marked.setPosition(11, QTextCursor::KeepAnchor);
        item->setTextCursor(marked);
      }
      QCOMPARE(picture_of(very_long), picture_of(ordinary));
    }
  }

  void can_become_short_again() {
    CanvasCodeLineItem item(words.repeated(300));
    for (const QString& text : {QString(), QString("x = 1")}) {
      item.setPlainText(text);
      CanvasCodeLineItem fresh(text);
      QCOMPARE(picture_of(item), picture_of(fresh));
      QCOMPARE(QSize(item.w(), item.h()), QSize(fresh.w(), fresh.h()));
    }
  }

  void places_are_those_of_an_ordinary_line() {
    const QString text = ("\t'中文 é'\t" + words).repeated(500);
    const LongText places(text);
    const QStringView beginning = QStringView(text).first(300);
    QCOMPARE(places.x_of(text.size()), CodeMetrics::of().width(text));
    for (int index = 0; index < 250; ++index) {
      const double x = places.x_of(index);
      QVERIFY2(std::abs(x - CodeMetrics::of().x_of(beginning, index)) < 1,
               qPrintable(QString::number(index)));
    }
  }
};

const AddTest<LongLineTest> add_test_of_long_lines("long_line_test");
#include "long_line_test.moc"
