/*
 * Checks the multipart parser against a body from the platform's own form encoder, against
 * handwritten bodies with unusual but readable headers, and against input that it must refuse.
 */
import { expect, test } from "vitest";
import { RpcMultipart } from "./RpcMultipart.ts";
import { RpcMultipartParser } from "./RpcMultipartParser.ts";

const encode = (text: string) => new TextEncoder().encode(text);

test("reads what the platform's form encoder writes", async () => {
  // Line breaks and hyphens inside the parts look like the start of a delimiter, and the empty
  // part has no bytes between its headers and the next delimiter.
  const value = { objects: '"ä"', data: [encode("\r\n--"), new Uint8Array(), encode("\r\r\n")] };
  const response = new Response(RpcMultipart.createForm(value));
  const body = new Uint8Array(await response.arrayBuffer());
  expect(new RpcMultipartParser(response.headers.get("Content-Type") ?? "", body).parse()).toEqual(value);
});

test.each([
  ["quoted boundary", 'multipart/form-data; charset="a;boundary=c"; BOUNDARY="a b"', "a b"],
  ["bare boundary", "multipart/mixed;boundary=ab", "ab"],
])("takes parts in their order, whatever their names: %s", (_, contentType, boundary) => {
  const parts = [
    'content-disposition: form-data; NAME="data-1"\r\n\r\n1',
    "\r\n0",
    'Content-Disposition: x; name="objects"\r\n\r\n{}',
  ];
  // The replace puts the first boundary after the opening hyphens, so the preamble is followed by
  // a delimiter like the ones between parts. The part without headers starts with its blank line
  // at once.
  const body = `preamble\r\n--${parts.join(`\r\n--${boundary}\r\n`).replace(/^/, `${boundary}\r\n`)}\r\n--${boundary}--`;
  expect(new RpcMultipartParser(contentType, encode(body)).parse()).toEqual({
    objects: "{}",
    data: [encode("1"), encode("0")],
  });
});

test.each([
  ["text/plain; boundary=a", "", "unsupported content-type"],
  ["multipart/form-data", "", "content-type missing boundary"],
  ["multipart/form-data; boundary=a", "--a\r\n\r\nhalf", "the multipart body ends early"],
])("refuses %s", (contentType, body, message) => {
  // In the last case the headers end properly, but no delimiter follows "half", so the search for
  // one throws.
  expect(() => new RpcMultipartParser(contentType, encode(body)).parse()).toThrow(message);
});
