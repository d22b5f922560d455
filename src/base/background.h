#pragma once

#include <QFutureWatcher>
#include <QPromise>
#include <QThreadPool>
#include <memory>

#include "base/error_log.h"
#include "base/result.h"

// For work that reads, writes or waits for somebody: what hangs holds up nothing but itself.
inline QThreadPool& waiting_threads() {
  QThreadPool* threads = QThreadPool::globalInstance();
  threads->setMaxThreadCount(1000);
  return *threads;
}

// For work that keeps a core busy and waits for nobody.
inline QThreadPool& computing_threads() {
  static QThreadPool threads;  // as many as there are cores
  return threads;
}

// Runs `work` on another thread and writes what it throws to the error log.
template <typename Work>
void in_background(Work work, QThreadPool& threads = waiting_threads()) {
  threads.start([work = std::move(work)]() mutable {
    try {
      work();
    } catch (...) {
      log_unhandled_exception(std::current_exception(), "in background work");
    }
  });
}

// Runs `work` on another thread and then `done` with its value on the thread of `owner`. When the
// owner is gone by then, nobody is called. If `work` throws, `done` gets an Error where the value
// can hold one and is not called otherwise.
template <typename Work, typename Done>
void in_background(QObject* owner, Work work, Done done, QThreadPool& threads = waiting_threads()) {
  using Value = std::invoke_result_t<Work>;
  auto* watcher = new QFutureWatcher<Value>(owner);
  QObject::connect(watcher, &QFutureWatcherBase::finished, owner,
                   [watcher, done = std::move(done)]() mutable {
                     watcher->deleteLater();
                     if (watcher->future().resultCount() > 0) done(watcher->future().takeResult());
                   });
  auto promise = std::make_shared<QPromise<Value>>();
  watcher->setFuture(promise->future());
  auto keep_promise = [promise, work = std::move(work)]() mutable {
    promise->start();
    // The promise finishes on every way out, after the error has its place in it.
    const auto finish = qScopeGuard([&promise] {
      if constexpr (std::is_constructible_v<Value, Error>) {
        if (promise->future().resultCount() == 0) promise->addResult(Value(unexpected_error()));
      }
      promise->finish();
    });
    promise->addResult(work());
  };
  in_background(std::move(keep_promise), threads);
}
