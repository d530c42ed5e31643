/*
 * Supplies three independent steps that keep no state between requests. The multipart and encoding
 * steps set headers on the response and return the body to send; the logging step leaves both
 * alone.
 */
import { pipeline, Readable } from "node:stream";
import { promisify } from "node:util";
import {
  type BrotliOptions,
  brotliCompress,
  constants,
  createBrotliCompress,
  createGzip,
  gzip,
  type ZlibOptions,
} from "node:zlib";
import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import type { RpcHttpResponseSteps } from "#common/rpc/http/createRpcHttpHandler.ts";
import { RpcMultipart } from "#common/rpc/http/RpcMultipart.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Higher levels take much longer for a few percent. */
const brotliOptions: BrotliOptions = { params: { [constants.BROTLI_PARAM_QUALITY]: 3 } };
const gzipOptions: ZlibOptions = {};
/**
 * `promisify` can't choose among overloads, so the type arguments name the one that takes options.
 */
const compressBrotli = promisify<string | Uint8Array, BrotliOptions, Uint8Array>(brotliCompress);
const compressGzip = promisify<string | Uint8Array, ZlibOptions, Uint8Array>(gzip);

/** Shapes the responses of a host that serves RPC over HTTP: multipart bodies, compression, and a log of all. */
export const rpcHttpSteps: RpcHttpResponseSteps = {
  configureMultipart({ result }, response) {
    const stream = RpcMultipart.createStream(result);
    for (const [name, value] of Object.entries(stream.headers)) response.setHeader(name, value);
    return stream;
  },

  async configureEncoding(request, response, body) {
    // The header may be missing, one string or several. A missing one gives a single empty token,
    // which matches nothing.
    const accepted = [request.headers["accept-encoding"] ?? ""].flat().join(",").split(",");
    // The order of this list decides, not the client's: `gzip, deflate, br` gives `br`.
    const encoding = ["br", "gzip"].find((name) => accepted.some((token) => token.trim() === name));
    if (!encoding) return body;
    response.setHeader("Content-Encoding", encoding);
    const isBrotli = encoding === "br";
    // A whole body is compressed in one call, a stream chunk by chunk as it is read.
    if (typeof body === "string" || body instanceof Uint8Array)
      return isBrotli ? compressBrotli(body, brotliOptions) : compressGzip(body, gzipOptions);
    const compressed = isBrotli ? createBrotliCompress(brotliOptions) : createGzip(gzipOptions);
    // A failure destroys the compressed stream, whose reader then gets the error.
    return pipeline(Readable.from(body), compressed, () => {});
  },

  logResponse({ id, method, path, operation }, statusCode, result) {
    // Undefined for results that aren't errors, whatever the status code.
    const errorObj = result instanceof Error ? CorvaneError.getErrorProps(result) : undefined;
    const metaData = { ActivityId: id, method, path, operation, statusCode, errorObj };
    if (statusCode < 400)
      Logger.logInfo(CommonLoggerCategory.RpcInterfaceBackend, "RPC over HTTP success response", metaData);
    else Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, "RPC over HTTP failure response", metaData);
  },
};
