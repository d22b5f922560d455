/*
 * Checks the bottom bar of the Ai area on its own: the menu filled from the prompt list, and the
 * display that is visible while a client waits for an answer. Each test builds a fresh TestBar,
 * whose client is sent to a local port that takes connections and replies nothing, so a question
 * stays open until the test stops it.
 */
#include "shell/ai/ai_area_bars.h"

#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>
#include <QtNetwork/QTcpServer>

#include "assist/questions/ai_client.h"
#include "assist/questions/ai_model_keys.h"
#include "assist/questions/answer_wait.h"
#include "assist/questions/prompt_list.h"
#include "base/files.h"
#include "test_registry.h"

namespace {

using Entry = AiAreaBottomBar::Entry;

struct TestBar {
  TestBar() : client(models, folder.path()) {
    provider.listen(QHostAddress::LocalHost);  // never answers
    // The port is the one the system gave to listen(), so test runs side by side don't collide.
    const QString address = "http://127.0.0.1:" + QString::number(provider.serverPort());
    models.change_ai_model(model, "key");
    if (!write_file(folder.filePath("ai_addresses.txt"), (model + ' ' + address).toUtf8()))
      qFatal("no address");
  }

  const QString model = "gemini-2.5-pro";
  const QTemporaryDir folder;
  QTcpServer provider;
  // The order of these members matters: client is built from models and the folder's path, bar
  // from client and prompts.
  AiModelKeys models;
  AiClient client;
  PromptList prompts;
  AiAreaBottomBar bar{client, client, prompts, Language::English};
};

}  // namespace

class AiAreaBarsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_menu_offers_the_prompts_as_they_are_now() {
    TestBar test;
    // Over 300 characters with a tag and a line break, to test shortening, escaping and joining of
    // lines at once.
    const QString long_prompt = "Write <b>tests</b>\n    for " + QString("it ").repeated(100);
    test.prompts.read_prompts_file(test.folder.path());
    test.prompts.add_prompt("R&D");
    test.prompts.add_prompt(long_prompt);
    test.prompts.add_prompt("@Add the current edited code line");
    QList<std::pair<Entry, QString>> chosen;
    connect(&test.bar, &AiAreaBottomBar::prompt_chosen, this,
            [&](Entry entry, const QString& prompt) { chosen.emplaceBack(entry, prompt); });
    QMenu* menu = test.bar.prompt_button->menu();
    // Three prompts and four fixed entries make seven. Return closes the menu, so each round opens
    // it anew.
    for (int number = 0; number < 7; ++number) {
      menu->popup({});
      QCOMPARE(menu->actions().size(), 7);
      menu->setActiveAction(menu->actions()[number]);
      QTest::keyClick(menu, Qt::Key_Return);
    }
    // The prompt that starts with @ arrives as Entry::Line with its text, the fixed entry as
    // Entry::Line with none.
    const QList<std::pair<Entry, QString>> expected = {
        {Entry::Prompt, "R&D"},
        {Entry::Prompt, long_prompt.trimmed()},
        {Entry::Line, "@Add the current edited code line"},
        {Entry::Add, ""},
        {Entry::Line, ""},
        {Entry::Function, ""},
        {Entry::Structure, ""}};
    QCOMPARE(chosen, expected);
    // A single & would be taken by Qt as the mark of a shortcut key.
    QCOMPARE(menu->actions()[0]->text(), "R&&D");
    const QAction& shortened = *menu->actions()[1];
    QVERIFY(shortened.text().startsWith("Write <b>tests</b> for it it"));
    QVERIFY(shortened.text().size() < 70);
    QVERIFY(shortened.toolTip().contains("&lt;b&gt;"));
  }

  void tells_while_an_answer_is_awaited() {
    TestBar test;
    test.bar.show();
    const auto* wait = test.bar.findChild<AnswerWait*>();
    QVERIFY(!wait->isVisible());
    // Kept to show at the end that the bar is as high after the wait as before it.
    const int height = test.bar.sizeHint().height();
    test.client.ask_ai_normal_once("?", [](const Result<QString>&) {});
    QVERIFY(wait->isVisible());
    QVERIFY(!test.bar.ask_button->isEnabled());
    const auto* label = wait->findChild<QLabel*>();
    QCOMPARE(label->text(), "gemini-2.5-pro is answering ...  0 s");
    QTRY_COMPARE(label->text(), "gemini-2.5-pro is answering ...  1 s");
    // The button inside the wait display stops the question, which frees the ask button again.
    QTest::mouseClick(wait->findChild<QPushButton*>(), Qt::LeftButton);
    QVERIFY(!test.client.is_asking());
    QVERIFY(!wait->isVisible());
    QVERIFY(test.bar.ask_button->isEnabled());
    QCOMPARE(test.bar.sizeHint().height(), height);
  }
};

const AddTest<AiAreaBarsTest> add("ai_area_bars_test");
#include "ai_area_bars_test.moc"
