/*
 * Turns HTTP requests into serialized RPC requests, lets the protocol fulfill them, and writes the
 * results back. Each request passes through reading, fulfilling, shaping the body, optional
 * encoding, sending and logging, in that order, because headers must be set before the first byte
 * leaves. A request that can't be read gets an error response; a failure after that ends the
 * connection. Creating a handler also binds multipart support for the whole process.
 */
import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { describeError } from "#common/ipc/ipcErrors.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
import type { RpcRequestFulfillment, SerializedRpcRequest } from "#common/rpc/RpcProtocol.ts";
import { currentRpcProtocolVersion } from "#common/rpc/RpcProtocolVersion.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { readBinaryBody, writeBinaryBody } from "./binaryBody.ts";
import { CorvaneCloudRpcConfiguration, type CorvaneCloudRpcProtocol } from "./CorvaneCloudRpcProtocol.ts";
import { HttpBodyTooLargeError, type HttpServerRequest, type HttpServerResponse, readHttpBody } from "./HttpServer.ts";
import { RpcContentType } from "./RpcContentType.ts";
import { RpcMultipart, type RpcMultipartStream } from "./RpcMultipart.ts";
import { RpcMultipartParser } from "./RpcMultipartParser.ts";
import { binaryContentType, decodeParameters, textContentType, WebAppRpcRequest } from "./WebAppRpcRequest.ts";

/** How large a request may be, in bytes. */
const maxRequestSize = 32 * 1024 * 1024;

/**
 * Strings and byte arrays are sent in one go; an async iterable is written chunk by chunk at the
 * client's pace.
 */
export type HttpBody = string | Uint8Array | AsyncIterable<Uint8Array>;

/** The steps that shape a response and need more than this folder may use. */
export interface RpcHttpResponseSteps {
  /** Makes the multipart body of a result, and sets its headers. */
  configureMultipart(fulfillment: RpcRequestFulfillment, response: HttpServerResponse): HttpBody;
  /** Compresses the body if the client accepts that, and says so in the headers. */
  configureEncoding(request: HttpServerRequest, response: HttpServerResponse, body: HttpBody): Promise<HttpBody>;
  /**
   * Called once the body has been sent, with the result as it was before serialization.
   */
  logResponse(request: SerializedRpcRequest, statusCode: number, result: unknown): void;
}

/**
 * Serves RPC over HTTP: `createServer(createRpcHttpHandler(protocol, steps))`. The handler never fails. It doesn't ask
 * who calls: that is for the server before it, and for the operations, which get the caller's access token.
 */
export function createRpcHttpHandler(
  protocol: CorvaneCloudRpcProtocol,
  steps: RpcHttpResponseSteps,
): (request: HttpServerRequest, response: HttpServerResponse) => Promise<void> {
  bindMultipart();
  return async (request, response) => {
    try {
      // Comes first so that preflight answers and error responses carry these headers too; without
      // them a browser would hide the response from a page of another origin.
      setCommonHeaders(protocol, response);
      // Browsers send OPTIONS as a preflight, which needs only the headers and no RPC call.
      if (request.method === "OPTIONS") {
        response.statusCode = 204;
        response.end();
        return;
      }
      await answer(protocol, steps, request, response);
    } catch (error) {
      Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, error);
      response.destroy(); // In the middle of a response, an honest end is all that is left.
    }
  };
}

async function answer(
  protocol: CorvaneCloudRpcProtocol,
  steps: RpcHttpResponseSteps,
  request: HttpServerRequest,
  response: HttpServerResponse,
): Promise<void> {
  // Reading has a try block of its own, because nothing has been written yet and the client can
  // still be told what was wrong with its request.
  let serialized: SerializedRpcRequest;
  try {
    serialized = await readRequest(protocol, request);
  } catch (error) {
    Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, error, { method: request.method });
    // Only a body above the size limit gives 413. A bad method, a malformed path or a binary body
    // that ends early gives 400.
    response.statusCode = error instanceof HttpBodyTooLargeError ? 413 : 400;
    response.setHeader("Content-Type", textContentType);
    response.end(JSON.stringify(describeError(error, RpcConfiguration.developmentMode)));
    return;
  }
  const fulfillment = await protocol.fulfill(serialized);
  const { status, rawResult, allowCompression } = fulfillment;
  response.statusCode = status;
  // Only GET requests are read with Immutable caching, so a POST is never cacheable here, nor is
  // any status but 200. The maximum age is one year in seconds.
  const isCacheable = status === 200 && serialized.caching === RpcResponseCacheControl.Immutable;
  response.setHeader("Cache-Control", isCacheable ? "private, max-age=31536000, immutable" : "no-store");
  // A 204 response must not have a body. For the others this call also sets the Content-Type, so
  // it has to run before encoding and sending.
  let body = status === 204 ? "" : createBody(steps, fulfillment, response);
  if (allowCompression && body !== "") body = await steps.configureEncoding(request, response, body);
  await send(response, body);
  steps.logResponse(serialized, status, rawResult);
}

function setCommonHeaders(protocol: CorvaneCloudRpcProtocol, response: HttpServerResponse): void {
  const { allowOrigin, allowMethods, allowHeaders } = CorvaneCloudRpcConfiguration.accessControl;
  response.setHeader("Access-Control-Allow-Origin", allowOrigin);
  response.setHeader("Access-Control-Allow-Methods", allowMethods);
  response.setHeader("Access-Control-Allow-Headers", allowHeaders);
  // Scripts of another origin can read only a few headers unless more are exposed;
  // WebAppRpcRequest needs both of these.
  response.setHeader("Access-Control-Expose-Headers", `${protocol.protocolVersionHeaderName}, Retry-After`);
  response.setHeader(protocol.protocolVersionHeaderName, String(currentRpcProtocolVersion));
}

async function readRequest(
  protocol: CorvaneCloudRpcProtocol,
  request: HttpServerRequest,
): Promise<SerializedRpcRequest> {
  const path = request.url ?? "/";
  const method = (request.method ?? "").toLowerCase();
  // A missing method becomes the empty string and is refused here as well.
  if (method !== "get" && method !== "post") throw new Error(`The method must be GET or POST, not "${request.method}"`);
  const { interfaceDefinition, interfaceVersion, operationName, encodedRequest } = protocol.getOperationFromPath(path);
  const names = protocol.serializedClientRequestContextHeaderNames;
  // Absent headers read as empty strings, so a request without an id gets a new one, and a missing
  // protocol version parses to NaN and becomes 0. A GET takes its parameters from the query, and
  // its body is not read.
  return {
    id: readHeader(request, names.id) || Guid.createValue(),
    applicationId: readHeader(request, names.applicationId),
    applicationVersion: readHeader(request, names.applicationVersion),
    sessionId: readHeader(request, names.sessionId),
    authorization: readHeader(request, names.authorization),
    operation: { interfaceDefinition, interfaceVersion, operationName },
    method,
    path,
    parameters:
      method === "get" ? RpcSerializedValue.create(decodeParameters(encodedRequest)) : await readParameters(request),
    caching: method === "get" ? RpcResponseCacheControl.Immutable : RpcResponseCacheControl.None,
    protocolVersion: Number.parseInt(readHeader(request, protocol.protocolVersionHeaderName), 10) || 0,
  };
}

async function readParameters(request: HttpServerRequest): Promise<RpcSerializedValue> {
  const contentType = readHeader(request, "Content-Type");
  // Must be decided before the body is read: the bound parser reads the request stream itself, and
  // a stream can be consumed only once.
  if (contentType.startsWith("multipart/")) return RpcMultipart.parseRequest(request);
  const body = await readHttpBody(request, maxRequestSize);
  if (contentType.startsWith(binaryContentType)) return readBinaryBody(body);
  // Any other content type, or none at all, is treated as JSON text in UTF-8.
  return RpcSerializedValue.create(new TextDecoder().decode(body));
}

function readHeader(request: HttpServerRequest, name: string): string {
  // The server keys headers in lower case, while the protocol's names are in mixed case.
  const value = request.headers[name.toLowerCase()];
  return Array.isArray(value) ? value.join(", ") : (value ?? "");
}

function createBody(
  steps: RpcHttpResponseSteps,
  fulfillment: RpcRequestFulfillment,
  response: HttpServerResponse,
): HttpBody {
  const { result, rawResult } = fulfillment;
  // The raw result is needed beside the serialized one, because only it shows whether the
  // operation returned plain bytes.
  switch (WebAppRpcRequest.computeTransportType(result, rawResult)) {
    case RpcContentType.Binary:
      response.setHeader("Content-Type", binaryContentType);
      return writeBinaryBody(result);
    case RpcContentType.Multipart:
      return steps.configureMultipart(fulfillment, response);
    case RpcContentType.Stream:
      response.setHeader("Content-Type", binaryContentType);
      return result.stream ?? "";
    default:
      response.setHeader("Content-Type", textContentType);
      return result.objects;
  }
}

/** Resolves when the whole body has been handed over, or the client is gone. */
async function send(response: HttpServerResponse, body: HttpBody): Promise<void> {
  // An empty body, as for 204, takes this way too.
  if (typeof body === "string" || body instanceof Uint8Array) {
    response.end(body);
    return;
  }
  // Registered once before the loop, so a client that leaves during any chunk is noticed.
  const closed = new Promise<void>((resolve) => response.once("close", resolve));
  for await (const chunk of body) {
    // Returning from the loop also closes the iterator, so a generator behind the body stops
    // producing.
    if (response.destroyed) return;
    if (response.write(chunk)) continue;
    // Waiting for "drain" alone would hang forever if the client left, since that event would then
    // never come.
    await Promise.race([closed, new Promise<void>((resolve) => response.once("drain", resolve))]);
  }
  response.end();
}

function bindMultipart(): void {
  const { platform } = RpcMultipart;
  // Replaces the members that throw until they are bound. Binding again for a second handler does
  // no harm, as the new functions behave the same.
  platform.createStream = createMultipartStream;
  platform.parseRequest = async (request) => {
    // Multipart bodies are held to the same size limit as all others, and are kept in memory whole
    // before parsing.
    const body = await readHttpBody(request, maxRequestSize);
    return new RpcMultipartParser(readHeader(request, "Content-Type"), body).parse();
  };
}

function createMultipartStream(value: RpcSerializedValue): RpcMultipartStream {
  // Each body gets a new boundary, since its text must not occur inside a part.
  const boundary = `lumaro-${Guid.createValue()}`;
  const encoder = new TextEncoder();
  // Nothing is encoded until the body is read. Each piece stops right after a boundary, without a
  // line break, because what follows decides its meaning: a line break opens another part, two
  // hyphens end the body. Without data parts the closing hyphens come directly after "objects".
  async function* writeParts(): AsyncGenerator<Uint8Array> {
    yield encoder.encode(
      `--${boundary}\r\nContent-Disposition: form-data; name="objects"\r\n\r\n${value.objects}\r\n--${boundary}`,
    );
    for (const [i, part] of value.data.entries()) {
      const disposition = `Content-Disposition: form-data; name="data-${i}"; filename="data-${i}"`;
      yield encoder.encode(`\r\n${disposition}\r\nContent-Type: ${binaryContentType}\r\n\r\n`);
      yield part;
      yield encoder.encode(`\r\n--${boundary}`);
    }
    yield encoder.encode("--\r\n");
  }
  // The headers are attached to the generator itself, so the result is both the body and its
  // description. It can be read through only once.
  return Object.assign(writeParts(), { headers: { "Content-Type": `multipart/form-data; boundary=${boundary}` } });
}
