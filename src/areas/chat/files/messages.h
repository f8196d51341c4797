// Between the host's records and the messages that travel.
#pragma once

#include "requests/classic_call.h"

/// The record as its message; all its fields are there, also empty ones.
template <class M, class Record>
M Message(const Record& record) {
  M message;
  FromDataToProto(record, message);
  return message;
}

/// Hands the message to the sinks as the host's record. Without a readable reply there is none.
template <class Record, auto operation, class M>
void Tell(const ClassicReplyOf<M>& r) {
  Record record;
  if (r.isReadable) FromProtoToData(r.message, record);
  r.hub.sinks.Notify(operation, r.id, r.code, r.isReadable ? &record : nullptr);
}
