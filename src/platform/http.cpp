/*
 * Sends one request with libcurl and waits for the answer. Each call makes its own handle, so
 * calls on different threads share only the one-time setup. The URL and headers are checked for
 * control characters, the headers become a curl list, and options_set hands everything to the
 * handle. libcurl keeps pointers to the list and the body, not copies, so both must last until the
 * transfer ends.
 */
#include "platform/http.h"

#include <curl/curl.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>

#include "base/text.h"

namespace {

constexpr size_t LONGEST_BODY = 1 << 20;

// Called for each piece of the answer. Returning less than count makes libcurl stop with a write
// error, so a body over 1,048,576 bytes fails the request instead of being cut short.
size_t body_take(char* bytes, size_t, size_t count, void* body) {
    auto& text = *static_cast<std::string*>(body);
    if (text.size() + count > LONGEST_BODY) return 0;
    text.append(bytes, count);
    return count;
}

bool is_clean(std::string_view text) {
    // The cast matters where char is signed: the UTF-8 byte 0xC3 would be -61 there and count as a
    // control character.
    return std::ranges::none_of(text, [](char c) { return uint8_t(c) < 0x20 || c == 0x7F; });
}

using Headers = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

// An empty one would be left out if it were written with a colon.
Headers headers_make(const HttpRequest& request) {
    Headers list(nullptr, curl_slist_free_all);
    for (const auto& [name, value] : request.headers) {
        const std::string line = value.empty() ? name + ";" : name + ": " + value;
        curl_slist* longer = curl_slist_append(list.get(), line.c_str());
        // The longer list contains the one already owned, so that is let go first; reset alone
        // would free it.
        list.release();
        list.reset(longer);
    }
    return list;
}

void options_set(CURL* curl, const HttpRequest& request, const Headers& headers) {
    curl_easy_setopt(curl, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(curl, CURLOPT_USERAGENT, request.agent.c_str());
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT_MS, long(request.connect_limit));
    curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, long(request.whole_limit));
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    // An empty string turns proxies off, those named in the environment too.
    curl_easy_setopt(curl, CURLOPT_PROXY, "");
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);  // a silent name server holds nobody up
    if (const char* authority = std::getenv("SSL_CERT_FILE"))
        curl_easy_setopt(curl, CURLOPT_CAINFO, authority);
    if (!request.body) return;
    // With the size given, a body that holds a zero byte still goes out whole.
    curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE, long(request.body->size()));
    curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body->c_str());
}

}  // namespace

std::expected<HttpAnswer, std::string> http_request(const HttpRequest& request) {
    static std::once_flag started;
    std::call_once(started, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    const bool clean =
        is_clean(request.url) && std::ranges::all_of(request.headers, [](const auto& header) {
            return is_clean(header.first) && is_clean(header.second);
        });
    if (!clean) return std::unexpected("a control character in the request");

    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(),
                                                                   curl_easy_cleanup);
    if (!curl) return std::unexpected("no HTTP client");
    const Headers headers = headers_make(request);
    HttpAnswer answer;
    char fault[CURL_ERROR_SIZE] = "";
    options_set(curl.get(), request, headers);
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, fault);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, body_take);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &answer.body);
    // Only a failed transfer ends here. A 404 passes and is returned as an answer.
    if (const CURLcode code = curl_easy_perform(curl.get()); code != CURLE_OK)
        return std::unexpected(*fault ? fault : curl_easy_strerror(code));
    if (!text_is_utf8(answer.body)) return std::unexpected("the answer is no text");
    long status = 0;
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &status);
    answer.status = int(status);
    return answer;
}
