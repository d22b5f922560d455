#include "assist/ai_model_keys.h"

const QStringList& AiModelKeys::known_ai_models() {
  static const QStringList models;
  return models;
}

void AiModelKeys::load(const QString&) {}

bool AiModelKeys::change_ai_model(const QString&, const QString&) { return false; }
