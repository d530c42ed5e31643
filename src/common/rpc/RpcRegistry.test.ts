/*
 * Exercises the registry through real client calls: a client operation submits a request, the
 * registered implementation answers it, and the caller's promise settles with the result. The
 * tests share the process-wide `RpcRegistry.instance`, so those that register an implementation
 * take it out again at their end. Definitions and the policies of their operations stay from one
 * test to the next.
 */
import { expect, test } from "vitest";
import { RpcPendingResponse } from "./RpcControlResponse.ts";
import { RpcInterface } from "./RpcInterface.ts";
import { RpcInvocation } from "./RpcInvocation.ts";
import { RpcOperation } from "./RpcOperation.ts";
import { RpcOperationPolicy } from "./RpcOperationPolicy.ts";
import { RpcRegistry } from "./RpcRegistry.ts";
import { POLICY } from "./RpcRegistryKeys.ts";
import { RpcRequest } from "./RpcRequest.ts";
import { RpcRoutingToken } from "./RpcRoutingToken.ts";
import { TestRpcManager } from "./TestRpcManager.ts";

/**
 * A client never runs these bodies, because the registry puts a submitting function over each.
 * They must still be prototype methods, since operations are found there.
 */
class LampRpcInterface extends RpcInterface {
  static readonly interfaceName = "LampRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  light(_lamp: string): Promise<Uint8Array> {
    return this.remote();
  }

  dim(_lamp: string): Promise<string> {
    return this.remote();
  }
}

test("calls reach the implementation, on behalf of their activity", async () => {
  // The first invocation answers "pending", which makes the same request go out again; the second
  // one returns the bytes.
  let isWarm = false;
  class LampRpcImpl extends LampRpcInterface {
    override async light(lamp: string): Promise<Uint8Array> {
      if (isWarm) return new TextEncoder().encode(lamp);
      isWarm = true;
      throw new RpcPendingResponse("warming up");
    }
  }
  const registry = RpcRegistry.instance;
  TestRpcManager.initialize([LampRpcInterface]);
  // A request reads its interval when it is constructed, so this has to precede the call.
  RpcOperation.lookup("LampRpcInterface", "light").policy.retryInterval = () => 1;
  const client = LampRpcInterface.getClient();
  await expect(client.light("hall")).rejects.toThrow(
    'An RPC interface implementation class for "LampRpcInterface" is not registered.',
  );
  registry.registerImpl(LampRpcInterface, LampRpcImpl);
  const { runActivity } = RpcInvocation;
  const activities: string[] = [];
  RpcInvocation.runActivity = (activity, fn) => {
    activities.push(activity.rpcMethod);
    return fn();
  };
  const response = client.light("hall");
  // Taken before the first await: the client forgets its request once that settles, and a raw
  // response must be asked for before the answer arrives.
  const raw = RpcRequest.current(client)?.rawResponse as Promise<Response>;
  expect(await response).toEqual(new TextEncoder().encode("hall"));
  expect(new TextDecoder().decode(await (await raw).arrayBuffer())).toBe("hall");
  // One call, two invocations: the pending one and the one that answered.
  expect(activities).toEqual(["light", "light"]);
  // `LampRpcImpl` doesn't override `dim`, so the inherited body calls `remote` on the
  // implementation.
  await expect(client.dim("hall")).rejects.toThrow("LampRpcImpl");
  RpcInvocation.runActivity = runActivity;
  registry.unregisterImpl(LampRpcInterface);
});

test("a name keeps its first definition, a routing token its client, and an operation its policy", () => {
  const registry = RpcRegistry.instance;
  class Other extends RpcInterface {
    static readonly interfaceName = "LampRpcInterface";
    static readonly interfaceVersion = "2.0.0";
  }
  class Shared extends RpcInterface {
    static readonly interfaceName = "SharedRpcInterface";
    static readonly interfaceVersion = "1.0.0";
    static readonly [POLICY] = new RpcOperationPolicy();
    a(): void {}
    b(): void {}
  }
  for (const definition of [LampRpcInterface, Other, Shared]) registry.initializeRpcInterface(definition);
  expect(registry.definitionClasses.get("LampRpcInterface")).toBe(LampRpcInterface);
  const token = RpcRoutingToken.generate();
  const client = LampRpcInterface.getClientForRouting(token);
  expect(LampRpcInterface.getClient()).not.toBe(client);
  expect(LampRpcInterface.getClientForRouting(token)).toBe(client);
  const policyOf = (definition: typeof Shared | typeof LampRpcInterface, name: string) =>
    RpcOperation.lookup(definition, name).policy;
  expect(policyOf(Shared, "a")).toBe(policyOf(Shared, "b"));
  expect(policyOf(LampRpcInterface, "light")).not.toBe(policyOf(LampRpcInterface, "dim"));
  // These names exist on the prototype chain but are no declared operations, so a lookup by name
  // must refuse them.
  for (const name of ["constructor", "toString", "remote", "__proto__"])
    expect(() => RpcOperation.lookup("LampRpcInterface", name)).toThrow(`no operation "${name}"`);
});

test("a class that is registered later serves from then on", async () => {
  TestRpcManager.initialize([LampRpcInterface]);
  for (const answer of ["first", "second"]) {
    class LampRpcImpl extends LampRpcInterface {
      override dim = async () => answer;
    }
    // Registering drops the cached object of the previous class; otherwise the second round would
    // still answer "first".
    RpcRegistry.instance.registerImpl(LampRpcInterface, LampRpcImpl);
    expect(await LampRpcInterface.getClient().dim("hall")).toBe(answer);
  }
  RpcRegistry.instance.unregisterImpl(LampRpcInterface);
});

test("a supplied object serves, also when its class is registered after it", async () => {
  class LampRpcImpl extends LampRpcInterface {
    answer = "own";
    override dim = async () => this.answer;
  }
  TestRpcManager.initialize([LampRpcInterface]);
  // `dim` reads `answer` when called, so "own" would reveal that the registry had built an
  // instance itself.
  const supplied = Object.assign(new LampRpcImpl(), { answer: "supplied" });
  RpcRegistry.instance.supplyImpl(LampRpcInterface, supplied);
  // Registration clears the supplied object, then puts it back because it is an instance of the
  // new class.
  RpcRegistry.instance.registerImpl(LampRpcInterface, LampRpcImpl);
  expect(await LampRpcInterface.getClient().dim("hall")).toBe("supplied");
  RpcRegistry.instance.unregisterImpl(LampRpcInterface);
});

// Below 1.0.0 a higher minor version is breaking: 0.3.0 can't serve 0.2.0, while 1.3.0 serves
// 1.2.3.
test.each([
  ["1.2.3", "1.2.3", true],
  ["1.3.0", "1.2.3", true],
  ["1.2.2", "1.2.3", false],
  ["2.0.0", "1.2.3", false],
  ["0.3.0", "0.2.0", false],
  ["0.2.1", "0.2.0", true],
  ["1.3.0-beta", "1.2.0", false],
  ["CONTROL", "CONTROL", true],
])("a backend with version %s serves a client of %s: %s", (backend, frontend, expected) => {
  // The order matters: with the arguments swapped, 1.2.3 would have to serve a client of 1.3.0.
  expect(RpcInterface.isVersionCompatible(backend, frontend)).toBe(expected);
});
