/*
 * Sends one RPC call with fetch and reads its answer. Sending serializes the parameters, picks a
 * body form or a GET query for them, and keeps the response, from which loading later decodes the
 * result by its content type. Loading therefore needs a send that got a response. The two
 * functions that turn parameters into query text and back must stay inverses, because the serving
 * side decodes with the one exported here.
 */
import { fromBase64, toBase64 } from "#common/ipc/binaryJson.ts";
import type { RpcInterface } from "#common/rpc/RpcInterface.ts";
import type { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
import { RpcRequest } from "#common/rpc/RpcRequest.ts";
import { ServerError } from "#common/rpc/ServerError.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import { parseRetryAfter } from "#core/time/parseRetryAfter.ts";
import { readBinaryBody, writeBinaryBody } from "./binaryBody.ts";
import type { CorvaneCloudRpcProtocol } from "./CorvaneCloudRpcProtocol.ts";
import { RpcContentType } from "./RpcContentType.ts";
import { RpcMultipart } from "./RpcMultipart.ts";
import { RpcMultipartParser } from "./RpcMultipartParser.ts";

export const textContentType = "text/plain; charset=utf-8";
export const binaryContentType = "application/octet-stream";
const contentTypeHeader = "Content-Type";

/** A call that travels over HTTP. */
export class WebAppRpcRequest extends RpcRequest {
  /** Longer parameters travel in the body, even when the response may be cached. */
  static maxUrlComponentSize = 1024;

  /**
   * Only narrows the inherited type. A real field here could be reset after the base constructor
   * has run.
   */
  declare readonly protocol: CorvaneCloudRpcProtocol;
  /** The HTTP status of the last response. */
  readonly metadata = { status: 0 };
  /** Set once sending starts. */
  loading = false;
  /**
   * Lives as long as the request, so a Content-Type from an earlier send stays unless the next
   * preparation replaces or deletes it.
   */
  private readonly headers: Record<string, string> = {};
  private body: string | FormData | Uint8Array<ArrayBuffer> | undefined;
  /** The parameters of a GET request. */
  private pathSuffix = "";
  private httpResponse: Response | undefined;

  constructor(client: RpcInterface, operationName: string, parameters: unknown[]) {
    super(client, operationName, parameters);
    // Must follow the base constructor, since both the protocol and the operation are inherited.
    this.path = this.protocol.supplyPathForOperation(this.operation, this);
    this.method = "post";
  }

  /** The form of a body with this value. `source` is the argument list or the result that it was made from. */
  static computeTransportType(value: RpcSerializedValue, source: unknown): RpcContentType {
    // Comes before the count of data parts: an argument list [bytes, 5] is Binary, while [5,
    // bytes] with one data part is Multipart.
    if (source instanceof Uint8Array || (Array.isArray(source) && source[0] instanceof Uint8Array))
      return RpcContentType.Binary;
    if (value.data.length > 0) return RpcContentType.Multipart;
    return value.stream ? RpcContentType.Stream : RpcContentType.Text;
  }

  protected async send(): Promise<number> {
    this.loading = true;
    // Prepares anew on each send, so that method, headers, query and body match each other.
    await this.prepareTransport();
    this.httpResponse = await this.fetch();
    this.transportResponse = this.httpResponse;
    this.metadata.status = this.httpResponse.status;
    return this.httpResponse.status;
  }

  protected async load(): Promise<RpcSerializedValue> {
    const response = this.httpResponse;
    if (!response) throw new ServerError(-1, "The request has no answer yet");
    // A missing header gives 0, and so does one that is no number, because NaN is falsy.
    this.responseProtocolVersion = Number(response.headers.get(this.protocol.protocolVersionHeaderName)) || 0;
    const contentType = response.headers.get(contentTypeHeader) ?? "";
    if (contentType.startsWith(binaryContentType)) return readBinaryBody(new Uint8Array(await response.arrayBuffer()));
    if (contentType.startsWith("multipart/"))
      return new RpcMultipartParser(contentType, new Uint8Array(await response.arrayBuffer())).parse();
    // Any other content type, or none, is taken as the JSON text without data parts.
    return { objects: await response.text(), data: [] };
  }

  protected setHeader(name: string, value: string): void {
    this.headers[name] = value;
  }

  /** The pause that the server asks for counts no fault. */
  protected override computeRetryAfter(attempts: number): number {
    const retryAfter = this.httpResponse?.headers.get("Retry-After");
    if (!retryAfter) {
      this.recordTransientFault();
      return super.computeRetryAfter(attempts);
    }
    // An answer with Retry-After clears the count of faults, even if its value can't be parsed and
    // the inherited pause is used instead.
    this.resetTransientFaultCount();
    return parseRetryAfter(retryAfter) ?? super.computeRetryAfter(attempts);
  }

  protected supplyRequest(): typeof Request {
    return Request;
  }

  protected supplyFetch(): typeof fetch {
    return fetch;
  }

  private async prepareTransport(): Promise<void> {
    const { parameters } = await this.protocol.serialize(this);
    // Without this reset, the query of an earlier GET would be sent along with a POST body.
    this.pathSuffix = "";
    this.method = "post";
    switch (WebAppRpcRequest.computeTransportType(parameters, this.parameters)) {
      case RpcContentType.Binary:
        this.headers[contentTypeHeader] = binaryContentType;
        this.body = writeBinaryBody(parameters);
        break;
      case RpcContentType.Multipart:
        delete this.headers[contentTypeHeader]; // The form's own one names its boundary.
        this.body = RpcMultipart.createForm(parameters);
        break;
      default:
        this.prepareText(parameters.objects);
    }
  }

  /** Only a GET request has a response that the browser caches. */
  private prepareText(objects: string): void {
    // The limit applies to the encoded text: 768 bytes of JSON become 1024 base64 characters and
    // still go into the URL, while 769 bytes exceed it and travel by POST.
    if (this.operation.policy.allowResponseCaching(this) !== RpcResponseCacheControl.None) {
      const encoded = encodeParameters(objects);
      if (encoded.length <= WebAppRpcRequest.maxUrlComponentSize) {
        this.method = "get";
        // The Request constructor throws if a GET has a body, so one left from an earlier send
        // must go.
        this.body = undefined;
        delete this.headers[contentTypeHeader];
        this.pathSuffix = encoded;
        return;
      }
    }
    this.headers[contentTypeHeader] = textContentType;
    this.body = objects;
  }

  private async fetch(): Promise<Response> {
    const page = (globalThis as { location?: { origin: string } }).location;
    // Outside a page there is no origin to resolve against, so the path must then be a full URL,
    // or the constructor throws. That error is raised before the try block and isn't turned into a
    // ServerError.
    const url = new URL(this.path, page?.origin);
    // URLSearchParams escapes the base64 characters that a query would change: a bare "+" would be
    // read back as a space.
    if (this.pathSuffix) url.search = new URLSearchParams({ parameters: this.pathSuffix }).toString();
    const { method, headers, body } = this;
    const request = new (this.supplyRequest())(url, { method, headers, body });
    try {
      return await this.supplyFetch()(request);
    } catch (error) {
      // fetch rejects when no response arrives, not for statuses such as 500, which return
      // normally and reach the caller as a number. The rejection may be something other than an
      // Error, hence the check for a usable message.
      const message = JsonUtils.isObject(error) ? error.message : error;
      throw new ServerError(-1, typeof message === "string" ? message : "Server connection error.");
    }
  }
}

/** The parameters' JSON text for a URL: base64 of its UTF-8 bytes. */
function encodeParameters(objects: string): string {
  return toBase64(new TextEncoder().encode(objects));
}

/**
 * The serving side calls this for the query of a GET request; an empty query gives whatever an
 * empty byte sequence decodes to, the empty text.
 */
export function decodeParameters(encoded: string): string {
  return new TextDecoder().decode(fromBase64(encoded));
}
