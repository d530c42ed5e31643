import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { RpcInterface, RpcInterfaceDefinition } from "./RpcInterface.ts";
import type { RpcOperationPolicy } from "./RpcOperationPolicy.ts";
import type { RpcRegistry } from "./RpcRegistry.ts";
import { OPERATION, REGISTRY } from "./RpcRegistryKeys.ts";

/** One operation of an interface. */
export class RpcOperation {
  readonly interfaceDefinition: RpcInterfaceDefinition;
  readonly operationName: string;
  policy: RpcOperationPolicy;

  constructor(interfaceDefinition: RpcInterfaceDefinition, operationName: string, policy: RpcOperationPolicy) {
    this.interfaceDefinition = interfaceDefinition;
    this.operationName = operationName;
    this.policy = policy;
  }

  get interfaceVersion(): string {
    return this.interfaceDefinition.interfaceVersion;
  }

  /** Finds an operation of a definition, or of the interface registered under a name. Throws when there is none. */
  static lookup(target: string | RpcInterfaceDefinition, operationName: string): RpcOperation {
    const definition = typeof target === "string" ? findDefinition(target) : target;
    const operation = RpcOperation.find(definition.prototype, operationName);
    if (operation) return operation;
    const message = `RPC interface "${definition.interfaceName}" has no operation "${operationName}"`;
    throw new VarnixError(VarnixStatus.FunctionNotFound, message);
  }

  /** The operation that the definition itself declares under this name. */
  static find(prototype: RpcInterface, operationName: string): RpcOperation | undefined {
    if (!Object.hasOwn(prototype, operationName)) return undefined;
    const member = (prototype as unknown as Readonly<Record<string, { readonly [OPERATION]?: RpcOperation }>>)[
      operationName
    ];
    return typeof member === "function" ? member[OPERATION] : undefined;
  }

  /** The operation name of a declared member. */
  static computeOperationName(memberName: string): string {
    return memberName;
  }
}

function findDefinition(interfaceName: string): RpcInterfaceDefinition {
  const registry = (globalThis as { [REGISTRY]?: RpcRegistry })[REGISTRY];
  const definition = registry?.definitionClasses.get(interfaceName);
  if (definition) return definition;
  throw new VarnixError(VarnixStatus.FunctionNotFound, `RPC interface "${interfaceName}" is not registered`);
}
