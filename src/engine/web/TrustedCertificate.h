#pragma once
#include <filesystem>
#include <memory>

// The certificate of a server that has none from a public authority.
class TrustedCertificate {
public:
    explicit TrustedCertificate(const std::filesystem::path& pemFile);  // throws ContentError

    // Makes a request of libcurl accept exactly this certificate, whatever its date and host name.
    void RequireFor(void* curlHandle) const;

private:
    std::shared_ptr<void> certificate;
};
