// Join links and URL commands: what a host reads from them, and the values that it keeps with them.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace NV_webservice {

/// Results are 1 or 0. The host deletes the object. What the option, the second number and the
/// texts without a name of their own mean is the host's affair.
class ITLBUrlCmdTookit {
 public:
  virtual ~ITLBUrlCmdTookit() = default;

  /// Finds a link to a meeting of the product's own web site in a text, and takes number, option
  /// and password from it. `t` receives the link's value of that name.
  virtual int32_t ParseJoinURL(const Welm::CStringT& text, Welm::CStringT& t) = 0;
  /// The link to the current meeting, with the password. 0 also while the command flag is 0.
  virtual int32_t BuildJoinURL(Welm::CStringT& url) = 0;
  /// The link to another one, which becomes the current one. `webClient` not 0: for the browser.
  virtual int32_t BuildJoinURLForNumber(int64_t number, int32_t unused, Welm::CStringT& url,
                                        int32_t webClient) = 0;
  /// Takes the values from a command. `accepted` says whether it set the command flag; an empty
  /// command is accepted when there is a meeting number.
  virtual int32_t ParseURLCommand(const Welm::CStringT& command, int32_t& accepted) = 0;

  virtual void SetText1(const Welm::CStringT& text) { m_text1 = text; }
  virtual void SetText2(const Welm::CStringT& text) { m_text2 = text; }
  virtual void SetText3(const Welm::CStringT& text) { m_text3 = text; }
  virtual void SetMeetingNumber(int64_t number) { m_meetingNumber = number; }
  virtual void SetText4(const Welm::CStringT& text) { m_text4 = text; }
  virtual void SetOption(int64_t option) { m_option = option; }
  virtual void SetPassword(const Welm::CStringT& password) { m_password = password; }
  virtual void SetText5(const Welm::CStringT& text) { m_text5 = text; }
  virtual void SetText6(const Welm::CStringT& text) { m_text6 = text; }
  virtual void SetText7(const Welm::CStringT& text) { m_text7 = text; }
  virtual void SetText8(const Welm::CStringT& text) { m_text8 = text; }
  virtual void SetText9(const Welm::CStringT& text) { m_text9 = text; }
  virtual void SetText10(const Welm::CStringT& text) { m_text10 = text; }
  virtual void SetText11(const Welm::CStringT& text) { m_text11 = text; }
  virtual void SetText12(const Welm::CStringT& text) { m_text12 = text; }
  virtual void SetText13(const Welm::CStringT& text) { m_text13 = text; }
  virtual void SetCommandFlag(int32_t flag) { m_commandFlag = flag; }

  /// Text 1 and text 3 as chat addresses, unless raw ids are wanted.
  virtual Welm::CStringT GetChatAddress1() = 0;
  virtual Welm::CStringT GetText2() { return m_text2; }
  virtual Welm::CStringT GetChatAddress3() = 0;
  virtual const Welm::CStringT& GetText4() { return m_text4; }
  virtual int64_t GetMeetingNumber() { return m_meetingNumber; }
  virtual int64_t GetOption() { return m_option; }
  virtual int32_t GetCommandFlag() { return m_commandFlag; }
  virtual const Welm::CStringT& GetPassword() { return m_password; }
  virtual const Welm::CStringT& GetText5() { return m_text5; }
  virtual const Welm::CStringT& GetText6() { return m_text6; }
  virtual const Welm::CStringT& GetText7() { return m_text7; }
  virtual const Welm::CStringT& GetText8() { return m_text8; }
  virtual const Welm::CStringT& GetText9() { return m_text9; }
  virtual Welm::CStringT GetText10() { return m_text10; }
  virtual Welm::CStringT GetText11() { return m_text11; }
  virtual Welm::CStringT GetText12() { return m_text12; }
  virtual Welm::CStringT GetText13() { return m_text13; }
  virtual int64_t GetNumber2() { return m_number2; }
  virtual void SetNumber2(int64_t number) { m_number2 = number; }
  virtual int32_t GetRawChatIDs() { return m_rawChatIds; }
  virtual void SetRawChatIDs(int32_t raw) { m_rawChatIds = raw; }
  virtual void SetText14(const Welm::CStringT& text) { m_text14 = text; }
  virtual const Welm::CStringT& GetText14() { return m_text14; }

 protected:
  Welm::CStringT m_text1, m_text2, m_text3, m_text4, m_text5, m_text6, m_text7, m_text8, m_text9,
      m_text10, m_text11, m_text12, m_text13, m_text14;
  Welm::CStringT m_password;
  int64_t m_meetingNumber = 0;
  int64_t m_option = 0;
  int32_t m_commandFlag = 0;
  int64_t m_number2 = 0;
  int32_t m_rawChatIds = 0;
};

}  // namespace NV_webservice
