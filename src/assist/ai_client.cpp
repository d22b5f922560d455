#include "assist/ai_client.h"

AiClient::AiClient(const AiModelKeys& models, const QString& res_folder_path, QObject* parent)
    : QObject(parent), models_(models), res_folder_path_(res_folder_path) {}

void AiClient::ask_ai_normal_once(const QString&, const Answer&) {}

void AiClient::give_up() {}
