// The second password of an automatic sign-in travels as Base64 inside its text field.
#include "crypto/encodings.h"
#include "records/remote_proto.h"
#include "request.pb.h"

void DecodeOsecPassword(const com::norvane::webapp::proto::AutoLoginREQ&, AutoLoginData& r) {
  const Welm::CStringT& encoded = r.osec_password.value;
  if (!r.osec_password.present || encoded.size() < 4) return;
  r.decodedOsecPassword.clear();
  crypto::FromBase64(encoded, r.decodedOsecPassword);
}
