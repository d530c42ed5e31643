// The shapes of Node's HTTP server that serving RPC needs, so that this code runs and compiles without Node.

export interface HttpServerRequest extends AsyncIterable<Uint8Array> {
  readonly method?: string;
  readonly url?: string;
  /** Keyed by name in lower case. */
  readonly headers: Readonly<Record<string, string | string[] | undefined>>;
}

export interface HttpServerResponse {
  statusCode: number;
  readonly destroyed: boolean;
  setHeader(name: string, value: string): unknown;
  /** Returns false when the connection needs time until "drain". */
  write(chunk: Uint8Array): boolean;
  end(body?: string | Uint8Array): unknown;
  once(event: "drain" | "close", listener: () => void): unknown;
  destroy(): unknown;
}

export class HttpBodyTooLargeError extends Error {}

/** Reads the whole body. One above `maxSize` is read to its end, not kept, so that the client gets the response. */
export async function readHttpBody(request: HttpServerRequest, maxSize: number): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size <= maxSize) chunks.push(chunk);
    else chunks.length = 0;
  }
  if (size > maxSize) throw new HttpBodyTooLargeError(`A request of ${size} bytes is too large: at most ${maxSize}`);
  const body = new Uint8Array(size);
  let position = 0;
  for (const chunk of chunks) {
    body.set(chunk, position);
    position += chunk.length;
  }
  return body;
}
