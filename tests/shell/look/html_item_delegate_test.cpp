#include "shell/look/html_item_delegate.h"

#include <QListWidget>

#include "test_registry.h"

class HtmlItemDelegateTest : public QObject {
  Q_OBJECT
 private slots:
  void texts_are_shown_as_html() {
    const std::pair<QString, QString> same_looks[] = {{"1 &lt; <!-- hidden -->2", "1 &#60; 2"},
                                                      {"<p>tide", "tide"},
                                                      {"<b>tide</b>", "<strong>tide"}};
    const auto picture = [](const QString& text) {
      QListWidget list;
      list.setItemDelegate(new HtmlItemDelegate(&list));
      list.addItem(text);
      return list.grab().toImage();
    };
    for (const auto& [text, same] : same_looks) {
      QCOMPARE(picture(text), picture(same));
      QVERIFY(picture(text) != picture({}));
    }
    QVERIFY(picture("<b>tide</b>") != picture("tide"));
  }
};

const AddTest<HtmlItemDelegateTest> add("html_item_delegate_test");
#include "html_item_delegate_test.moc"
