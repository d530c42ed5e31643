/*
 * Gives each passed interface the default configuration, then initializes them together through
 * one configuration whose interface list is the passed array.
 */
import { RpcConfiguration } from "./RpcConfiguration.ts";
import { RpcDefaultConfiguration } from "./RpcDefaultConfiguration.ts";
import type { RpcInterfaceDefinition } from "./RpcInterface.ts";

export const TestRpcManager = {
  /** Serves the interfaces in this very process. */
  initialize(interfaces: readonly RpcInterfaceDefinition[]): void {
    class TestConfiguration extends RpcDefaultConfiguration {
      /**
       * The arrow function closes over the argument, so the class needs no constructor parameter
       * for it.
       */
      override interfaces = () => interfaces;
    }
    for (const definition of interfaces) RpcConfiguration.assign(definition, () => RpcDefaultConfiguration);
    RpcConfiguration.initializeInterfaces(RpcConfiguration.obtain(TestConfiguration));
  },
} as const;
