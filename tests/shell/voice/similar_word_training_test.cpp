#include "shell/voice/similar_word_training.h"

#include <QLabel>
#include <QPushButton>

#include "test_registry.h"

namespace {

// The training beside a window, for a user whose own words are "tide" and "boat".
struct Training {
  explicit Training(Language language = Language::English) : panel(&window, language) {
    window.resize(800, 600);
    window.show();
  }
  // Clicks on the button with this text, or types the word to jump there.
  void take(const QString& step) {
    if (step == "start") return panel.create_similar_words_for_all({"tide", "boat"});
    for (QPushButton* button : panel.findChildren<QPushButton*>())
      if (button->text() == step) return QTest::mouseClick(button, Qt::LeftButton);
    auto* input = panel.findChild<QLineEdit*>();
    input->setText(step);
    QTest::keyClick(input, Qt::Key_Return);
  }
  // What the panel shows, without the buttons.
  QString shown() const {
    static const QRegularExpression markup("<[^>]*>");
    QStringList texts;
    for (const QLabel* label : panel.findChildren<QLabel*>())
      texts += label->text().remove(markup).replace("&nbsp;", " ").trimmed();
    texts.removeAll(QString());
    return texts.join(" | ");
  }

  QWidget window;
  SimilarWordTraining panel;
};

}  // namespace

class SimilarWordTrainingTest : public QObject {
  Q_OBJECT
 private slots:
  void goes_from_word_to_word() {
    Training user;
    QSignalSpy targets(&user.panel, &SimilarWordTraining::target_changed);
    const QSignalSpy finished(&user.panel, &SimilarWordTraining::word_finished);
    const struct {
      const char* step;  // a button, or a word to jump to
      const char* target;
      const char* shown;
    } steps[] = {
        {"start", "删除",
         "Please read this word: | 0/55 | 删除  delete | Say it in your own words"},
        {"Next Word", "剪切",
         "Please read this word: | 1/55 | 剪切  cut | Say it in your own words"},
        {"退", "退", "Please read this word: | 4/55 | 退  back | Say it in your own words"},
        {"3", "三", "Please read this word: | 45/55 | 三  3 | Say it in your own words"},
        {"删除", "", "The END. Not found."},  // it is further up
        {"tide", "tide", "Please read this word: | 53/55 | tide | Not heard yet"},
        {"Exit", "", ""},
        {"start", "boat", "Please read this word: | 54/55 | boat | Not heard yet"},
        {"Next Word", "", "The END."},
        {"Next Word", "删除",
         "Please read this word: | 0/55 | 删除  delete | Say it in your own words"},
    };
    for (const auto& [step, target, shown] : steps) {
      user.take(step);
      QCOMPARE(user.panel.similar_target_word(), target);
      QCOMPARE(targets.last()[0], target);
      QCOMPARE(user.panel.isVisible(), step != QString("Exit"));
      if (user.panel.isVisible()) QCOMPARE(user.shown(), shown);
    }
    QCOMPARE(finished.size(), 7);  // neither "start" nor "Exit" does that
    user.panel.close();            // with the button in its title
    QCOMPARE(targets.last()[0], "");
  }

  void a_reading_can_be_taken_back() {
    Training user;
    QSignalSpy taken_back(&user.panel, &SimilarWordTraining::take_back_wanted);
    user.take("start");
    user.take("Take Back");
    QCOMPARE(taken_back.size(), 0);
    user.panel.show_sample_count(2);
    QVERIFY(user.shown().endsWith("| Heard 2 times"));
    user.take("Take Back");
    QCOMPARE(taken_back.takeFirst()[0], "删除");
    user.take("Next Word");
    user.take("Take Back");
    QCOMPARE(taken_back.size(), 0);
  }

  void a_chinese_window_is_chinese_throughout() {
    Training user(Language::Chinese);
    user.take("start");
    QStringList texts = {user.shown(), user.panel.windowTitle(),
                         user.panel.findChild<QLineEdit*>()->placeholderText()};
    user.panel.show_sample_count(2);
    texts += user.shown();
    for (const auto* button : user.panel.findChildren<QPushButton*>()) texts += button->text();
    QVERIFY2(!texts.join(' ').contains(QRegularExpression("[A-Za-z]")),
             qPrintable(texts.join(' ')));
  }
};

const AddTest<SimilarWordTrainingTest> add("similar_word_training_test");
#include "similar_word_training_test.moc"
