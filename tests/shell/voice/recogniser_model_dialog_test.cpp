#include "shell/voice/recogniser_model_dialog.h"

#include <QLabel>
#include <QLineEdit>

#include "base/files.h"
#include "test_registry.h"
#include "voice/words/word_lists.h"

class RecogniserModelDialogTest : public QObject {
  Q_OBJECT
 private slots:
  void only_a_usable_recogniser_is_remembered() {
    const QTemporaryDir folder;
    const QString library = folder.filePath("lib sherpa.so");
    QVERIFY(write_file(library, "") && write_file(folder.filePath("tokens.txt"), ""));
    const QString here = QDir::current().relativeFilePath(folder.path());
    struct Case {
      QString library;
      QString model_folder;
      QString problem;
    };
    const Case cases[] = {
        {library, "", "Please first install kaldi"},
        {"", folder.path(), "Please first install kaldi"},
        {here + "/lib sherpa.so", folder.path(), "Please write both paths in full"},
        {library, here, "Please write both paths in full"},
        {folder.path(), folder.path(), "There is no such library"},
        {library, library, "The model folder has no file tokens.txt"},
        {' ' + library, folder.path() + ' ', ""},
        {"", " ", ""},
    };
    WordLists lists;
    for (const auto& [typed_library, typed_folder, problem] : cases) {
      const QPointer dialog = new RecogniserModelDialog(lists, folder.path(), Language::English);
      QSignalSpy chosen(dialog, &RecogniserModelDialog::model_chosen);
      dialog->open();
      const QList<QLineEdit*> fields = dialog->findChildren<QLineEdit*>();
      QCOMPARE(fields[0]->text(), lists.recognizer_install_path);
      QCOMPARE(fields[1]->text(), lists.recognizer_model_path);
      fields[0]->setText(typed_library);
      fields[1]->setText(typed_folder);
      QTest::keyClick(fields[1], Qt::Key_Return);
      if (problem.isEmpty()) {
        QTRY_VERIFY(!dialog);
        lists = load_all_word_lists(folder.path());
        QCOMPARE(chosen, QList<QVariantList>({{typed_library.trimmed(), typed_folder.trimmed()}}));
        QCOMPARE(lists.recognizer_install_path, typed_library.trimmed());
        QCOMPARE(lists.recognizer_model_path, typed_folder.trimmed());
      } else {
        const auto is_told = [&] {
          const QList<QLabel*> labels = dialog->findChildren<QLabel*>();
          return std::ranges::any_of(labels, [&](const QLabel* label) {
            return label->isVisible() && label->text().startsWith(problem);
          });
        };
        QTRY_VERIFY2(is_told(), qPrintable(problem));
        QVERIFY(dialog->isVisible() && chosen.isEmpty());
        delete dialog;
      }
    }
  }
};

const AddTest<RecogniserModelDialogTest> add("recogniser_model_dialog_test");
#include "recogniser_model_dialog_test.moc"
