#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

struct Request {
    struct FormPart {
        std::string name;
        std::string fileName;  ///< Empty for a text.
        std::string content;
    };

    std::string method;
    std::string path;
    std::vector<std::string> matched;  ///< What the groups of the route's pattern found in the path.
    std::map<std::string, std::string> query;
    std::map<std::string, std::string> headers;  ///< Their names are in small letters.
    std::string body;                            ///< Unpacked if it came as gzip; empty for a form.
    std::vector<FormPart> form;
    std::string origin;  ///< Where it came in, as "https://127.0.0.1:4711".
};

struct Reply {
    int status = 200;
    std::string type = "application/json";
    std::string body;
};

/// One kind of request that a service answers. Several requests are answered at once, each on a thread.
struct Route {
    std::string service;  ///< Its name in the list of requests and in the settings that order faults.
    std::string method;   ///< A "GET" answers "HEAD" too.
    std::string pattern;  ///< A regular expression for the whole path.
    std::function<Reply(const Request&)> answer;
};
using Routes = std::vector<Route>;
