// A print server of the test's own on loopback. Its queues are stopped, so that jobs stay in its folder.
//
//   Office        the default: Letter, A4 and A5, three bins, duplex, 300 dots an inch
//   Back_Office   tells nothing of itself, as do
//   Office_Labels
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <string>

#include "support/pdf_readers.h"

namespace vexa::test {

class PrintServer {
 public:
  PrintServer() {
    WriteConfiguration();
    const std::string main = folder_.Path("cupsd.conf"), files = folder_.Path("cups-files.conf");
    process_ = fork();
    if (process_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);  // also when the test crashes
      execl("/usr/sbin/cupsd", "cupsd", "-f", "-c", main.c_str(), "-s", files.c_str(), nullptr);
      _exit(127);
    }
    while (process_ > 0 && !Answers()) {
      if (waitpid(process_, nullptr, WNOHANG) != 0) process_ = 0;
      usleep(5000);
    }
    EXPECT_GT(process_, 0) << "cupsd did not start: " << RunCommand("cat " + folder_.Path("errors")).output;
  }
  ~PrintServer() { Stop(); }

  void Stop() {
    if (process_ <= 0) return;
    kill(process_, SIGKILL);
    waitpid(std::exchange(process_, 0), nullptr, 0);
  }

  // Jobs count from 1. Empty for one that there is not.
  std::string Pdf(int job) const {
    const std::string path = folder_.Path("spool/d" + std::to_string(100000 + job).substr(1) + "-001");
    return std::filesystem::exists(path) ? ReadFile(path) : "";
  }

  // The attributes of a job, as the server answers them to a request that is written by hand.
  static std::string Ticket(int job) {
    return RunCommand("python3 " VEXA_TEST_DATA "/job_ticket.py " + std::to_string(Port()) + " " +
                      std::to_string(job))
        .output;
  }

  // One for the process: the library reads the address once.
  static int Port() {
    static const int port = [] {
      sockaddr_in address = Loopback(0);
      socklen_t size = sizeof address;
      const int probe = socket(AF_INET, SOCK_STREAM, 0);
      EXPECT_EQ(bind(probe, reinterpret_cast<sockaddr*>(&address), size), 0);
      getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
      close(probe);
      setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(ntohs(address.sin_port))).c_str(), 1);
      setenv("LPDEST", "Office", 1);  // holds over the default of whoever runs the test
      return ntohs(address.sin_port);
    }();
    return port;
  }

 private:
  static sockaddr_in Loopback(int port) { return {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}}; }

  static bool Answers() {
    const sockaddr_in address = Loopback(Port());
    const int probe = socket(AF_INET, SOCK_STREAM, 0);
    const bool connected = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return connected;
  }

  void WriteConfiguration() const {
    std::string files = "FileDevice Yes\nErrorLog " + folder_.Path("errors") + "\n";
    for (const char* name : {"AccessLog", "PageLog", "Printcap"})
      files += std::string(name) + " " + folder_.Path(name) + "\n";
    for (const auto& [name, folder] : {std::pair("ServerRoot", "etc"),
                                       {"RequestRoot", "spool"},
                                       {"CacheDir", "cache"},
                                       {"StateDir", "state"},
                                       {"TempDir", "temp"}}) {
      std::filesystem::create_directory(folder_.Path(folder));
      files += std::string(name) + " " + folder_.Path(folder) + "\n";
    }
    WriteFile(folder_.Path("cups-files.conf"), files);
    WriteFile(folder_.Path("cupsd.conf"),
              "Listen 127.0.0.1:" + std::to_string(Port()) +
                  "\nBrowsing No\nDefaultAuthType None\n<Policy default>\nJobPrivateValues none\n"
                  "<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n");
    std::string queues;
    for (const char* name : {"Back_Office", "Office", "Office_Labels"})
      queues += "<Printer " + std::string(name) +
                ">\nDeviceURI file:///dev/null\nState Stopped\nAccepting Yes\n</Printer>\n";
    WriteFile(folder_.Path("etc/printers.conf"), queues);
    std::filesystem::create_directory(folder_.Path("etc/ppd"));
    WriteFile(folder_.Path("etc/ppd/Office.ppd"), ReadFile(VEXA_TEST_DATA "/office.ppd"));
  }

  TestFolder folder_;
  pid_t process_ = 0;
};

}  // namespace vexa::test
