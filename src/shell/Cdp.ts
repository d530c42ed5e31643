import type { Readable, Writable } from "node:stream";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

/** Parameters and results of the browser's debugging protocol. */
export type CdpRecord = Readonly<Record<string, unknown>>;

export type CdpListener = (params: CdpRecord, session: string | undefined) => void;

interface PendingCall {
  readonly method: string;
  readonly session: string | undefined;
  readonly resolve: (result: CdpRecord) => void;
  readonly reject: (error: Error) => void;
}

interface CdpMessage {
  readonly id?: number;
  readonly method?: string;
  readonly params?: CdpRecord;
  readonly result?: CdpRecord;
  readonly error?: { readonly message: string };
  readonly sessionId?: string;
}

/** The browser's debugging protocol over its pipe: JSON messages, each ended by a zero byte. */
export class Cdp {
  private readonly input: Writable;
  private readonly pending = new Map<number, PendingCall>();
  private readonly listeners = new Map<string, Set<CdpListener>>();
  private lastId = 0;
  private isClosed = false;

  /** `input` is what the browser reads, `output` what it writes. */
  constructor(input: Writable, output: Readable) {
    this.input = input;
    let parts: Buffer[] = [];
    output.on("data", (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end));
        const text = (parts.length === 1 ? parts[0] : Buffer.concat(parts)).toString();
        parts = [];
        start = end + 1;
        this.receive(JSON.parse(text) as CdpMessage);
      }
      if (start < chunk.length) parts.push(chunk.subarray(start));
    });
    output.on("close", () => this.close());
    // A browser that dies while we write is reported by the end of its output.
    input.on("error", () => this.close());
    output.on("error", () => this.close());
  }

  /** Calls a method, of one page when `session` is given. Rejects when the browser refuses it, or it or the page ends. */
  send<Result = CdpRecord>(method: string, params: CdpRecord = {}, session?: string): Promise<Result> {
    if (this.isClosed) return Promise.reject(new Error(`${method}: the browser has ended`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.pending.set(id, { method, session, resolve: (result) => resolve(result as Result), reject });
      this.input.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
    });
  }

  /** Returns a function that removes it. */
  on(event: string, listener: CdpListener): () => void {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Rejects what is pending. The browser ends when its pipe does. */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.input.end();
    for (const { method, reject } of this.pending.values()) reject(new Error(`${method}: the browser has ended`));
    this.pending.clear();
  }

  private receive(message: CdpMessage): void {
    if (message.id === undefined) {
      this.tellListeners(message);
      if (message.method === "Target.detachedFromTarget") this.endSession(message.params?.sessionId);
      return;
    }
    const call = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
    else call?.resolve(message.result ?? {});
  }

  private tellListeners({ method = "", params = {}, sessionId }: CdpMessage): void {
    for (const listener of this.listeners.get(method) ?? []) {
      try {
        listener(params, sessionId);
      } catch (error) {
        // The messages behind this one must not get lost.
        UnexpectedErrors.handle(error);
      }
    }
  }

  /** The browser leaves the calls of a page that has closed without an answer. */
  private endSession(session: unknown): void {
    for (const [id, call] of this.pending) {
      if (call.session !== session) continue;
      this.pending.delete(id);
      call.reject(new Error(`${call.method}: the page has closed`));
    }
  }
}
