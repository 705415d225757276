#pragma once

#include "bin_path.h"
#include "own_port.h"
#include "temp_folder.h"

#include <arpa/inet.h>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <netinet/in.h>
#include <sstream>
#include <stdexcept>
#include <string>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// A simulated scanner that lives as long as this object, with scans that take no time. It is as difficult as
// real ones. At its address nobody else answers once it has gone.
class scanner_sim
{
public:
    explicit scanner_sim(std::vector<std::string> options = {})
    {
        options.insert(options.begin(),
                       {bin_path("scanner-sim"), "-port", std::to_string(own_port()), "-panel", "-fast",
                        "-head", "lines", "-sessions", "strict", "-log", folder_ / "log"});
        std::vector<char *> arguments;
        for (std::string &each : options)
            arguments.push_back(each.data());
        arguments.push_back(nullptr);
        int panel[2], output[2];
        if (pipe2(panel, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0)
            throw std::runtime_error("no pipe");
        process_ = fork();
        if (process_ == 0) {
            dup2(panel[0], STDIN_FILENO);
            dup2(output[1], STDOUT_FILENO);
            execv(arguments[0], arguments.data());
            _exit(127);
        }
        close(panel[0]);
        close(output[1]);
        panel_ = panel[1];
        char character;
        while (read(output[0], &character, 1) == 1 && character != '\n')
            address_ += character;
        close(output[0]);
        if (address_.empty())
            throw std::runtime_error("scanner-sim did not start");
    }
    ~scanner_sim() { stop(); }
    scanner_sim(const scanner_sim &) = delete;
    scanner_sim &operator=(const scanner_sim &) = delete;

    const std::string &address() const { return address_; } // "127.0.0.1:40123"
    int port() const { return std::stoi(address_.substr(address_.find(':') + 1)); }

    // Presses "start", "stop" or "pedal", or sets what goes wrong: "fault:paperjam+fault_count:1".
    void press(std::string what) const
    {
        for (size_t at; (at = what.find(' ')) != what.npos;)
            what.replace(at, 1, "%20");
        if (get("/cgi/sendcmd?0000000000+DrxSim+" + what).body != "Status: OK\n")
            throw std::runtime_error("scanner-sim does not know \"" + what + "\"");
    }

    // The requests so far, as "GET /cgi/drxopen", without those of press().
    std::vector<std::string> requests() const
    {
        std::vector<std::string> all;
        std::istringstream lines(read_text(folder_ / "log"));
        for (std::string line; std::getline(lines, line);)
            if (size_t at = line.find(" /"); at != line.npos && line.find("DrxSim") == line.npos)
                all.push_back(
                    line.substr(line.rfind(' ', at - 1) + 1, line.rfind(' ') - line.rfind(' ', at - 1) - 1));
        return all;
    }

    struct reply {
        int status = 0;
        std::string head, body;
    };
    // One plain request, for looking past the client that is tested.
    reply get(const std::string &target) const { return send("GET " + target + " HTTP/1.0\r\n\r\n"); }
    reply send(const std::string &request) const
    {
        int connection = begin(request);
        std::string text;
        char block[65536];
        for (ssize_t count; (count = recv(connection, block, sizeof block, 0)) > 0;)
            text.append(block, static_cast<size_t>(count));
        close(connection);
        size_t end = std::min(text.find("\r\n\r\n"), text.size());
        reply answer{0, text.substr(0, end), text.substr(std::min(end + 4, text.size()))};
        sscanf(answer.head.c_str(), "HTTP/%*s %d", &answer.status);
        return answer;
    }

    // Sends a request and leaves the reply to the caller, who closes the socket.
    int begin(const std::string &request) const
    {
        sockaddr_in to{};
        to.sin_family = AF_INET;
        to.sin_port = htons(static_cast<uint16_t>(port()));
        to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (connect(connection, reinterpret_cast<sockaddr *>(&to), sizeof to) == 0)
            ::send(connection, request.data(), request.size(), MSG_NOSIGNAL);
        return connection;
    }

    // Ends it as its parent's end would, and gives its exit status; -1 when it had to be killed.
    int stop()
    {
        if (process_ <= 0)
            return status_;
        close(panel_);
        waitpid(process_, &status_, 0);
        process_ = 0;
        return status_ = WIFEXITED(status_) ? WEXITSTATUS(status_) : -1;
    }
    pid_t process() const { return process_; }

private:
    temp_folder folder_;
    std::string address_;
    pid_t process_ = 0;
    int panel_ = -1, status_ = 0;
};
