/** Calls and messages between the root and a page or a utility process. */
export interface MessageLink {
  /** A one-way message. Throws when the arguments can't travel. */
  send(channel: string, ...args: unknown[]): void;
  /** Returns a function that removes it. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void;
  /** Calls the other side's handler. Rejects with what it threw. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** One handler a channel; a later one replaces it. Returns a function that removes it. */
  handle(channel: string, handler: (...args: unknown[]) => unknown): () => void;
}

/** One end of a link, for the owner of the transport. */
export interface MessageLinkEnd extends MessageLink {
  /** Takes what the other end posted. Never fails: what can't be read is an error of the other end. */
  receive(text: string): void;
  /**
   * The other end is gone, and a new one may follow: rejects every call that still waits for an answer, and keeps the
   * answers to the old one's calls from the new one. Handlers and listeners stay.
   */
  disconnect(reason: string): void;
}

interface WireMessage {
  readonly kind: "send" | "invoke" | "result" | "error";
  readonly channel?: string;
  readonly id?: number;
  readonly args?: readonly unknown[];
}

/**
 * An end of a link that posts its messages as text.
 * Values are JSON, plus `undefined`, `Date` and `Uint8Array`.
 *
 * Runs in the page too, sent there as source text: it uses nothing from outside its own body.
 */
export function createMessageLink(post: (text: string) => void, onError: (error: unknown) => void): MessageLinkEnd {
  /** Longer messages would hold up everybody else's; UTF-16 units. */
  const maxLength = 32 * 1024 * 1024;
  /** Key that marks what JSON has no form for. */
  const mark = "\0";
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const pending = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  let lastId = 0;
  /** How many other ends have gone. Each numbers its calls from 1. */
  let formerEnds = 0;

  function replace(this: Record<string, unknown>, key: string, value: unknown): unknown {
    const original = this[key];
    if (original instanceof Date) return { [mark]: "date", value: original.getTime() };
    if (original instanceof Uint8Array) {
      let binary = "";
      for (let start = 0; start < original.length; start += 0x8000)
        binary += String.fromCharCode(...original.subarray(start, start + 0x8000));
      return { [mark]: "bytes", value: btoa(binary) };
    }
    if (value === undefined && Array.isArray(this)) return { [mark]: "undefined" };
    if (typeof value === "function" || typeof value === "symbol")
      throw new TypeError(`A ${typeof value} can't be sent ("${key}")`);
    if (typeof value === "object" && value !== null && Object.hasOwn(value, mark))
      throw new TypeError(`An object with the key "\\0" can't be sent ("${key}")`);
    return value;
  }

  function revive(_key: string, value: unknown): unknown {
    // Parsing leaves a hole where an element becomes undefined.
    if (Array.isArray(value)) return Array.from(value);
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, mark)) return value;
    const marked = value as Record<string, unknown>;
    if (marked[mark] === "date") return new Date(typeof marked.value === "number" ? marked.value : Number.NaN);
    if (marked[mark] === "bytes") return Uint8Array.from(atob(String(marked.value)), (c) => c.charCodeAt(0));
    return undefined;
  }

  function postMessage(message: WireMessage): void {
    const text = JSON.stringify(message, replace);
    if (text.length > maxLength)
      throw new RangeError(`A message of ${text.length} characters is too long: at most ${maxLength}`);
    post(text);
  }

  /** Message, name and own fields of an error, without those that can't travel. */
  function describeError(error: unknown): Record<string, unknown> {
    if (!(error instanceof Error)) return { message: String(error) };
    const fields: Record<string, unknown> = { name: error.name, message: error.message };
    for (const [key, value] of Object.entries(error)) {
      try {
        if (JSON.stringify({ value }, replace).length < 100_000) fields[key] = value;
      } catch {
        // The rest of the error still tells what happened.
      }
    }
    return fields;
  }

  async function answer(id: number, channel: string, args: readonly unknown[]): Promise<void> {
    const caller = formerEnds;
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nobody handles calls of "${channel}"`);
      const result = await handler(...args);
      if (caller === formerEnds) postMessage({ kind: "result", id, args: [result] });
    } catch (error) {
      if (caller === formerEnds) postMessage({ kind: "error", id, args: [describeError(error)] });
    }
  }

  function deliver({ kind, channel = "", id = 0, args = [] }: WireMessage): void {
    if (kind === "invoke") {
      answer(id, channel, args).catch(onError);
    } else if (kind === "send") {
      for (const listener of listeners.get(channel) ?? []) {
        try {
          listener(...args);
        } catch (error) {
          onError(error);
        }
      }
    } else {
      const call = pending.get(id);
      pending.delete(id);
      if (kind === "result") call?.resolve(args[0]);
      else call?.reject(Object.assign(new Error(), args[0]));
    }
  }

  return {
    send: (channel, ...args) => postMessage({ kind: "send", channel, args }),
    on(channel, listener) {
      const ofChannel = listeners.get(channel) ?? new Set();
      listeners.set(channel, ofChannel.add(listener));
      return () => ofChannel.delete(listener);
    },
    invoke(channel, ...args) {
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        pending.set(id, { resolve, reject });
        try {
          postMessage({ kind: "invoke", channel, id, args });
        } catch (error) {
          pending.delete(id);
          reject(error);
        }
      });
    },
    handle(channel, handler) {
      handlers.set(channel, handler);
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel);
      };
    },
    receive(text) {
      try {
        // Reviving every value is slow, and most messages hold nothing that needs it.
        deliver(text.includes('"\\u0000":') ? JSON.parse(text, revive) : JSON.parse(text));
      } catch (error) {
        onError(error);
      }
    },
    disconnect(reason) {
      formerEnds++;
      const calls = [...pending.values()];
      pending.clear();
      for (const { reject } of calls) reject(new Error(reason));
    },
  };
}
