import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { RpcControlChannel, type RpcInterfaceEndpoint } from "./RpcControlChannel.ts";
import type { RpcInterface, RpcInterfaceDefinition } from "./RpcInterface.ts";
import { RpcOperation } from "./RpcOperation.ts";
import { RpcOperationPolicy } from "./RpcOperationPolicy.ts";
import { CURRENT_REQUEST, OPERATION, POLICY, REGISTRY } from "./RpcRegistryKeys.ts";
import { RpcRoutingToken } from "./RpcRoutingToken.ts";
import { supplyConfiguration } from "./supplyConfiguration.ts";

export type RpcImplementationClass<T extends RpcInterface = RpcInterface> = new () => T;

/** Version of the interfaces that the layer itself uses. */
export const controlVersion = "CONTROL";

/** Ties the interfaces of a process to their clients and implementations. All maps go by `interfaceName`. */
export class RpcRegistry {
  readonly definitionClasses = new Map<string, RpcInterfaceDefinition>();
  /** The clients of an interface, by the id of their routing token. */
  readonly proxies = new Map<string, Map<number, RpcInterface>>();
  readonly implementationClasses = new Map<string, RpcImplementationClass>();
  /** Ready objects that serve instead of new instances. */
  readonly suppliedImplementations = new Map<string, RpcInterface>();
  readonly implementations = new Map<string, RpcInterface>();

  /** The one registry of the process, also when this module is loaded twice. */
  static get instance(): RpcRegistry {
    const holder = globalThis as { [REGISTRY]?: RpcRegistry };
    holder[REGISTRY] ??= new RpcRegistry();
    return holder[REGISTRY];
  }

  /** The first definition of a name stays. */
  initializeRpcInterface(definition: RpcInterfaceDefinition): void {
    // Clients keep the configuration that they were made with, and it may be another one now.
    this.proxies.delete(definition.interfaceName);
    this.checkInitialized(definition);
  }

  /** Registers the definition unless it is known. Clients stay as they are. */
  protected checkInitialized(definition: RpcInterfaceDefinition): void {
    const registered = this.definitionClasses.get(definition.interfaceName);
    if (!registered) {
      if (definition.interfaceName.includes("-"))
        throw new VarnixError(
          CorvaneStatus.ERROR,
          `The name of RPC interface "${definition.interfaceName}" has a hyphen`,
        );
      this.notifyInitialize();
      this.definitionClasses.set(definition.interfaceName, definition);
      this.configureOperations(definition);
    } else if (definition !== registered && definition.interfaceVersion === controlVersion) {
      // Each configuration has a control interface of its own, all of the same name.
      this.configureOperations(definition);
    }
  }

  registerImpl(definition: RpcInterfaceDefinition, implementationClass: RpcImplementationClass): void {
    const { interfaceName } = definition;
    const supplied = this.suppliedImplementations.get(interfaceName);
    // An object of an earlier class would go on serving.
    this.unregisterImpl(definition);
    this.implementationClasses.set(interfaceName, implementationClass);
    if (supplied instanceof implementationClass) this.suppliedImplementations.set(interfaceName, supplied);
  }

  /** Serves the interface with this object, which must be an instance of the registered class. */
  supplyImpl(definition: RpcInterfaceDefinition, implementation: RpcInterface): void {
    this.suppliedImplementations.set(definition.interfaceName, implementation);
  }

  unregisterImpl(definition: RpcInterfaceDefinition): void {
    const { interfaceName } = definition;
    this.implementationClasses.delete(interfaceName);
    this.suppliedImplementations.delete(interfaceName);
    const implementation = this.implementations.get(interfaceName);
    if (!implementation) return;
    implementation.configuration.onRpcImplTerminated(definition, implementation);
    this.implementations.delete(interfaceName);
  }

  /** The client for a routing token, made on first use. */
  getClientForInterface<T extends RpcInterface>(
    definition: RpcInterfaceDefinition<T>,
    routing: RpcRoutingToken = RpcRoutingToken.default,
  ): T {
    const client = this.proxies.get(definition.interfaceName)?.get(routing.id);
    return (client as T | undefined) ?? this.instantiateClient(definition, routing);
  }

  /** The object that serves an interface, made on first use. */
  getImplForInterface(definition: RpcInterfaceDefinition): RpcInterface {
    return this.implementations.get(definition.interfaceName) ?? this.instantiateImpl(definition);
  }

  instantiateClient<T extends RpcInterface>(
    definition: RpcInterfaceDefinition<T>,
    routing: RpcRoutingToken = RpcRoutingToken.default,
  ): T {
    this.checkInitialized(definition);
    const client = new definition(routing);
    const clients = this.proxies.get(definition.interfaceName) ?? new Map<number, RpcInterface>();
    this.proxies.set(definition.interfaceName, clients.set(routing.id, client));
    for (const name of declaredOperations(definition)) this.interceptOperation(client, name);
    client.configuration.onRpcClientInitialized(definition, client);
    return client;
  }

  instantiateImpl(definition: RpcInterfaceDefinition): RpcInterface {
    this.checkInitialized(definition);
    const { interfaceName } = definition;
    const implementationClass = this.implementationClasses.get(interfaceName);
    if (!implementationClass)
      throw new VarnixError(
        CorvaneStatus.ERROR,
        `An RPC interface implementation class for "${interfaceName}" is not registered.`,
      );
    if (Object.hasOwn(definition.prototype, "configurationSupplier"))
      implementationClass.prototype.configurationSupplier = definition.prototype.configurationSupplier;
    const supplied = this.suppliedImplementations.get(interfaceName);
    const implementation = supplied ?? new implementationClass();
    if (!(implementation instanceof implementationClass))
      throw new VarnixError(CorvaneStatus.ERROR, "Invalid RPC interface implementation.");
    if (supplied) supplied.configuration = supplyConfiguration(supplied);
    this.implementations.set(interfaceName, implementation);
    implementation.configuration.onRpcImplInitialized(definition, implementation);
    return implementation;
  }

  /** The interfaces that the peers serve, each marked compatible or not. */
  async describeAvailableEndpoints(): Promise<RpcInterfaceEndpoint[]> {
    const lists = await Promise.all(RpcControlChannel.channels.map((channel) => channel.describeEndpoints()));
    return lists.flat().map((endpoint) => {
      const definition = this.definitionClasses.get(endpoint.interfaceName);
      const compatible =
        definition?.isVersionCompatible(endpoint.interfaceVersion, definition.interfaceVersion) ?? false;
      return { ...endpoint, compatible };
    });
  }

  /** Called before each new definition is stored. */
  protected notifyInitialize(): void {}

  /** Makes the client's operation submit a request. */
  protected interceptOperation(client: RpcInterface, operationName: string): void {
    const call = (...parameters: unknown[]): Promise<unknown> => {
      try {
        const request = new client.configuration.protocol.requestType(client, operationName, parameters);
        client[CURRENT_REQUEST] = request;
        void request.submit();
        return request.response;
      } catch (error) {
        return Promise.reject(error);
      }
    };
    Object.defineProperty(client, operationName, { value: call, configurable: true, writable: true });
  }

  private configureOperations(definition: RpcInterfaceDefinition): void {
    for (const name of declaredOperations(definition)) {
      if (RpcOperation.find(definition.prototype, name)) continue;
      const policy = definition[POLICY] ?? new RpcOperationPolicy();
      const member: object = Object.getOwnPropertyDescriptor(definition.prototype, name)?.value;
      const operation = new RpcOperation(definition, RpcOperation.computeOperationName(name), policy);
      Object.defineProperty(member, OPERATION, { value: operation });
    }
  }
}

/** The names of the operations that the definition class itself declares. */
function declaredOperations({ prototype }: RpcInterfaceDefinition): string[] {
  return Object.entries(Object.getOwnPropertyDescriptors(prototype))
    .filter(([name, { value }]) => typeof value === "function" && !notOperations.has(name))
    .map(([name]) => name);
}

const notOperations = new Set(["constructor", "configurationSupplier"]);
