#include "areas/meeting/tele_conference.h"

#include <response.pb.h>

#include "serialize/message_buffer.h"

using namespace com::norvane::webapp::proto;

bool CQuroTeleConfParams::ParseFromBuffer(const std::string& bytes) {
  TeleConfParams message;
  bridges.clear();
  if (!ParseProtoFromBuffer(message, bytes)) return false;
  FromProtoToData(message, *this);
  return true;
}

bool CQuroTeleConfResult::ParseFromBuffer(const std::string& bytes) {
  CreateTeleConfResult message;
  resultCode = -1;
  tollCallInNumber.clear();
  if (!ParseProtoFromBuffer(message, bytes)) return false;
  FromProtoToData(message, *this);
  resultCode = message.int32value1();
  return true;
}

void CQuroTeleConfResult::GetResult(int32_t& code, Welm::CStringT& tollNumber,
                                    Welm::CStringT& tollFreeNumber) const {
  code = resultCode;
  tollNumber = tollCallInNumber;
  tollFreeNumber = tollFreeCallInNumber;
}
