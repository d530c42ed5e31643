/** The log categories of what both ends share. */
export const CommonLoggerCategory = {
  Ipc: "Common.Ipc",
  Render: "Common.Render",
  RpcInterfaceBackend: "Common.RpcInterfaceBackend",
  RpcInterfaceFrontend: "Common.RpcInterfaceFrontend",
} as const;
export type CommonLoggerCategory = (typeof CommonLoggerCategory)[keyof typeof CommonLoggerCategory];
