#include "os/transfer.h"

#include "core/addresses.h"
#include "core/attempt.h"
#include "core/chrono.h"
#include "core/free_by.h"
#include "core/numbers.h"
#include "os/disk_share.h"
#include "os/download_progress.h"
#include "os/temporary_file.h"

#include <curl/curl.h>

#include <memory>

namespace qorin {

namespace {

constexpr long ConnectSeconds = 30;
// A server that keeps below this speed for so long is given up. The host may be waiting.
constexpr long SlowestBytesPerSecond = 1000, PatientSeconds = 60;
constexpr int PollMilliseconds = 20;     // how long a cancel may go unnoticed
constexpr double ShortPatience = 10'000; // milliseconds; a small server may have many to answer

using Handle = std::unique_ptr<CURL, FreeBy<curl_easy_cleanup>>;
using Handles = std::unique_ptr<CURLM, FreeBy<curl_multi_cleanup>>;
using Url = std::unique_ptr<CURLU, FreeBy<curl_url_cleanup>>;
using Lines = std::unique_ptr<curl_slist, FreeBy<curl_slist_free_all>>;

template <class Result>
void check(Result result)
{
    if (result != Result{})
        throw std::runtime_error("The transfer cannot be set up");
}

// Empty for a part that is not there.
Str part(const Url& url, CURLUPart what, unsigned flags = 0)
{
    char* text = nullptr;
    if (curl_url_get(url.get(), what, &text, flags) != CURLUE_OK)
        return {};
    const std::unique_ptr<char, FreeBy<curl_free>> owner(text);
    return text;
}

class Transfer {
public:
    Transfer(const AddressParts& address, const Str& condition, TemporaryFile& file, IDownloadClient* client);

    std::optional<Answer> run(Patience patience);

private:
    void set(CURLoption option, auto value) { check(curl_easy_setopt(handle_.get(), option, value)); }

    template <class Value>
    Value getInfo(CURLINFO what) const
    {
        Value value{};
        curl_easy_getinfo(handle_.get(), what, &value);
        return value;
    }

    Str getHeader(const char* name) const;
    Str getCondition() const;
    CacheRules getRules() const;

    static std::size_t receive(char* bytes, std::size_t size, std::size_t count, void* self) noexcept
    {
        return static_cast<Transfer*>(self)->file_.write({bytes, size * count}) ? size * count : 0;
    }

    static int report(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t) noexcept;

    const Lines condition_;
    const Handles handles_{curl_multi_init()};
    const Handle handle_{curl_easy_init()};
    DownloadProgress progress_;
    TemporaryFile& file_;
    DiskShare share_;
    StopWatch watch_;
};

Transfer::Transfer(const AddressParts& address, const Str& condition, TemporaryFile& file,
                   IDownloadClient* client)
    : condition_(condition.empty() ? nullptr : curl_slist_append(nullptr, condition.c_str())),
      progress_(client),
      file_(file)
{
    Str whole = address.withoutLogin;
    whole.insert(address.scheme.size() + 3, address.login);
    set(CURLOPT_URL, whole.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https"); // a server must not choose among this machine's files
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_FAILONERROR, 1L);
    set(CURLOPT_USERAGENT, "qorin3dsharp"); // some servers refuse the nameless
    set(CURLOPT_HTTPHEADER, condition_.get());
    set(CURLOPT_CONNECTTIMEOUT, ConnectSeconds);
    set(CURLOPT_LOW_SPEED_LIMIT, SlowestBytesPerSecond);
    set(CURLOPT_LOW_SPEED_TIME, PatientSeconds);
    set(CURLOPT_NOSIGNAL, 1L);   // the signal handlers are the host's
    set(CURLOPT_QUICK_EXIT, 1L); // else a cancel waits for a name server that does not answer
    set(CURLOPT_WRITEFUNCTION, &Transfer::receive);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_XFERINFOFUNCTION, &Transfer::report);
    set(CURLOPT_XFERINFODATA, this);
    set(CURLOPT_NOPROGRESS, 0L);
}

// Called each time round the loop below, and within a transfer that fills the whole turn. No exception of the
// client's may cross the C library above.
int Transfer::report(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t) noexcept
{
    auto& transfer = *static_cast<Transfer*>(self);
    if (total > DiskShare::Most || !transfer.share_.mayHave(received))
        return 1;
    bool goOn = false;
    attempt("The client of a download",
            [&] { goOn = transfer.progress_.goOn(transfer.watch_.elapsed(), received, total); });
    return goOn ? 0 : 1;
}

Str Transfer::getHeader(const char* name) const
{
    curl_header* header = nullptr;
    const bool isThere = curl_easy_header(handle_.get(), name, 0, CURLH_HEADER, -1, &header) == CURLHE_OK;
    return isThere ? header->value : "";
}

Str Transfer::getCondition() const
{
    const bool isEndKnown = getInfo<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T) >= 0 ||
                            !getHeader("Transfer-Encoding").empty() ||
                            getInfo<long>(CURLINFO_HTTP_VERSION) > CURL_HTTP_VERSION_1_1;
    if (!isEndKnown) // half a file would count as unchanged for ever
        return {};
    if (const Str tag = getHeader("ETag"); !tag.empty())
        return "If-None-Match: " + tag;
    const Str date = getHeader("Last-Modified");
    return date.empty() ? date : "If-Modified-Since: " + date;
}

CacheRules Transfer::getRules() const
{
    const Str caching = getHeader("Cache-Control");
    CacheRules rules;
    rules.mayKeep = caching.find("no-store") == Str::npos;
    rules.asksEachTime = caching.find("no-cache") != Str::npos;
    if (getInfo<long>(CURLINFO_REDIRECT_COUNT) == 0) {
        rules.condition = getCondition();
        return rules;
    }
    // What has come from elsewhere, perhaps in place of the file, tells nothing about the file's own age.
    // Where a link has a query, it may be made for this file alone, and its neighbours are not there.
    const Str place = withoutUser(getInfo<char*>(CURLINFO_EFFECTIVE_URL));
    if (withoutQuery(place) == place)
        rules.place = place;
    return rules;
}

Obstacle obstacleOf(CURLcode result, long status, bool isConnected)
{
    switch (result) {
    case CURLE_HTTP_RETURNED_ERROR:
        if (status == 401)
            return Obstacle::WrongLogin;
        if (status == 403 || status == 404 || status == 410)
            return Obstacle::Refusal;
        return status >= 500 ? Obstacle::Interruption : Obstacle::Other;
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
        return Obstacle::NoServer;
    case CURLE_OPERATION_TIMEDOUT:
        if (status > 0) // the next try may take as long
            return Obstacle::Other;
        return isConnected ? Obstacle::Silence : Obstacle::NoServer;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_PARTIAL_FILE:
        return Obstacle::Interruption;
    default:
        return Obstacle::Other;
    }
}

// For the keeper of a catalogue, who reads it in the error log.
Str reasonOf(CURLcode result, long status)
{
    switch (result) {
    case CURLE_HTTP_RETURNED_ERROR: {
        const char* const answer = status == 401                    ? "asks for a user and a password"
                                   : status == 403                  ? "does not give it to this user"
                                   : status == 404 || status == 410 ? "has no such file"
                                   : status >= 500                  ? "is out of order, or has no time"
                                                                    : "refuses";
        return Str("The server ") + answer + " (" + intToText(status) + ')';
    }
    case CURLE_COULDNT_RESOLVE_HOST:
        return "There is no server of this name, or no network";
    case CURLE_COULDNT_CONNECT:
        return "The server cannot be reached";
    case CURLE_OPERATION_TIMEDOUT:
        return "The server takes too long";
    case CURLE_GOT_NOTHING:
        return "The server has hung up without an answer";
    case CURLE_RECV_ERROR:
    case CURLE_PARTIAL_FILE:
        return "The connection has broken off";
    case CURLE_ABORTED_BY_CALLBACK:
        return "The file is too large, or too much comes at once";
    default:
        return curl_easy_strerror(result);
    }
}

std::optional<Answer> Transfer::run(Patience patience)
{
    check(curl_multi_add_handle(handles_.get(), handle_.get()));
    int running = 1;
    while (curl_multi_perform(handles_.get(), &running) == CURLM_OK && running) {
        curl_multi_poll(handles_.get(), nullptr, 0, PollMilliseconds, nullptr);
        if (patience == Patience::Short && watch_.elapsed() > ShortPatience &&
            getInfo<long>(CURLINFO_RESPONSE_CODE) == 0)
            throw TransferFailure(Obstacle::Delay, "The server takes too long");
    }

    int waiting = 0;
    const CURLMsg* message = curl_multi_info_read(handles_.get(), &waiting);
    const CURLcode result = message ? message->data.result : CURLE_FAILED_INIT;
    const auto status = getInfo<long>(CURLINFO_RESPONSE_CODE);
    curl_multi_remove_handle(handles_.get(), handle_.get());

    progress_.end();
    if (progress_.isCancelled())
        return std::nullopt;
    if (result != CURLE_OK)
        throw TransferFailure(obstacleOf(result, status, getInfo<curl_off_t>(CURLINFO_CONNECT_TIME_T) > 0),
                              reasonOf(result, status));
    const bool isUnchanged = status == 304 && condition_;
    if (status >= 300 && !isUnchanged)
        throw TransferFailure(Obstacle::Other, "The server has sent a redirection that leads nowhere");
    return Answer{isUnchanged, getRules()};
}

} // namespace

AddressParts::AddressParts(const Str& address)
{
    const Url url(curl_url());
    check(curl_url_set(url.get(), CURLUPART_URL, address.c_str(), CURLU_URLENCODE | CURLU_ALLOW_SPACE));
    scheme = part(url, CURLUPART_SCHEME);
    path = part(url, CURLUPART_PATH, CURLU_URLDECODE);
    if (const Str user = part(url, CURLUPART_USER); !user.empty())
        login = user + ':' + part(url, CURLUPART_PASSWORD) + '@';
    check(curl_url_set(url.get(), CURLUPART_USER, nullptr, 0));
    check(curl_url_set(url.get(), CURLUPART_PASSWORD, nullptr, 0));
    withoutLogin = part(url, CURLUPART_URL);
}

std::optional<Answer> transfer(const AddressParts& address, const Str& condition, Patience patience,
                               TemporaryFile& file, IDownloadClient* client)
{
    prepareTransfers();
    return Transfer(address, condition, file, client).run(patience);
}

void prepareTransfers()
{
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    check(ready);
}

} // namespace qorin
