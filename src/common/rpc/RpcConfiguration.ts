import type { RpcInterface, RpcInterfaceDefinition } from "./RpcInterface.ts";
import type { RpcProtocol } from "./RpcProtocol.ts";
import { RpcRegistry } from "./RpcRegistry.ts";
import type { RpcRequest } from "./RpcRequest.ts";
import {
  obtainConfiguration,
  type RpcConfigurationClass,
  type RpcConfigurationSupplier,
  supplyConfiguration,
} from "./supplyConfiguration.ts";

/** Who makes a request. */
export interface RpcRequestContext {
  readonly id: string;
  readonly applicationId: string;
  readonly applicationVersion: string;
  readonly sessionId: string;
  /** The access token; empty when no user is signed in. */
  readonly authorization: string;
  readonly csrfToken?: { readonly headerName: string; readonly headerValue: string };
}

/** Binds interfaces to the protocol that carries them. */
export abstract class RpcConfiguration {
  /** The application replaces both functions. */
  static requestContext = {
    /** The id of a new request; with an empty one, the request makes a GUID. */
    getId: (_request: RpcRequest): string => "",
    serialize: async (request: RpcRequest): Promise<RpcRequestContext> => ({
      id: request.id,
      applicationId: "",
      applicationVersion: "",
      sessionId: "",
      authorization: "",
    }),
  };

  /** The call stacks of errors travel to the client only when this is set. */
  static developmentMode = false;
  /** A model token that differs from the request's route fails the call, instead of being replaced with a warning. */
  static throwOnTokenMismatch = false;
  static strictMode = false;

  abstract readonly protocol: RpcProtocol;
  /** The definitions that this configuration serves. */
  interfaces: () => readonly RpcInterfaceDefinition[] = () => [];
  /** Milliseconds until a pending request is sent again. */
  pendingOperationRetryInterval = 1000;
  /** How many transient faults a request may take. */
  transientFaultLimit = 5;

  onRpcClientInitialized(_definition: RpcInterfaceDefinition, _client: RpcInterface): void {}
  onRpcImplInitialized(_definition: RpcInterfaceDefinition, _implementation: RpcInterface): void {}
  onRpcImplTerminated(_definition: RpcInterfaceDefinition, _implementation: RpcInterface): void {}

  static supply(implementation: RpcInterface): RpcConfiguration {
    return supplyConfiguration(implementation);
  }

  /** The supplier is asked when a client or an implementation of the definition is made. */
  static assign(definition: RpcInterfaceDefinition, supplier: RpcConfigurationSupplier): void {
    definition.prototype.configurationSupplier = supplier;
  }

  /** The single instance of a configuration class. */
  static obtain<T extends RpcConfiguration>(configurationClass: RpcConfigurationClass<T>): T {
    return obtainConfiguration(configurationClass);
  }

  static initializeInterfaces(configuration: RpcConfiguration): void {
    for (const definition of configuration.interfaces()) RpcRegistry.instance.initializeRpcInterface(definition);
  }
}
