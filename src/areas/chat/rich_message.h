#pragma once

#include "chat/rich_message.h"

class RichMessages : public virtual IRichMessages {
 public:
  bool EncodeRichMessage(const RichMessageStyle& style, int32_t fileNameOnly,
                         Welm::CStringT& text) override;
  bool DecodeRichMessage(const Welm::CStringT& text, RichMessageStyle& style) override;
  int32_t GetChatAppCapability() override { return 0x1ABF14; }
};
