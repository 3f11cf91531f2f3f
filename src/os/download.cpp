#include "os/download.h"

#include "core/attempt.h"
#include "core/chrono.h"
#include "core/file_names.h"
#include "core/free_by.h"
#include "core/trace.h"
#include "os/cached_file.h"
#include "os/download_progress.h"
#include "os/temporary_file.h"

#include <curl/curl.h>

#include <algorithm>
#include <filesystem>
#include <limits>
#include <memory>
#include <optional>
#include <stdexcept>

namespace qorin {

namespace {

namespace fs = std::filesystem;

constexpr long ConnectSeconds = 30;
// A server that keeps below this speed for so long is given up. The host may be waiting.
constexpr long SlowestBytesPerSecond = 1000, PatientSeconds = 60;
constexpr int PollMilliseconds = 20; // how long a cancel may go unnoticed

// A server that never comes to an end would fill the disk. No reader takes more than this.
constexpr curl_off_t LargestFile = std::numeric_limits<std::int32_t>::max();

using Transfer = std::unique_ptr<CURL, FreeBy<curl_easy_cleanup>>;
using Transfers = std::unique_ptr<CURLM, FreeBy<curl_multi_cleanup>>;
using Url = std::unique_ptr<CURLU, FreeBy<curl_url_cleanup>>;
using Lines = std::unique_ptr<curl_slist, FreeBy<curl_slist_free_all>>;

struct NoAnswer : std::runtime_error {
    using std::runtime_error::runtime_error;
};

bool isSilence(CURLcode result)
{
    return result == CURLE_COULDNT_RESOLVE_PROXY || result == CURLE_COULDNT_RESOLVE_HOST ||
           result == CURLE_COULDNT_CONNECT || result == CURLE_OPERATION_TIMEDOUT ||
           result == CURLE_GOT_NOTHING;
}

template <class Result>
void check(Result result)
{
    if (result != Result{})
        throw std::runtime_error("The transfer cannot be set up");
}

// Blanks and letters beyond ASCII are common in the names of models, so they are escaped here.
Url parse(const Str& address)
{
    Url url(curl_url());
    if (isAddress(address)) {
        check(curl_url_set(url.get(), CURLUPART_URL, address.c_str(), CURLU_URLENCODE | CURLU_ALLOW_SPACE));
    } else {
        check(curl_url_set(url.get(), CURLUPART_SCHEME, "file", 0));
        check(curl_url_set(url.get(), CURLUPART_PATH, fs::absolute(address).c_str(), CURLU_URLENCODE));
    }
    return url;
}

Str part(const Url& url, CURLUPart what, unsigned flags = 0)
{
    char* text = nullptr;
    check(curl_url_get(url.get(), what, &text, flags));
    const std::unique_ptr<char, FreeBy<curl_free>> owner(text);
    return text;
}

Str answerHeader(CURL* transfer, const char* name)
{
    curl_header* header = nullptr;
    const bool isThere = curl_easy_header(transfer, name, 0, CURLH_HEADER, -1, &header) == CURLHE_OK;
    return isThere ? header->value : "";
}

// See CachedFile. Nothing when the server wants to be asked for the whole file each time.
std::optional<Str> conditionForNextTime(CURL* transfer)
{
    const Str caching = answerHeader(transfer, "Cache-Control");
    if (caching.find("no-cache") != Str::npos || caching.find("no-store") != Str::npos)
        return std::nullopt;
    if (const Str tag = answerHeader(transfer, "ETag"); !tag.empty())
        return "If-None-Match: " + tag;
    if (const Str date = answerHeader(transfer, "Last-Modified"); !date.empty())
        return "If-Modified-Since: " + date;
    return Str();
}

class Download {
public:
    Download(IDownloadClient* client, TemporaryFile& file) : progress_(client), file_(file) {}

    // False when it was cancelled. Throws when it failed.
    bool run(const Str& address, const Str& condition);

    // These tell about one that has succeeded: whether the condition has kept the server from sending the
    // file, and that for the next time.
    bool isUnchanged() const { return isUnchanged_; }
    const std::optional<Str>& getNextCondition() const { return nextCondition_; }

private:
    void setUp(CURL* transfer, const Str& address);

    static std::size_t receive(char* bytes, std::size_t size, std::size_t count, void* self) noexcept
    {
        return static_cast<Download*>(self)->file_.write({bytes, size * count}) ? size * count : 0;
    }

    static int report(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t) noexcept;

    DownloadProgress progress_;
    TemporaryFile& file_;
    StopWatch watch_;
    bool isUnchanged_ = false;
    std::optional<Str> nextCondition_;
};

// Called each time round the loop below, and within a transfer that fills the whole turn. No exception of the
// client's may cross the C library above.
int Download::report(void* self, curl_off_t total, curl_off_t received, curl_off_t, curl_off_t) noexcept
{
    if (std::max(total, received) > LargestFile)
        return 1;
    auto& download = *static_cast<Download*>(self);
    bool goOn = false;
    attempt("The client of a download",
            [&] { goOn = download.progress_.goOn(download.watch_.elapsed(), received, total); });
    return goOn ? 0 : 1;
}

void Download::setUp(CURL* transfer, const Str& address)
{
    const auto set = [transfer](CURLoption option, auto value) {
        check(curl_easy_setopt(transfer, option, value));
    };
    set(CURLOPT_URL, address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https,file");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https"); // a server must not choose among this machine's files
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_FAILONERROR, 1L);
    set(CURLOPT_USERAGENT, "qorin3dsharp"); // some servers refuse the nameless
    set(CURLOPT_CONNECTTIMEOUT, ConnectSeconds);
    set(CURLOPT_LOW_SPEED_LIMIT, SlowestBytesPerSecond);
    set(CURLOPT_LOW_SPEED_TIME, PatientSeconds);
    set(CURLOPT_NOSIGNAL, 1L);   // the signal handlers are the host's
    set(CURLOPT_QUICK_EXIT, 1L); // else a cancel waits for a name server that does not answer
    set(CURLOPT_WRITEFUNCTION, &Download::receive);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_XFERINFOFUNCTION, &Download::report);
    set(CURLOPT_XFERINFODATA, this);
    set(CURLOPT_NOPROGRESS, 0L);
}

bool Download::run(const Str& address, const Str& condition)
{
    prepareDownloads();
    const Lines header(condition.empty() ? nullptr : curl_slist_append(nullptr, condition.c_str()));
    const Transfers transfers(curl_multi_init());
    const Transfer transfer(curl_easy_init());
    setUp(transfer.get(), address);
    check(curl_easy_setopt(transfer.get(), CURLOPT_HTTPHEADER, header.get()));

    check(curl_multi_add_handle(transfers.get(), transfer.get()));
    int running = 1;
    while (curl_multi_perform(transfers.get(), &running) == CURLM_OK && running)
        curl_multi_poll(transfers.get(), nullptr, 0, PollMilliseconds, nullptr);

    int waiting = 0;
    const CURLMsg* message = curl_multi_info_read(transfers.get(), &waiting);
    const CURLcode result = message ? message->data.result : CURLE_FAILED_INIT;
    long status = 0;
    curl_easy_getinfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    curl_multi_remove_handle(transfers.get(), transfer.get());

    progress_.end();
    if (progress_.isCancelled())
        return false;
    if (isSilence(result))
        throw NoAnswer(curl_easy_strerror(result));
    if (result != CURLE_OK)
        throw std::runtime_error(curl_easy_strerror(result));
    isUnchanged_ = status == 304 && header;
    if (status >= 300 && !isUnchanged_)
        throw std::runtime_error("The server has sent a redirection that leads nowhere");
    nextCondition_ = conditionForNextTime(transfer.get());
    return true;
}

// The name of the file in the cache; empty when the download was cancelled.
Str fetch(IDownloadClient* client, const Str& address)
{
    const Url url = parse(address);
    const Str path = part(url, CURLUPART_PATH, CURLU_URLDECODE);
    const bool isHere = part(url, CURLUPART_SCHEME) == "file";
    if (isHere && !fs::is_regular_file(path))
        throw std::runtime_error("There is no such file"); // a pipe or device might never end

    const Str text = part(url, CURLUPART_URL);
    const CachedFile known(text, path);
    if (known.isFresh())
        return known.getName();
    TemporaryFile file(known.getName(), 0600);
    if (!file.isOpen())
        throw std::runtime_error("The cache cannot be written");
    Download download(client, file);
    if (!download.run(text, known.getCondition()))
        return {};
    if (download.isUnchanged())
        known.confirm();
    else
        known.replace(file, isHere ? std::nullopt : download.getNextCondition());
    return known.getName();
}

} // namespace

Str withoutUser(Str address)
{
    const std::size_t scheme = address.find("://");
    if (scheme == Str::npos)
        return address;
    const std::size_t host = scheme + 3;
    const std::size_t user = address.rfind('@', address.find_first_of("/?#", host));
    if (user != Str::npos && user > host)
        address.erase(host, user + 1 - host);
    return address;
}

Str serverOf(const Str& address) { return address.substr(0, address.find('/', address.find("://") + 3)); }

void prepareDownloads()
{
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    check(ready);
}

bool needsDownload(const Str& path, const Str& base) { return isAddress(path) || !base.empty(); }

Str addressToFetch(const Str& url, const Str& base)
{
    Str folder = url;
    truncateAtLast(folder, '/');
    truncateAtLast(folder, '/');
    if (base.empty() || folder.ends_with("zprops"))
        return url;
    return base + Str(fileNameOf(url));
}

bool downloadToCache(IDownloadClient* client, const Str& url, const Str& base, Str& cacheFile)
{
    Str name;
    const Str address = resolveStoredPath(addressToFetch(url, base));
    attempt("The download of " + withoutUser(address), [&] {
        try {
            name = fetch(client, address);
        } catch (const std::exception& reason) {
            const bool serverAnswers = !dynamic_cast<const NoAnswer*>(&reason);
            if (!serverAnswers)
                name = findInCache(url, base);
            if (!client || !client->failed(reason.what(), serverAnswers))
                throw;
        }
    });
    cacheFile = name; // last, since callers may pass one text as address and result
    return !name.empty();
}

Str findInCache(const Str& url, const Str& base)
{
    Str name;
    attempt("Looking into the cache", [&] {
        const Url address = parse(resolveStoredPath(addressToFetch(url, base)));
        const CachedFile known(part(address, CURLUPART_URL), part(address, CURLUPART_PATH, CURLU_URLDECODE));
        if (known.exists())
            name = known.getName();
    });
    return name;
}

Str fileOfAddress(const Str& address)
{
    Str file;
    if (equalsIgnoringCase(driveOf(address), "file"))
        attempt("Reading the address " + address,
                [&] { file = part(parse(address), CURLUPART_PATH, CURLU_URLDECODE); });
    return file;
}

} // namespace qorin
