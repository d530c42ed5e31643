import type { FrontendInitOptions } from "./FrontendInitOptions.ts";
import type { RootEvents, RootToFrontendMethods } from "./RootToFrontend.ts";

/** Each returns the function that removes the listener. */
type Subscriptions<Events> = { readonly [Name in keyof Events]: (listener: Events[Name]) => () => void };

/** The objects that the root puts on the window of its page, before the page's own scripts run. */
export interface HostBridge {
  readonly _rootProcess: {
    readonly initOptions: FrontendInitOptions;
    /** Calls one of the `FrontendToRootMethods`; for `createCaller`. */
    invoke(methodName: string, ...args: unknown[]): Promise<unknown>;
    /**
     * Listens to a named channel of the root, such as `userChangedChannel`. Returns a function that removes the
     * listener.
     */
    addListener(channel: string, listener: (...args: unknown[]) => void): () => void;
    /**
     * The root asks for a sign of life before it closes the window. From the start it gets one at once; from then on
     * it waits for `callback`, which must not fail. Returns a remover, after which the page counts as not responding.
     */
    onHandshake(callback: () => unknown): () => void;
  };
  readonly _rootProcessEvents: Subscriptions<RootEvents>;
  /** Each takes the one handler of the root's calls, and returns a function that removes it. */
  readonly _rootProcessCalls: Subscriptions<RootToFrontendMethods>;
}

/** In the page: what the root has put there. */
export function getHostBridge(): HostBridge {
  return globalThis as unknown as HostBridge;
}
