/*
 * Checks that `configureEncoding` names the expected compression for an `Accept-Encoding` header,
 * and that unpacking the answer gives back the text. Each header is tried with a whole string and
 * with a stream in three chunks, since the two take different paths.
 */
import { buffer } from "node:stream/consumers";
import { brotliDecompressSync, gunzipSync } from "node:zlib";
import { expect, test } from "vitest";
import type { HttpServerRequest, HttpServerResponse } from "#common/rpc/http/HttpServer.ts";
import { rpcHttpSteps } from "./rpcHttpSteps.ts";

async function* stream(): AsyncGenerator<Uint8Array> {
  for (const part of ["lamps ", "are ", "lit"]) yield Buffer.from(part);
}

// A token must be the bare name to count, so `br;q=0.5` gets the body uncompressed and without the
// header.
test.each([
  ["gzip, deflate, br", "br"],
  ["gzip", "gzip"],
  ["br;q=0.5", undefined],
  [undefined, undefined],
])("clients that accept %s get %s", async (accepted, encoding) => {
  for (const body of ["lamps are lit", stream()]) {
    const headers: Record<string, string> = {};
    const response = { setHeader: (name: string, value: string) => Object.assign(headers, { [name]: value }) };
    const request = { headers: { "accept-encoding": accepted } };
    const answer = await rpcHttpSteps.configureEncoding(
      request as unknown as HttpServerRequest,
      response as unknown as HttpServerResponse,
      body,
    );
    expect(headers["Content-Encoding"]).toBe(encoding);
    const isWhole = typeof answer === "string" || answer instanceof Uint8Array;
    // Whole answers are copied as they are; a stream is first read to its end.
    const bytes = isWhole ? Buffer.from(answer) : await buffer(answer);
    const plain = encoding === "br" ? brotliDecompressSync(bytes) : encoding === "gzip" ? gunzipSync(bytes) : bytes;
    expect(plain.toString()).toBe("lamps are lit");
  }
});
