// A web server on this machine, for tests of what comes from others.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>
#include <vector>

namespace qorin {

// A port of this machine. It refuses calls, and nobody else gets it.
class Port {
public:
    explicit Port(std::uint16_t wanted = 0) // 0 for one that is free
    {
        ::setenv("no_proxy", "127.0.0.1,localhost", 1); // or the user's would be asked for what is here
        const int isShared = 1; // with another one of ours, and with what is left of its last calls
        ::setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &isShared, sizeof isShared);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(wanted);
        socklen_t size = sizeof address;
        EXPECT_EQ(::bind(socket, reinterpret_cast<sockaddr*>(&address), size), 0);
        ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
        number = ntohs(address.sin_port);
        host = "127.0.0.1:" + std::to_string(number);
    }
    ~Port() { ::close(socket); }
    Port(const Port&) = delete;
    Port& operator=(const Port&) = delete;

    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::uint16_t number;
    std::string host; // with the port
};

// Takes calls there.
class Listener : public Port {
public:
    explicit Listener(std::uint16_t wanted = 0) : Port(wanted) { EXPECT_EQ(::listen(socket, SOMAXCONN), 0); }

    // Whoever calls is connected from then on, but hears nothing unless somebody accepts the call.
    void waitForCall() const
    {
        pollfd call{socket, POLLIN, 0};
        EXPECT_EQ(::poll(&call, 1, 20'000), 1);
    }
};

// Answers each request with the bytes that `answer` makes of its path, and then closes the connection; or,
// when the bytes end in `Silence`, waits until the other side has gone. Each request has a thread of its own.
class Server {
public:
    static constexpr char Silence = '\0';

    explicit Server(std::function<std::string(const std::string& path)> answer)
        : Server(std::move(answer), 0, true)
    {
    }
    // One that sends files keeps no silence, since any of them may end like that.
    Server(std::function<std::string(const std::string& path)> answer, std::uint16_t port, bool keepsSilence)
        : answer_(std::move(answer)),
          keepsSilence_(keepsSilence),
          listener_(port),
          address_("http://" + listener_.host),
          thread_([this] { serve(); })
    {
    }
    ~Server()
    {
        ::shutdown(listener_.socket, SHUT_RDWR);
        thread_.join();
        for (std::thread& peer : peers_)
            peer.join();
    }

    const std::string& address() const { return address_; }
    int requests() const { return requests_; }

    // For `answer`, which may want to know more of the request than its path.
    static const std::string& header() { return header_; }

private:
    void serve()
    {
        for (int peer; (peer = ::accept4(listener_.socket, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;)
            peers_.emplace_back([this, peer] {
                answer(peer);
                ::close(peer);
            });
    }

    void answer(int peer)
    {
        std::string request;
        char bytes[1024];
        ssize_t count;
        while (request.find("\r\n\r\n") == request.npos && (count = ::read(peer, bytes, sizeof bytes)) > 0)
            request.append(bytes, count);
        header_ = request;
        const std::size_t path = request.find(' ') + 1;
        std::string answer = answer_(request.substr(path, request.find(' ', path) - path));
        const bool silent = keepsSilence_ && !answer.empty() && answer.back() == Silence;
        if (silent)
            answer.pop_back();
        ++requests_; // before the other side can know
        ::send(peer, answer.data(), answer.size(), MSG_NOSIGNAL);
        while (silent && ::read(peer, bytes, sizeof bytes) > 0) {
        }
    }

    static inline thread_local std::string header_;

    std::function<std::string(const std::string&)> answer_;
    const bool keepsSilence_;
    const Listener listener_;
    const std::string address_;
    std::atomic<int> requests_ = 0;
    std::vector<std::thread> peers_;
    std::thread thread_;
};

} // namespace qorin
