#pragma once

#include <expected>
#include <optional>
#include <string>
#include <vector>

// One request over HTTP or HTTPS, on any thread. It waits for the answer.

struct HttpRequest {
    std::string method = "GET";
    std::string url{};
    std::vector<std::pair<std::string, std::string>> headers{};
    std::optional<std::string> body{};
    std::string agent = "vantrell";
    int connect_limit = 3000;  // ms
    int whole_limit = 5000;
};

struct HttpAnswer {
    int status = 0;  // every one is an answer
    std::string body{};
};

// Or what went wrong on the way. Certificates are always checked, redirects never followed.
std::expected<HttpAnswer, std::string> http_request(const HttpRequest& request);
