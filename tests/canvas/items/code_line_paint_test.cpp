#include <QInputMethodEvent>
#include <QStyleOptionGraphicsItem>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "canvas/drawing/canvas_colors.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

using Item = CanvasCodeLineItem;

namespace {

QImage picture_of(QGraphicsItem& item, QStyle::State state = QStyle::State_Enabled) {
  QImage image(400, 40, QImage::Format_RGB32);
  image.fill(Qt::black);
  QPainter painter(&image);
  QStyleOptionGraphicsItem option;
  option.state = state;
  option.exposedRect = item.boundingRect();
  item.paint(&painter, &option, nullptr);
  return image;
}

// The columns or rows in which something was painted.
std::pair<int, int> inked(const QImage& image, Qt::Orientation orientation) {
  int first = -1;
  int last = -1;
  for (int x = 0; x < image.width(); ++x) {
    for (int y = 0; y < image.height(); ++y) {
      if (image.pixelColor(x, y) == Qt::black) continue;
      const int at = orientation == Qt::Horizontal ? x : y;
      first = first < 0 ? at : std::min(first, at);
      last = std::max(last, at);
    }
  }
  return {first, last};
}

// "#" for each character on a ground of this colour.
QString marks(const Item& item, const QColor& color) {
  QString result;
  for (int i = 1; i <= item.toPlainText().size(); ++i) {
    QTextCursor cursor(item.document());
    cursor.setPosition(i);
    result += cursor.charFormat().background().color() == color ? '#' : '.';
  }
  return result;
}

}  // namespace

class CodeLinePaintTest : public QObject {
  Q_OBJECT
 private slots:
  void colours_follow_every_change() {
    const struct {
      QString text;
      int place;
      QString typed;
    } rows[] = {{"x = a b c", 6, "'"}, {"def f(x):", 4, "gh "}, {"x = 12", 4, "#"}, {"", 0, "if"}};
    for (const auto& [text, place, typed] : rows) {
      Item item(text);
      QTextCursor cursor(item.document());
      cursor.setPosition(place);
      cursor.insertText(typed);
      Item fresh(QString(text).insert(place, typed));
      QCOMPARE(picture_of(item), picture_of(fresh));
      QVERIFY(!item.document()->firstBlock().layout()->formats().isEmpty());
    }
    Item item("in text");
    item.set_lexer_state({0, '"', true, false});
    Item string("in text", QColor(code_color(CodeKind::String)));
    QCOMPARE(picture_of(item), picture_of(string));
  }

  void a_word_being_composed_keeps_its_own_format() {
    QGraphicsScene scene;
    Item item("if a or b");
    scene.addItem(&item);
    item.set_cursor_position(3);
    QTextCharFormat underlined;
    underlined.setFontUnderline(true);
    const QList<QInputMethodEvent::Attribute> attributes = {
        {QInputMethodEvent::TextFormat, 0, 5, underlined}};
    QTextLayout* layout = item.document()->firstBlock().layout();
    for (const char* composed : {"zh", "zhong", "zhong"}) {
      QInputMethodEvent event(composed, attributes);
      scene.sendEvent(&item, &event);
    }
    QList<std::pair<int, int>> places;
    for (const QTextLayout::FormatRange& format : layout->formats())
      places.emplaceBack(format.start, format.length);
    const QList<std::pair<int, int>> expected = {{0, 2}, {10, 2}, {3, 5}};
    QCOMPARE(places, expected);
    QVERIFY(layout->formats().last().format.fontUnderline());

    QInputMethodEvent cancel;
    scene.sendEvent(&item, &cancel);
    Item unchanged("if a or b");
    QCOMPARE(picture_of(item), picture_of(unchanged));

    QInputMethodEvent commit;
    commit.setCommitString("中");
    scene.sendEvent(&item, &commit);
    Item fresh("if 中a or b");
    QCOMPARE(item.toPlainText(), fresh.toPlainText());
    QCOMPARE(picture_of(item), picture_of(fresh));
  }

  void marks_characters_and_nothing_else() {
    const struct {
      std::function<void(Item&)> mark;
      QString marks;
    } rows[] = {
        {[](Item& item) { item.highlight_itself(Qt::blue); }, "##########"},
        {[](Item& item) { item.highlight_characters_after_index(3, Qt::blue); }, "...#######"},
        {[](Item& item) { item.highlight_characters_before_index(3, Qt::blue); }, "###......."},
        {[](Item& item) { item.highlight_between_indices(7, 2, Qt::blue); }, "..#####..."},
        {[](Item& item) { item.highlight_between_indices(8, 99, Qt::blue); }, "........##"},
        {[](Item& item) { item.highlight_between_indices(12, 99, Qt::blue); }, ".........."},
        {[](Item& item) {
           item.highlight_color = Qt::blue;
           item.highlight_itself();
           item.remove_highlight_after_index(4);
         },
         "####......"},
        {[](Item& item) {
           item.highlight_color = Qt::blue;
           item.highlight_itself();
           item.dis_high_light_itself();
         },
         ".........."},
        // A new text has no marks, also where the cursor stood in one.
        {[](Item& item) {
           item.highlight_itself(Qt::blue);
           item.setPlainText("return  12");
         },
         ".........."},
    };
    for (const auto& [mark, expected] : rows) {
      Item item("return 123");
      const auto colours = item.token_colors();
      item.set_cursor_position(4);
      mark(item);
      QCOMPARE(marks(item, Qt::blue), expected);
      QCOMPARE(item.token_colors().first(), colours.first());
    }
    Item item("return 123");
    item.set_cursor_position(4);
    item.highlight_next_character();
    QCOMPARE(marks(item, QColor(match_color)), "....######");
    QCOMPARE(item.textCursor().position(), 4);
    QVERIFY(!item.textCursor().hasSelection());
  }

  void shows_no_frame_around_a_focused_line() {
    Item item("return 123");
    QCOMPARE(picture_of(item, QStyle::State_Enabled | QStyle::State_HasFocus), picture_of(item));
  }

  void an_effect_shows_the_lowest_part_of_the_text() {
    Item item("|||");
    item.effect.paint_method = true;
    QCOMPARE(inked(picture_of(item), Qt::Vertical), std::pair(-1, -1));
    item.effect.current_height = item.h();
    const auto [top, bottom] = inked(picture_of(item), Qt::Vertical);
    item.effect.current_height = item.h() / 2;
    const auto [half_top, half_bottom] = inked(picture_of(item), Qt::Vertical);
    QVERIFY(top < half_top && half_top < bottom);
    QCOMPARE(half_bottom, bottom);
  }

  void the_line_as_html_and_with_narrow_letters() {
    const Item item("if a<b&c: # x");
    const QString plain = QColor(code_color(CodeKind::Plain)).name();
    QCOMPARE(item.generate_html_text(),
             "<p><span style=\"color:" + QColor(code_color(CodeKind::Keyword)).name() +
                 ";\">if</span><span style=\"color:" + plain +
                 ";\">&nbsp;a&lt;b&amp;c:&nbsp;</span><span style=\"color:" +
                 QColor(code_color(CodeKind::Comment)).name() + ";\">#&nbsp;x</span></p>");

    QImage image(60, 30, QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    Item("mW").paint_color_text(painter, 10);
    painter.end();
    const auto [left, right] = inked(image, Qt::Horizontal);  // 4 + 10 for the m + 11.31 for the W
    QVERIFY(left >= 14 && left < 16);
    QVERIFY(right > 30 && right < 36);
  }
};

const AddTest<CodeLinePaintTest> add("code_line_paint_test");
#include "code_line_paint_test.moc"
