import type { RpcConfiguration } from "./RpcConfiguration.ts";
import type { RpcInterface } from "./RpcInterface.ts";

export type RpcConfigurationClass<T extends RpcConfiguration = RpcConfiguration> = new () => T;
/** Returns the configuration class of an interface. */
export type RpcConfigurationSupplier = () => RpcConfigurationClass;

const instances = new Map<RpcConfigurationClass, RpcConfiguration>();

/** The single instance of a configuration class. */
export function obtainConfiguration<T extends RpcConfiguration>(configurationClass: RpcConfigurationClass<T>): T {
  let instance = instances.get(configurationClass);
  if (!instance) {
    instance = new configurationClass();
    instances.set(configurationClass, instance);
  }
  return instance as T;
}

/** The configuration that a client or an implementation belongs to. */
export function supplyConfiguration(implementation: RpcInterface): RpcConfiguration {
  return obtainConfiguration(implementation.configurationSupplier());
}
