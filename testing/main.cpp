// The start of every test program.

#include <gmock/gmock.h>

#include "host/own_host.h"

int main(int argc, char** argv) {
  testing::InitGoogleMock(&argc, argv);
  host::InstallOwnHost();
  return RUN_ALL_TESTS();
}
