// The dialogs that go to an address and to a typed latitude and longitude.
#pragma once

void RegisterAddressDialogs();
