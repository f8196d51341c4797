#include "requests/access_keys.h"

#include <response.pb.h>

#include "model/options.h"

namespace {

void Store(QuroSessionMgr& session, const AccessKeys& keys) {
  const struct {
    SessionMemoIndex memo;
    const Welm::CSensitiveStringT& key;
  } kMemos[] = {
      {kWebSessionMemo, keys.qak}, {kFileReadMemo, keys.fileReadQak},
      {kFileMemo, keys.fileQak},   {kNwsMemo, keys.nwsQak},
      {kDsMemo, keys.dsQak},       {kEakMemo, keys.eak},
      {kCakMemo, keys.cak},        {kQsakMemo, keys.qsak},
      {kNlkMemo, keys.nlk},
  };
  for (const auto& [memo, key] : kMemos) {
    if (!key.IsEmpty()) session.SetMemo(memo, key, keys.qakLifetime);
  }
}

}  // namespace

AccessKeys TakeAccessKeys(HubCore& hub, const NV_webservice::httprequest::CHttpRequest& request,
                          const com::norvane::webapp::proto::Response& reply) {
  AccessKeys keys;
  if (reply.result() != 0 || !reply.has_profile() || !hub.context.Trusts(request)) return keys;
  Welm::CSensitiveStringT phoneKey;
  Take(reply.profile().keyvaloptions67(), {{"qak", keys.qak},
                                           {"qakt", keys.qakLifetime},
                                           {"elt", keys.eltLifetime},
                                           {"fileQak", keys.fileQak},
                                           {"fileReadQak", keys.fileReadQak},
                                           {"nwsQak", keys.nwsQak},
                                           {"dsQak", keys.dsQak},
                                           {"eak", keys.eak},
                                           {"cak", keys.cak},
                                           {"qsak", keys.qsak},
                                           {"nlk", keys.nlk},
                                           {"pak", phoneKey}});
  if (reply.has_qurotoken()) keys.webToken = reply.qurotoken();
  for (HubService* service : hub.services) service->KeysRenewed(keys, phoneKey);
  hub.sinks.Notify(&INVWebServiceSink::OnAccessKeyResult, reply.result());
  if (!hub.user.Owns(request)) return keys;  // a sink has signed out
  hub.sinks.Notify(&INVWebServiceSink::OnAccessKeyChanged, reply.result(), keys.qsak,
                   keys.qakLifetime);
  if (hub.user.Owns(request)) Store(hub.session, keys);
  return keys;
}
