#include "commuter/state_file.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>

#include "crypto/core/ciphers.h"

namespace commuter {
namespace {

static_assert(std::endian::native == std::endian::little, "the files are little-endian");

constexpr std::string_view kMagic = "CMT3";
constexpr size_t kChecked = 8;  // the checksum covers all from here
constexpr size_t kRecord = 24;  // the size of a fragment or part

constexpr size_t kDownloadHead = 32, kShortestDownload = 56, kLongestDownload = 16'384;
constexpr size_t kUploadHead = 60, kShortestUpload = 84, kLongestUpload = 131'072;
constexpr int64_t kDownloadLives = 21 * 24 * 3600, kUploadLives = 23 * 3600;  // seconds

constexpr int64_t kFragment = 4'194'304;
constexpr int64_t kPage = 4096;
constexpr int64_t kPart = 5'242'880;
constexpr int64_t kShortestLastPart = 1'048'576;

constexpr uint32_t kIsLoading = 1 << 16, kIsWhole = 1 << 17;
constexpr uint8_t kIsUploaded = 1, kIsSending = 2, kHasBegun = 4;

template <class T>
void Put(std::string& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

/// The caller has made sure that it lies within the bytes.
template <class T>
T Get(std::string_view bytes, size_t at) {
  T value;
  std::memcpy(&value, bytes.data() + at, sizeof value);
  return value;
}

uint32_t ChecksumOf(std::string_view bytes) {
  return uint32_t(crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), uInt(bytes.size())));
}

/// Encrypts or decrypts the bytes from `at` on, which are whole blocks.
bool Crypt(bool encrypts, std::string& bytes, size_t at, std::string key) {
  key.resize(crypto::kAes256KeyLength);
  const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(),
                                                                           EVP_CIPHER_CTX_free);
  auto* const begin = reinterpret_cast<unsigned char*>(bytes.data()) + at;
  const int length = int(bytes.size() - at);
  int written = 0;
  return EVP_CipherInit_ex(context.get(), EVP_aes_256_ecb(), nullptr,
                           reinterpret_cast<const unsigned char*>(key.data()), nullptr,
                           encrypts) == 1 &&
         EVP_CIPHER_CTX_set_padding(context.get(), 0) == 1 &&
         EVP_CipherUpdate(context.get(), begin, &written, begin, length) == 1 && written == length;
}

/// The last step of writing.
std::string Seal(std::string bytes, size_t encryptedFrom, const std::string& key) {
  Put(bytes, 4, ChecksumOf(std::string_view(bytes).substr(kChecked)));
  return Crypt(true, bytes, encryptedFrom, key) ? bytes : std::string();
}

bool Unseal(std::string& bytes, size_t encryptedFrom, const std::string& key) {
  if ((bytes.size() - encryptedFrom) % 16 != 0) return false;
  return Crypt(false, bytes, encryptedFrom, key) &&
         Get<uint32_t>(bytes, 4) == ChecksumOf(std::string_view(bytes).substr(kChecked));
}

/// Room for a text with a zero byte behind it, in whole blocks.
size_t SlotFor(size_t length) {
  return (length & ~size_t(15)) + 16;
}

/// False when no zero byte ends the text before `end`.
bool ReadText(std::string_view bytes, size_t at, size_t end, std::string& text) {
  if (at >= end) return false;
  const size_t zero = bytes.substr(0, end).find('\0', at);
  if (zero == bytes.npos) return false;
  text = bytes.substr(at, zero - at);
  return true;
}

bool IsFresh(Welm::Time createdAt, int64_t lives) {
  return Welm::Time::Now() - createdAt <= Welm::TimeDelta::FromSeconds(lives);
}

}  // namespace

void Fragment::Advance(std::string_view bytes) {
  constexpr size_t kBlock = 64, kMostBlocks = 4;
  checkBlocks = uint16_t(std::min(bytes.size() / kBlock, kMostBlocks));
  checksum = ChecksumOf(bytes.substr(bytes.size() - checkBlocks * kBlock));
  next += int64_t(bytes.size());
  remaining -= int64_t(bytes.size());
}

void DownloadState::Divide(bool throughTunnel, bool singleStream) {
  const size_t room = kLongestDownload - kDownloadHead -
                      std::min<size_t>(SlotFor(validator.size()), kLongestDownload / 2);
  if (singleStream) {  // also for a size that isn't known
    fragments = {{.next = 0, .remaining = total}};
    return;
  }
  const int64_t most = throughTunnel ? int64_t(room / kRecord) : 2;
  const int64_t wanted = total / kFragment + (total % kFragment != 0);
  const int64_t count = std::clamp<int64_t>(wanted, 1, most);
  const int64_t size = std::max((total / count + kPage - 1) / kPage * kPage, kFragment);
  fragments.clear();
  for (int64_t i = 0; i < count; ++i) {
    const int64_t end = i + 1 == count ? total : (i + 1) * size;
    fragments.push_back({.next = i * size, .remaining = end - i * size});
  }
}

Fragment* DownloadState::FirstFree() {
  return &*std::ranges::find_if(fragments, &Fragment::IsFree);
}

bool DownloadState::HasFree() const {
  return std::ranges::any_of(fragments, &Fragment::IsFree);
}

int64_t DownloadState::Remaining() const {
  int64_t remaining = 0;
  for (const Fragment& fragment : fragments) remaining += fragment.remaining;
  return remaining;
}

std::string DownloadState::Write(const std::string& key) const {
  const size_t textAt = kDownloadHead + kRecord * fragments.size();
  std::string bytes(textAt + SlotFor(validator.size()), '\0');
  if (bytes.size() > kLongestDownload) return {};
  bytes.replace(0, kMagic.size(), kMagic);
  Put(bytes, 8, uint16_t(bytes.size()));
  Put(bytes, 10, uint16_t(fragments.size()));
  Put(bytes, 12, uint16_t(textAt));
  Put(bytes, 16, createdAt.ToMicroseconds());
  Put(bytes, 24, total);
  for (size_t i = 0; i < fragments.size(); ++i) {
    const Fragment& fragment = fragments[i];
    const size_t at = kDownloadHead + kRecord * i;
    const uint32_t flags =
        (fragment.isLoading ? kIsLoading : 0) | (fragment.remaining == 0 ? kIsWhole : 0);
    Put(bytes, at, fragment.checkBlocks | flags);
    Put(bytes, at + 4, fragment.checksum);
    Put(bytes, at + 8, fragment.next);
    Put(bytes, at + 16, fragment.remaining);
  }
  bytes.replace(textAt, validator.size(), validator);
  return Seal(std::move(bytes), textAt, key);
}

bool DownloadState::Read(std::string_view file, const std::string& key) {
  if (file.size() < kShortestDownload || !file.starts_with(kMagic)) return false;
  const size_t length = Get<uint16_t>(file, 8), count = Get<uint16_t>(file, 10),
               textAt = Get<uint16_t>(file, 12);
  if (length < kShortestDownload || length > std::min(kLongestDownload, file.size())) return false;
  if (count == 0 || textAt != kDownloadHead + kRecord * count || textAt >= length) return false;
  createdAt = Welm::Time::FromMicroseconds(Get<int64_t>(file, 16));
  if (!IsFresh(createdAt, kDownloadLives)) return false;

  std::string bytes(file.substr(0, length));
  if (!Unseal(bytes, textAt, key) || !ReadText(bytes, textAt, length, validator)) return false;
  if (validator.empty()) return false;  // two that say nothing prove nothing
  total = Get<int64_t>(bytes, 24);
  fragments.clear();
  int64_t end = 0;
  for (size_t i = 0; i < count; ++i) {
    const size_t at = kDownloadHead + kRecord * i;
    const Fragment fragment = {.next = Get<int64_t>(bytes, at + 8),
                               .remaining = Get<int64_t>(bytes, at + 16),
                               .checkBlocks = Get<uint16_t>(bytes, at),
                               .checksum = Get<uint32_t>(bytes, at + 4)};
    if (fragment.next < end || fragment.remaining < 0) return false;
    if (fragment.next > total || fragment.remaining > total - fragment.next) return false;
    fragments.push_back(fragment);
    end = fragment.End();
  }
  return end == total;
}

void UploadState::Divide() {
  int64_t count = (fileSize + kPart - 1) / kPart;
  if (count >= 3 && fileSize - (count - 1) * kPart < kShortestLastPart) --count;
  parts.clear();
  for (int64_t i = 0; i < count; ++i) {
    const int64_t end = i + 1 == count ? fileSize : (i + 1) * kPart;
    parts.push_back({.offset = i * kPart, .length = uint32_t(end - i * kPart)});
  }
}

UploadPart* UploadState::FirstFree() {
  return &*std::ranges::find_if(parts, &UploadPart::IsFree);
}

bool UploadState::HasFree() const {
  return std::ranges::any_of(parts, &UploadPart::IsFree);
}

std::string UploadState::Write(const std::string& key) const {
  const size_t digestAt = kUploadHead + kRecord * parts.size();
  const size_t metadataAt = digestAt + digest.size() + 1;
  std::string bytes(metadataAt, '\0');
  const auto append = [&bytes](const std::string& text) -> uint32_t {
    if (text.empty()) return 0;
    const size_t at = bytes.size();
    bytes.resize(at + SlotFor(text.size()));
    bytes.replace(at, text.size(), text);
    return uint32_t(at);
  };

  bytes.replace(0, kMagic.size(), kMagic);
  bytes.replace(digestAt, digest.size(), digest);
  Put(bytes, 12, uint16_t(parts.size()));
  Put(bytes, 16, createdAt.ToMicroseconds());
  Put(bytes, 24, fileSize);
  Put(bytes, 32, fileTime);
  Put(bytes, 40, ends);
  Put(bytes, 42, lastResult);
  Put(bytes, 44, uint32_t(digestAt));
  size_t at = 48;
  for (const std::string* text : {&metadata, &uploadId, &serverPath}) {
    Put(bytes, at, append(*text));
    at += 4;
  }
  at = kUploadHead;
  for (const UploadPart& part : parts) {
    const uint8_t flags = (part.tag.empty() ? 0 : kIsUploaded) | (part.isSending ? kIsSending : 0) |
                          (part.sent ? kHasBegun : 0);
    Put(bytes, at, flags);
    Put(bytes, at + 4, part.length);
    Put(bytes, at + 8, part.offset);
    Put(bytes, at + 16, part.sent);
    Put(bytes, at + 20, append(part.tag));
    at += kRecord;
  }
  Put(bytes, 8, uint32_t(bytes.size()));
  return Seal(std::move(bytes), metadataAt, key);
}

bool UploadState::Read(std::string_view file, const std::string& key) {
  if (file.size() < kShortestUpload || !file.starts_with(kMagic)) return false;
  const size_t length = Get<uint32_t>(file, 8), count = Get<uint16_t>(file, 12);
  if (length < kShortestUpload || length > std::min(kLongestUpload, file.size())) return false;
  if (count < 2 || kUploadHead + kRecord * count >= length) return false;
  createdAt = Welm::Time::FromMicroseconds(Get<int64_t>(file, 16));
  if (!IsFresh(createdAt, kUploadLives)) return false;
  const size_t digestAt = Get<uint32_t>(file, 44), metadataAt = Get<uint32_t>(file, 48),
               idAt = Get<uint32_t>(file, 52), pathAt = Get<uint32_t>(file, 56);
  const bool isOrdered = digestAt >= kUploadHead + kRecord * count && digestAt < metadataAt &&
                         metadataAt < idAt && idAt < length;
  if (!isOrdered) return false;

  std::string bytes(file.substr(0, length));
  if (!Unseal(bytes, metadataAt, key)) return false;
  const bool hasTexts =
      ReadText(bytes, digestAt, metadataAt, digest) &&
      ReadText(bytes, metadataAt, idAt, metadata) && ReadText(bytes, idAt, length, uploadId) &&
      (pathAt == 0 || (pathAt > idAt && ReadText(bytes, pathAt, length, serverPath)));
  if (!hasTexts) return false;

  fileSize = Get<int64_t>(bytes, 24);
  fileTime = Get<int64_t>(bytes, 32);
  ends = Get<uint16_t>(bytes, 40);
  lastResult = Get<int16_t>(bytes, 42);
  parts.clear();
  int64_t end = 0;
  for (size_t i = 0; i < count; ++i) {
    const size_t at = kUploadHead + kRecord * i;
    UploadPart part = {.offset = Get<int64_t>(bytes, at + 8),
                       .length = Get<uint32_t>(bytes, at + 4)};
    if (part.offset != end || part.length == 0) return false;
    const size_t tagAt = Get<uint32_t>(bytes, at + 20);
    if (tagAt != 0 && (tagAt < idAt || !ReadText(bytes, tagAt, length, part.tag))) return false;
    end += part.length;
    parts.push_back(std::move(part));
  }
  return end == fileSize;
}

}  // namespace commuter
