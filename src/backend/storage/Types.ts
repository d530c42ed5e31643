/** What the parts of a storage are bound to in a container. */
export const Types = {
  dependenciesConfig: Symbol.for("Types.dependenciesConfig"),
  Client: {
    clientWrapperFactory: Symbol.for("Types.Client.clientWrapperFactory"),
    clientStorage: Symbol.for("Types.Client.clientStorage"),
  },
  Frontend: {
    clientWrapperFactory: Symbol.for("Types.Frontend.clientWrapperFactory"),
    frontendStorage: Symbol.for("Types.Client.frontendStorage"),
  },
  Server: {
    presignedUrlProvider: Symbol.for("Types.Server.presignedUrlProvider"),
    transferConfigProvider: Symbol.for("Types.Server.transferConfigProvider"),
    serverStorage: Symbol.for("Types.Server.serverStorage"),
  },
  AzureServer: {
    config: Symbol.for("Types.AzureServer.Config"),
  },
} as const;
