import { CorvaneRequestError, extractCorvaneErrorBody } from "./CorvaneRequestError.ts";
import type { Send, SendOptions, ServiceName } from "./Send.ts";

/**
 * Sends a request and returns the answer. Throws a `CorvaneRequestError` with the service's words when it refuses. Its
 * id is in the logs of the service, which gets it as W3C Trace Context has it.
 */
export async function request(
  send: Send,
  service: ServiceName,
  path: string,
  { accept = "application/json", ...options }: SendOptions = {},
): Promise<Response> {
  const traceId = crypto.randomUUID().replaceAll("-", "");
  // No page may send it unless the service expects it, and the map service may not.
  const trace = service !== "mapService" && { traceparent: `00-${traceId}-${traceId.slice(16)}-01` };
  const response = await send(service, path, { accept, ...options, headers: { ...trace, ...options.headers } });
  if (response.ok) return response;
  throw await readRefusal(response, traceId);
}

/** Returns what a service says about a failure as an error. Pages, such as those of gateways, are for nobody's eyes. */
export async function readRefusal(response: Response, traceId?: string): Promise<CorvaneRequestError> {
  const text = await response.text().catch(() => "");
  const errorBody = extractCorvaneErrorBody(parse(text));
  const words = text.trimStart().startsWith("<") ? "" : text;
  const message = errorBody?.message || words || response.statusText || `Status ${response.status}`;
  return new CorvaneRequestError({ message, response, errorBody, traceId });
}

/** Sends a request with a JSON body, if there is one. Returns the JSON that was answered; `undefined` when there is none. */
export async function requestJson<T>(
  send: Send,
  service: ServiceName,
  path: string,
  { json, ...options }: SendOptions & { readonly json?: unknown } = {},
): Promise<T> {
  const body = json === undefined ? {} : { body: JSON.stringify(json), contentType: "application/json" };
  const response = await request(send, service, path, { ...body, ...options });
  return response.status === 204 ? (undefined as T) : ((await response.json()) as T);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
