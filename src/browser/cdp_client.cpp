#include "browser/cdp_client.h"

class CdpClient::Connection {};

CdpClient::CdpClient(int /*port*/, QObject* parent) : QObject(parent) {}
CdpClient::~CdpClient() = default;
void CdpClient::connect_to_browser(const std::function<void(Found)>& done) { done(Found::Nobody); }
bool CdpClient::is_connected() const { return false; }
QList<CdpClient::Tab> CdpClient::tabs() const { return {}; }
void CdpClient::call_function(const QString&, const QString&, const Json&, const Answer&) {}
void CdpClient::open_tab(const Answer&) {}
void CdpClient::bring_to_front(const QString&, const Answer&) {}
void CdpClient::print_to_pdf(const QString&, const QString&,
                             const std::function<void(const Result<>&)>&) {}
void CdpClient::flush() {}
