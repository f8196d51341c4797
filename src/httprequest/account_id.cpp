#include "httprequest/account_id.h"

#include "include/client_data.h"
#include "platform/stores.h"

namespace NV_webservice::httprequest {

Welm::CStringT GetCurrentAccountId() {
  auto* account = Welm::GetQuroAppPropDataApi<IAccountStore>();
  return account ? account->GetAccountKey() : Welm::CStringT();
}

}  // namespace NV_webservice::httprequest
