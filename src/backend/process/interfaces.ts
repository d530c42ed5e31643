import { VarnixTileRpcImpl } from "#backend/host/tiles/VarnixTileRpcImpl.ts";
import { VarnixReadRpcImpl } from "#backend/host/VarnixReadRpcImpl.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { RulesetVariables } from "#backend/presentation/RulesetVariables.ts";
import { HostRpcInterface } from "#common/host/HostRpcInterface.ts";
import { backendChannel } from "#common/host/hostChannels.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";
import { PRESENTATION_IPC_CHANNEL_NAME } from "#common/presentation/presentationChannel.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import type { RpcInterface, RpcInterfaceDefinition } from "#common/rpc/RpcInterface.ts";
import type { RpcImplementationClass } from "#common/rpc/RpcRegistry.ts";
import { BackendMethods } from "./BackendMethods.ts";
import { HostRpcImpl } from "./HostRpcImpl.ts";

/** RPC interfaces that this process serves, each with its implementation. */
export const rpcInterfaces: readonly (readonly [RpcInterfaceDefinition, RpcImplementationClass<RpcInterface>])[] = [
  [HostRpcInterface, HostRpcImpl],
  [VarnixReadRpcInterface, VarnixReadRpcImpl],
  [VarnixTileRpcInterface, VarnixTileRpcImpl],
  [PresentationRpcInterface, PresentationRpcImpl],
];

/** The IPC channels of this process, each with an object whose methods the page may call. */
export const ipcHandlers: Readonly<Record<string, object>> = {
  [backendChannel]: new BackendMethods(),
  [PRESENTATION_IPC_CHANNEL_NAME]: new RulesetVariables(),
};
