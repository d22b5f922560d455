/*
 * Checks how reported system and processor names turn into folder names, and that detection on the
 * running computer gives such a folder name too.
 */
#include "base/platform_names.h"

#include "test_registry.h"

class PlatformNamesTest : public QObject {
  Q_OBJECT
 private slots:
  // Upper and lower case do not matter. A name without a folder gives an empty string, and amd64
  // is one of these although x86_64 is known.
  void names_the_folders_of_known_systems_only() {
    const QList<std::pair<QString, QString>> systems = {{"Darwin", "macosx"},
                                                        {"LINUX", "linux"},
                                                        {"windows", "windows"},
                                                        {"FreeBSD", ""},
                                                        {"", ""}};
    for (const auto& [reported, folder] : systems) QCOMPARE(os_folder_name(reported), folder);
    const QList<std::pair<QString, QString>> processors = {{"arm64", "aarch64"},
                                                           {"AArch64", "aarch64"},
                                                           {"x86_64", "x86_64"},
                                                           {"amd64", ""},
                                                           {"i386", ""}};
    for (const auto& [reported, folder] : processors) QCOMPARE(cpu_folder_name(reported), folder);
  }

  // The expected names come from Qt's compile-time macros, independent of the detection under
  // test. On systems other than Linux nothing is compared and the test passes.
  void recognises_this_computer() {
#ifdef Q_OS_LINUX
    QCOMPARE(detect_os_name(), "linux");
#if defined(Q_PROCESSOR_X86_64)
    QCOMPARE(detect_cpu_arch(), "x86_64");
#elif defined(Q_PROCESSOR_ARM_64)
    QCOMPARE(detect_cpu_arch(), "aarch64");
#endif
#endif
  }
};

const AddTest<PlatformNamesTest> add("platform_names_test");
#include "platform_names_test.moc"
