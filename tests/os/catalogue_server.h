// A web server on this machine that shows the files of a folder, on good days and on bad ones: each file has
// a weather of its own.
//
//     CatalogueServer server(folder);                     // server.address() + "/shop/chair.qmo"
//     server.setWeather([](const std::string& file) { return file == "chair.qmo" ? HangsUp : Fine; });
//     server.goAway();                                    // from now on it refuses all calls
//     server.comeBack();                                  // at the same port
//
// The first folder of an address may have any name, since what has moved is the same somewhere else.
#pragma once

#include "tests/os/local_server.h"

#include <sys/stat.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <iterator>
#include <mutex>
#include <optional>
#include <string_view>

namespace qorin {

struct Weather {
    const char* name;
    const char* status = "200 OK"; // nothing when it hangs up without a word
    enum Body { File, HalfTheFile, Page } body = File;
    // How the other side knows where the file ends. `Nowhere`, half of one looks like a whole one.
    enum End { Length, Chunks, Nowhere } end = Length;
    const char* header = ""; // a further line; one that ends with "/" goes on with the name of the file
    bool wantsLogin = false; // anna:secret
};

inline constexpr Weather Fine{"works well"}, //
    InChunks{"comes in chunks", "200 OK", Weather::File, Weather::Chunks},
    WithoutLength{"comes without a length", "200 OK", Weather::File, Weather::Nowhere},
    HangsUp{"hangs up", ""}, //
    BreaksOff{"breaks off", "200 OK", Weather::HalfTheFile},
    BreaksOffInChunks{"breaks off in chunks", "200 OK", Weather::HalfTheFile, Weather::Chunks},
    EndsEarly{"ends early", "200 OK", Weather::HalfTheFile, Weather::Nowhere},
    Busy{"is busy", "503 Service Unavailable", Weather::Page},
    LateProxy{"is behind a late proxy", "504 Gateway Timeout", Weather::Page},
    Missing{"is missing", "404 Not Found", Weather::Page},
    Forbidden{"is forbidden", "403 Forbidden", Weather::Page},
    WrongLogin{"refuses the login", "401 Unauthorized", Weather::Page, Weather::Length,
               "WWW-Authenticate: Basic realm=\"shop\""},
    Guarded{"wants a login", "200 OK", Weather::File, Weather::Length, "", true},
    LoginPage{"shows a login page", "200 OK", Weather::Page},
    LeadsToLogin{"leads to a login page", "302 Found", Weather::Page, Weather::Length, "Location: /login/"},
    HasMoved{"has moved", "302 Found", Weather::Page, Weather::Length, "Location: /moved/"},
    IsElsewhere{"is on another server", "302 Found", Weather::Page, Weather::Length,
                "Location: http://localhost:PORT/moved/"},
    AskAgain{"may change", "200 OK", Weather::File, Weather::Length, "Cache-Control: no-cache"},
    KeepNothing{"is not to be kept", "200 OK", Weather::File, Weather::Length, "Cache-Control: no-store"};

class CatalogueServer {
public:
    using Forecast = std::function<Weather(const std::string& file)>; // it may also take its time
    struct Marks {
        bool tags, dates;
    };

    explicit CatalogueServer(std::string folder, Marks marks = {true, true})
        : folder_(std::move(folder)),
          marks_(marks)
    {
        comeBack();
    }

    std::string address() const { return "http://" + port_.host; }

    void setWeather(Forecast forecast)
    {
        const std::lock_guard lock(mutex_);
        forecast_ = std::move(forecast);
    }

    int requests() const { return server_ ? server_->requests() : 0; } // since it came back

    void goAway() { server_.reset(); }
    void comeBack()
    {
        if (!server_)
            server_.emplace([this](const std::string& path) { return answer(path); }, port_.number, false);
    }

private:
    // "Küche 5.qmo" of "/shop/K%C3%BCche%205.qmo?v=1". A "%" that escapes nothing leads nowhere.
    static std::string fileOf(const std::string& path)
    {
        std::string file;
        for (std::size_t i = std::min(path.find('/', 1), path.size()); ++i < path.size() && path[i] != '?';)
            if (path[i] == '%') {
                file += static_cast<char>(std::strtol(path.substr(i + 1, 2).c_str(), nullptr, 16));
                i += 2;
            } else
                file += path[i];
        return file;
    }

    static std::string dateText(std::time_t time)
    {
        char text[40];
        std::tm date{};
        std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S GMT", ::gmtime_r(&time, &date));
        return text;
    }

    // What stands in the request behind "Name: ".
    static std::string asked(const std::string& name)
    {
        const std::string &header = Server::header(), line = "\r\n" + name + ": ";
        const std::size_t start = header.find(line);
        return start == header.npos
                   ? ""
                   : header.substr(start + line.size(), header.find("\r\n", start + 2) - start - line.size());
    }

    // Whether the other side has it, as it says.
    bool isKnown(const std::string& tag, std::time_t changed) const
    {
        if (const std::string known = asked("If-None-Match"); marks_.tags && !known.empty())
            return known == tag;
        std::tm date{};
        return marks_.dates &&
               ::strptime(asked("If-Modified-Since").c_str(), "%a, %d %b %Y %H:%M:%S", &date) &&
               changed <= ::timegm(&date);
    }

    Weather weatherOf(const std::string& path, const std::string& file)
    {
        if (path.starts_with("/moved/"))
            return Fine;
        if (path.starts_with("/login/"))
            return LoginPage;
        std::unique_lock lock(mutex_);
        const Forecast forecast = forecast_;
        lock.unlock();
        return forecast(file);
    }

    std::string answer(const std::string& path)
    {
        const std::string file = fileOf(path);
        Weather weather = weatherOf(path, file);
        if (weather.wantsLogin && asked("Authorization") != "Basic YW5uYTpzZWNyZXQ=")
            weather = WrongLogin;
        if (!*weather.status)
            return "";

        std::string body = "<html>Who are you?</html>";
        std::time_t changed = std::time(nullptr);
        if (weather.body != Weather::Page) {
            const std::string place = folder_ + '/' + file;
            struct stat status;
            if (::stat(place.c_str(), &status) != 0 || !S_ISREG(status.st_mode))
                return "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n";
            std::ifstream stream(place, std::ios::binary);
            body.assign(std::istreambuf_iterator<char>(stream), {});
            changed = status.st_mtime;
        }
        std::string header = weather.header;
        if (!header.empty() && header.back() == '/') // leads there
            header += path.substr(path.find('/', 1) + 1);
        if (const std::size_t port = header.find("PORT"); port != header.npos)
            header.replace(port, 4, std::to_string(port_.number));
        if (!header.empty())
            header += "\r\n";
        if (std::string_view(weather.status) != "200 OK")
            return "HTTP/1.1 " + (weather.status + ("\r\n" + header)) + packed(weather, body);

        const std::string tag = '"' + std::to_string(std::hash<std::string>{}(body)) + '"';
        if (marks_.tags)
            header += "ETag: " + tag + "\r\n";
        if (marks_.dates)
            header += "Last-Modified: " + dateText(changed) + "\r\n";
        if (isKnown(tag, changed))
            return "HTTP/1.1 304 Not Modified\r\n" + header + "\r\n";
        return "HTTP/1.1 200 OK\r\n" + header + packed(weather, body);
    }

    // Behind the other lines of the header.
    static std::string packed(const Weather& weather, const std::string& body)
    {
        const bool isHalf = weather.body == Weather::HalfTheFile;
        const std::string sent = body.substr(0, isHalf ? body.size() / 2 : body.size());
        if (weather.end == Weather::Length)
            return "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + sent;
        if (weather.end == Weather::Nowhere)
            return "\r\n" + sent;
        char length[20];
        std::snprintf(length, sizeof length, "%zx", body.size());
        return std::string("Transfer-Encoding: chunked\r\n\r\n") + length + "\r\n" + sent +
               (isHalf ? "" : "\r\n0\r\n\r\n");
    }

    const std::string folder_;
    const Marks marks_;
    const Port port_;  // stays ours while the server is away
    std::mutex mutex_; // guards the next one
    Forecast forecast_ = [](const std::string&) { return Fine; };
    std::optional<Server> server_;
};

} // namespace qorin
