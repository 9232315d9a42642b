// The rows of what others ask of the program in its tables.
#include "requests/register.h"

#include "requests/clients/keywords.h"

void RegisterRequests() {
    gAnswerDbLine = DispatchDbMessage;
    RegisterPlugins();
    RegisterPluginCommands();
    RegisterDde();
    RegisterGatewayTexts();
    RegisterServerNotifications();
}
