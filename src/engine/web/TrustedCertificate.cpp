#include "engine/web/TrustedCertificate.h"

#include <curl/curl.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>

#include "engine/core/Archive.h"

TrustedCertificate::TrustedCertificate(const std::filesystem::path& pemFile) {
    const std::unique_ptr<BIO, decltype(&BIO_free)> file(BIO_new_file(pemFile.c_str(), "r"),
                                                         BIO_free);
    if (file)
        certificate.reset(PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr), X509_free);
    if (!certificate) throw ContentError(pemFile.string() + ": is not a certificate in PEM format");
}

static int VerifyCertificate(X509_STORE_CTX* verification, void* trusted) {
    const X509* certificate = X509_STORE_CTX_get0_cert(verification);
    const bool isTrusted = X509_cmp(certificate, static_cast<X509*>(trusted)) == 0;
    X509_STORE_CTX_set_error(verification, isTrusted ? X509_V_OK : X509_V_ERR_CERT_UNTRUSTED);
    return isTrusted;
}

static CURLcode ReplaceVerification(CURL*, void* tlsContext, void* trusted) {
    SSL_CTX_set_cert_verify_callback(static_cast<SSL_CTX*>(tlsContext), VerifyCertificate, trusted);
    return CURLE_OK;
}

void TrustedCertificate::RequireFor(void* curlHandle) const {
    // VerifyCertificate alone decides whether the certificate is accepted. So the certificates of
    // public authorities need not be loaded, and the host name is not checked.
    curl_easy_setopt(curlHandle, CURLOPT_CAINFO, nullptr);
    curl_easy_setopt(curlHandle, CURLOPT_SSL_VERIFYHOST, 0L);
    curl_easy_setopt(curlHandle, CURLOPT_SSL_CTX_FUNCTION, ReplaceVerification);
    curl_easy_setopt(curlHandle, CURLOPT_SSL_CTX_DATA, certificate.get());
}
