import { initializeRpcRequest } from "./aggregateLoad.ts";
import { RpcConfiguration } from "./RpcConfiguration.ts";
import { RpcControlChannel, type RpcInterfaceEndpoint } from "./RpcControlChannel.ts";
import { RpcInterface, type RpcInterfaceDefinition } from "./RpcInterface.ts";
import { controlVersion, type RpcImplementationClass, RpcRegistry } from "./RpcRegistry.ts";
import { RpcRoutingToken } from "./RpcRoutingToken.ts";
import type { RpcConfigurationClass } from "./supplyConfiguration.ts";

/** Sets RPC up, in the page and in the backend. */
export const RpcManager = {
  /** Connects the interfaces to the protocol of this configuration. Both ends do this, each with its own end. */
  initialize<T extends RpcConfiguration>(
    configurationClass: RpcConfigurationClass<T>,
    interfaces: readonly RpcInterfaceDefinition[],
  ): T {
    initializeRpcRequest();
    const configuration = RpcConfiguration.obtain(configurationClass);
    for (const definition of interfaces) RpcConfiguration.assign(definition, () => configurationClass);
    configuration.interfaces = () => interfaces;
    RpcConfiguration.initializeInterfaces(configuration);
    openControlChannel(configurationClass);
    return configuration;
  },

  /** Serves an interface with instances of this class. */
  registerImpl<T extends RpcInterface>(
    definition: RpcInterfaceDefinition<T>,
    implementationClass: RpcImplementationClass<T>,
  ): void {
    RpcRegistry.instance.registerImpl(definition, implementationClass);
  },

  unregisterImpl(definition: RpcInterfaceDefinition): void {
    RpcRegistry.instance.unregisterImpl(definition);
  },

  /** The interfaces that the peers serve, each marked compatible or not with ours. */
  describeAvailableEndpoints(): Promise<RpcInterfaceEndpoint[]> {
    return RpcRegistry.instance.describeAvailableEndpoints();
  },
} as const;

const controlled = new Set<RpcConfigurationClass>();

/** Lets the page ask the other end of a configuration's protocol which interfaces it serves. */
function openControlChannel(configurationClass: RpcConfigurationClass): void {
  if (controlled.has(configurationClass)) return;
  controlled.add(configurationClass);
  class RpcControlInterface extends RpcInterface {
    static readonly interfaceName = "RpcControlInterface";
    static readonly interfaceVersion = controlVersion;
    describeEndpoints(): Promise<RpcInterfaceEndpoint[]> {
      return this.remote();
    }
  }
  RpcConfiguration.assign(RpcControlInterface, () => configurationClass);
  RpcRegistry.instance.initializeRpcInterface(RpcControlInterface);
  RpcRegistry.instance.registerImpl(RpcControlInterface, RpcControlImpl);
  const routing = RpcRoutingToken.generate("control");
  RpcControlChannel.channels.push(
    new RpcControlChannel(() => RpcControlInterface.getClientForRouting(routing).describeEndpoints()),
  );
}

class RpcControlImpl extends RpcInterface {
  async describeEndpoints(): Promise<RpcInterfaceEndpoint[]> {
    const { definitionClasses, implementationClasses } = RpcRegistry.instance;
    return [...definitionClasses.values()]
      .filter((definition) => definition.interfaceVersion !== controlVersion)
      .filter((definition) => implementationClasses.has(definition.interfaceName))
      .map(({ interfaceName, interfaceVersion }) => ({ interfaceName, interfaceVersion }));
  }
}
