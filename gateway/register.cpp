// The gateway's rows in the program's tables.
#include "gateway/register.h"

#include "gateway/files/exchange.h"
#include "gateway/files/transfers.h"
#include "gateway/link_loss.h"
#include "gateway/packets.h"
#include "gateway/session.h"
#include "gateway/windows/gateway_windows.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/paint_layers.h"

void RegisterGateway() {
    SetCommand(kCmdConnect, ShowLoginDialog);
    SetCommand(kCmdSaveOnServer, SaveWorkOnServer);
    SetPaintLayer(Layer::LinkLoss, DrawLinkLoss);

    SetGatewayPacketHandler(PacketType::LoginAnswer, HandleLoginAnswer);
    SetGatewayPacketHandler(PacketType::FileData, HandleFileBlock);
    SetGatewayPacketHandler(PacketType::FileStored, HandleFileStored);
    RegisterAccountWindows();
    RegisterAddressWindows();
    RegisterTalkWindows();
}
