// Lets a host program sign: its function is the signer of every signature.
#include "vexa/signing.h"

#include "pdf/objects/signature.h"
#include "platform/canvas/host_calls.h"

namespace vexa {
namespace {

class HostSigner : public TQXPDFSigner {
 public:
  HostSigner(VEXA_SignCallback sign, void* context) : sign_(sign), context_(context) {}

  Mode SigningMode() override { return SignsRanges; }
  bool SignerPrepare() override { return true; }
  void SignerClose() override {}

  bool SignerSignRanges(TStream& file, const std::array<int64_t, 4>& ranges, TStream& output) override {
    constexpr int32_t kRoom = 10000;  // as much as a document reserves
    std::string data(static_cast<size_t>(ranges[1] + ranges[3]), '\0');
    file.SetPosition(ranges[0]);
    file.ReadBuffer(data.data(), ranges[1]);
    file.SetPosition(ranges[2]);
    file.ReadBuffer(data.data() + ranges[1], ranges[3]);
    std::string signature(kRoom, '\0');
    int32_t length = sign_(context_, data.data(), std::ssize(data), signature.data(), kRoom);
    if (length <= 0 || length > kRoom) return false;
    output.WriteBuffer(signature.data(), length);
    return true;
  }

  // Only signers of hashes are asked for these.
  bool SignerBeginHash() override { return false; }
  void SignerHashUpdate(const void*, int64_t) override {}
  bool SignerEndHash() override { return false; }
  bool SignerFinish(TStream&) override { return false; }

 private:
  VEXA_SignCallback sign_;
  void* context_;
};

}  // namespace
}  // namespace vexa

void vexa_SetSigner(VEXA_SignCallback sign, void* context) {
  using namespace vexa;
  GuardedCall([&] {
    if (sign)
      SetSignerFactory([=] { return std::make_unique<HostSigner>(sign, context); });
    else
      SetSignerFactory({});
  });
}
