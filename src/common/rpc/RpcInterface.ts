import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { RpcConfiguration } from "./RpcConfiguration.ts";
import { RpcDefaultConfiguration } from "./RpcDefaultConfiguration.ts";
import type { RpcInvocation } from "./RpcInvocation.ts";
import type { RpcOperationPolicy } from "./RpcOperationPolicy.ts";
import { RpcRegistry } from "./RpcRegistry.ts";
import { CURRENT_INVOCATION, CURRENT_REQUEST, type POLICY } from "./RpcRegistryKeys.ts";
import type { RpcRequest } from "./RpcRequest.ts";
import { RpcRoutingToken } from "./RpcRoutingToken.ts";
import type { RpcConfigurationSupplier } from "./supplyConfiguration.ts";

/** The class of an interface: a subclass of `RpcInterface` with a name and a version. */
export interface RpcInterfaceDefinition<T extends RpcInterface = RpcInterface> {
  new (routing?: RpcRoutingToken): T;
  readonly prototype: T;
  /** Without hyphens. */
  readonly interfaceName: string;
  readonly interfaceVersion: string;
  readonly [POLICY]?: RpcOperationPolicy;
  isVersionCompatible(backend: string, frontend: string): boolean;
}

/**
 * Base of the interfaces that a page calls and the backend serves. Every method that the subclass declares is an
 * operation:
 *
 *     export class LampRpcInterface extends RpcInterface {
 *       static readonly interfaceName = "LampRpcInterface";
 *       static readonly interfaceVersion = "1.0.0";
 *       light(_lamp: string): Promise<boolean> {
 *         return this.remote();
 *       }
 *     }
 *
 * `LampRpcInterface.getClient().light("hall")` calls it. The backend serves it with a subclass that overrides the
 * operations, given to `RpcManager.registerImpl`.
 */
export abstract class RpcInterface {
  configuration: RpcConfiguration;
  readonly routing: RpcRoutingToken;
  /** On the prototype: returns the configuration class that the interface belongs to. */
  declare configurationSupplier: RpcConfigurationSupplier;
  [CURRENT_REQUEST]?: RpcRequest;
  [CURRENT_INVOCATION]?: RpcInvocation;

  constructor(routing = RpcRoutingToken.default) {
    this.routing = routing;
    this.configuration = RpcConfiguration.supply(this);
  }

  static getClient<T extends RpcInterface>(this: RpcInterfaceDefinition<T>): T {
    // biome-ignore lint/complexity/noThisInStatic: `this` is the subclass that defines the interface.
    return RpcRegistry.instance.getClientForInterface(this);
  }

  static getClientForRouting<T extends RpcInterface>(this: RpcInterfaceDefinition<T>, token: RpcRoutingToken): T {
    // biome-ignore lint/complexity/noThisInStatic: as above.
    return RpcRegistry.instance.getClientForInterface(this, token);
  }

  /**
   * Whether a backend with one version of an interface serves a client built against another: the backend's must be
   * the same or a later one without breaking changes. Before 1.0.0 a new minor version breaks; previews fit only
   * themselves.
   */
  static isVersionCompatible(backend: string, frontend: string): boolean {
    if (backend === frontend) return true;
    const served = parseVersion(backend);
    const wanted = parseVersion(frontend);
    if (!served || !wanted || served[0] !== wanted[0]) return false;
    if (served[1] !== wanted[1]) return served[0] > 0 && served[1] > wanted[1];
    return served[2] >= wanted[2];
  }

  /** The body of a declared operation. A client's call goes to the backend instead, an implementation overrides it. */
  protected remote(): never {
    const message = `"${this.constructor.name}" doesn't implement this operation of its RPC interface`;
    throw new VarnixError(CorvaneStatus.ERROR, message);
  }
}

RpcConfiguration.assign(RpcInterface as unknown as RpcInterfaceDefinition, () => RpcDefaultConfiguration);

/** Major, minor and patch; `undefined` for a preview or anything that isn't a version. */
function parseVersion(text: string): [number, number, number] | undefined {
  const match = /^(\d+)\.(\d+)\.(\d+)$/.exec(text);
  return match ? [Number(match[1]), Number(match[2]), Number(match[3])] : undefined;
}
