// The rows of what others ask of the program in its tables.
#include "requests/register.h"

#include "requests/clients/keywords.h"
#include "requests/dde/companion_commands.h"

void RegisterRequests() {
    gAnswerDbLine = DispatchDbMessage;
    RegisterPlugins();
    RegisterPluginCommands();
    RegisterCompanionCommands();
    RegisterGatewayTexts();
    RegisterServerNotifications();
}
