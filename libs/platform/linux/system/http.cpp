/*
 * Sends an HTTP request with libcurl and waits for its end. send() gets the library, then a
 * Transfer sets headers, body and connection and drives the request through curl's multi
 * interface, which lets the calling thread look for a stop and for two time limits between the
 * steps. The body is read from the caller's stream as it is sent, and the reply is gathered in
 * memory. A failure comes back in the Reply as curl's code with a text.
 */
#include "platform/system/http.h"

#include <memory>

#include <curl/curl.h>

#include "platform/system/answer_time.h"
#include "platform/system/shared_library.h"

namespace platform::http {
namespace {

// 1048576 bytes. A longer reply makes the request fail; it isn't cut.
constexpr std::size_t kLongestReply = 1 << 20;

/// libcurl and what it needs take longer to load than a small program takes to start, and most runs send
/// nothing. So it is opened at the first request.
struct Curl {
    // Has to stay the first member, since those below look themselves up in it as they are
    // initialised.
    SharedLibrary library;
// CURL_CALL(easy_init) declares a pointer `easy_init` with the type of curl_easy_init and looks up
// "curl_easy_init".
#define CURL_CALL(name) decltype(&curl_##name) name = library.function<decltype(curl_##name)>("curl_" #name)
    CURL_CALL(global_init);
    CURL_CALL(easy_init);
    CURL_CALL(easy_setopt);
    CURL_CALL(easy_getinfo);
    CURL_CALL(easy_strerror);
    CURL_CALL(easy_cleanup);
    CURL_CALL(slist_append);
    CURL_CALL(slist_free_all);
    CURL_CALL(multi_init);
    CURL_CALL(multi_add_handle);
    CURL_CALL(multi_perform);
    CURL_CALL(multi_poll);
    CURL_CALL(multi_wakeup);
    CURL_CALL(multi_info_read);
    CURL_CALL(multi_remove_handle);
    CURL_CALL(multi_cleanup);
#undef CURL_CALL
};

/// Null without the library. It stays loaded until the process is gone.
const Curl* loadCurl() {
    // Runs once, also when several threads send their first request together. A failure is
    // remembered too and isn't tried again.
    static const Curl* const loaded = []() -> const Curl* {
        const auto library = SharedLibrary::open("libcurl.so.4");
        if (!library) return nullptr;
        auto curl = std::make_unique<Curl>(*library);
        // curl_multi_wakeup came to libcurl later than the others in the list, so where it is
        // found, they are there as well.
        const bool newEnough = curl->multi_wakeup != nullptr;
        return newEnough && curl->global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK ? curl.release() : nullptr;
    }();
    return loaded;
}

// A return of 0 tells curl that the body is over, so a read error needs the abort code to be told
// apart from the end.
std::size_t readBody(char* bytes, std::size_t, std::size_t size, void* source) {
    auto& body = *static_cast<std::istream*>(source);
    body.read(bytes, static_cast<std::streamsize>(size));
    return body.bad() ? CURL_READFUNC_ABORT : static_cast<std::size_t>(body.gcount());
}

std::size_t collectReply(char* bytes, std::size_t, std::size_t size, void* target) {
    auto& reply = *static_cast<std::string*>(target);
    // Taking fewer bytes than curl offers makes it end the transfer with a write error.
    if (reply.size() + size > kLongestReply) return 0;
    reply.append(bytes, size);
    return size;
}

/// Leaves the stream at its start; negative when it can't be read.
curl_off_t sizeOf(std::istream& body) {
    // A stream that was read to its end before has its fail bit set, and seeking would fail.
    body.clear();
    const std::streamoff size = body.seekg(0, std::ios::end).tellg();
    return body.seekg(0) ? size : -1;
}

bool isOver(std::chrono::milliseconds limit, clock::Duration since) {
    // A limit of zero or less means none.
    return limit > limit.zero() && clock::now() - since > clock::forAnswer(limit);
}

/// One request and its reply.
class Transfer {
public:
    explicit Transfer(const Curl& curl) : curl_(curl) {}

    CURLcode run(const Request& request, std::istream& body, Reply& reply, const std::stop_token& stop) {
        if (!easy_ || !multi_) return CURLE_FAILED_INIT;
        if (!setHeaders(request)) return CURLE_BAD_FUNCTION_ARGUMENT;
        if (!setBody(request.method, body)) return CURLE_READ_ERROR;
        setConnection(request);
        set(CURLOPT_WRITEFUNCTION, collectReply);
        set(CURLOPT_WRITEDATA, &reply.body);

        curl_.multi_add_handle(multi_.get(), easy_.get());
        const CURLcode result = awaitEnd(request, stop);
        long status = 0;
        curl_.easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &status);
        // Stays 0 when no response came.
        reply.status = static_cast<int>(status);
        // Reached after a stop or timeout too: curl wants the handle out of the multi handle
        // before either is cleaned up.
        curl_.multi_remove_handle(multi_.get(), easy_.get());
        return result;
    }

private:
    template <class Value>
    void set(CURLoption option, Value value) {
        curl_.easy_setopt(easy_.get(), option, value);
    }

    /// False for a header with a line break, by which its text could add further ones.
    bool setHeaders(const Request& request) {
        headers_.reset(curl_.slist_append(nullptr, "Expect:"));  // Don't ask before the body is sent.
        for (const auto& [name, value] : request.headers) {
            const std::string line = name + ": " + value;
            if (line.find_first_of("\r\n") != line.npos) return false;
            // Appending to a list returns its unchanged head, so the result is needed only to
            // notice a failure.
            if (!headers_ || !curl_.slist_append(headers_.get(), line.c_str())) return false;
        }
        set(CURLOPT_HTTPHEADER, headers_.get());
        return true;
    }

    // Put is sent as an upload, any other method as a POST. No POSTFIELDS are set, so curl fetches
    // the body through readBody either way.
    bool setBody(Method method, std::istream& body) {
        const curl_off_t size = sizeOf(body);
        set(method == Method::Put ? CURLOPT_UPLOAD : CURLOPT_POST, 1L);
        set(method == Method::Put ? CURLOPT_INFILESIZE_LARGE : CURLOPT_POSTFIELDSIZE_LARGE, size);
        set(CURLOPT_READFUNCTION, readBody);
        set(CURLOPT_READDATA, &body);
        return size >= 0;
    }

    // Without CURLOPT_NOSIGNAL curl may use signals for its timeouts, which doesn't suit a program
    // with several threads.
    void setConnection(const Request& request) {
        set(CURLOPT_URL, request.url.c_str());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2});
        // It takes the place of the system's bundle; the system's folder of certificates is still searched.
        if (!request.extraCaFile.empty()) set(CURLOPT_CAINFO, request.extraCaFile.c_str());
    }

    curl_off_t bytesMoved() const {
        curl_off_t sent = 0;
        curl_off_t received = 0;
        curl_.easy_getinfo(easy_.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
        curl_.easy_getinfo(easy_.get(), CURLINFO_SIZE_DOWNLOAD_T, &received);
        return sent + received;
    }

    CURLcode awaitEnd(const Request& request, const std::stop_token& stop) {
        constexpr int kPollMs = 100;
        // Ends the poll below at once on a stop. curl allows this call from another thread, unlike
        // its other calls on a multi handle in use.
        const std::stop_callback wake(stop, [this] { curl_.multi_wakeup(multi_.get()); });
        const clock::Duration start = clock::now();
        clock::Duration lastMove = start;
        for (curl_off_t moved = 0; !stop.stop_requested();) {
            int count = 0;
            if (curl_.multi_perform(multi_.get(), &count) != CURLM_OK) return CURLE_FAILED_INIT;
            // Looked at before the time limits, so a transfer that has just ended keeps its own
            // result.
            if (const CURLMsg* end = curl_.multi_info_read(multi_.get(), &count)) return end->data.result;
            // Keeps the new total and hands back the old one. From 1000 to 1500 bytes, `before` is
            // 1000 and the stall time starts anew; if the next round still finds 1500, it runs on.
            const curl_off_t before = std::exchange(moved, bytesMoved());
            if (moved != before) lastMove = clock::now();
            if (isOver(request.timeout, start) || isOver(request.stallTimeout, lastMove))
                return CURLE_OPERATION_TIMEDOUT;
            // Returns early when a socket is ready, otherwise after 100 ms, so that the limits are
            // checked again even when nothing moves.
            curl_.multi_poll(multi_.get(), nullptr, 0, kPollMs, nullptr);
        }
        return CURLE_ABORTED_BY_CALLBACK;
    }

    const Curl& curl_;
    // Members go in reverse order: the easy handle first, then the multi handle, and last the
    // header list, which the easy handle refers to.
    std::unique_ptr<curl_slist, decltype(Curl::slist_free_all)> headers_{nullptr, curl_.slist_free_all};
    std::unique_ptr<CURLM, decltype(Curl::multi_cleanup)> multi_{curl_.multi_init(), curl_.multi_cleanup};
    std::unique_ptr<CURL, decltype(Curl::easy_cleanup)> easy_{curl_.easy_init(), curl_.easy_cleanup};
};

}  // namespace

Reply send(const Request& request, std::istream& body, const std::stop_token& stop) {
    const Curl* const curl = loadCurl();
    if (!curl) return {.transportError = CURLE_FAILED_INIT, .transportMessage = "libcurl can't be loaded"};
    Reply reply;
    const CURLcode result = Transfer(*curl).run(request, body, reply, stop);
    reply.transportError = result;
    if (result != CURLE_OK) reply.transportMessage = curl->easy_strerror(result);
    return reply;
}

}  // namespace platform::http
