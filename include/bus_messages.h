// The bus messages that the host sends to the module, and the class ids that it may ask for.
#pragma once

#include "platform/bus_message.h"

constexpr const char* kNotifyAfterInit = "com.Quro.app.mainboard.notifyAfterInit";
/// Ends the module's work. It forgets each INVWebServiceSink, but not all others: take those back.
/// Requests that are under way may end without OnRequestDone. Their records may go afterwards.
constexpr const char* kNotifyBeforeTerm = "com.Quro.app.mainboard.notifyBeforeTerm";

constexpr const char* kWebServiceAPI = "qurous.class.INVWebServiceAPI";
constexpr const char* kIdleHandler = "qurous.class.CLASS_ID_INVIdleHandler";
constexpr const char* kNetDiagnostic = "qurous.class.INVWebServiceDiagnosticDAPI";

struct CNVMBMessage_NotifyNetworkStateChanged : Welm::BusMessage {
  static constexpr const char* kName = "com.Quro.app.mainboard.networkState";
  uint32_t state = 0;  // 0: the network is up
  uint32_t flag = 0;   // changes nothing

  CNVMBMessage_NotifyNetworkStateChanged() : BusMessage(kName, 20009) {
    AddField("State", state);
    AddField("Flag", flag);
  }
};

struct CNVMBMessage_NotifyAppActive : Welm::BusMessage {
  static constexpr const char* kName = "com.Quro.app.mainboard.appActive";
  Welm::CStringT reason;

  CNVMBMessage_NotifyAppActive() : BusMessage(kName, 20007) { AddField("Reason", reason); }
};

struct CNVMBMessage_NotifyAppInActive : Welm::BusMessage {
  static constexpr const char* kName = "com.Quro.app.mainboard.appInActive";
  Welm::CStringT reason;

  CNVMBMessage_NotifyAppInActive() : BusMessage(kName, 20008) { AddField("Reason", reason); }
};
