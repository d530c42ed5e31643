/*
 * Checks how answers become text and HTML, with `Response` objects built from bytes or strings
 * instead of a server. The first table covers the choice of an encoding, the second what is left
 * for people once errors, empty answers and markup are told apart.
 */
import { expect, test } from "vitest";
import { readHtml, readText } from "./readText.ts";

// The lone byte 0xfc can't stand in UTF-8, so the header's claim is skipped and windows-1252 makes
// "ü" of it.
test.each<[what: string, contentType: string, start: string, bytes: number[], text: string]>([
  ["UTF-8, whatever is said", "text/xml; charset=ISO-8859-1", "", [0xc3, 0xbc], "ü"],
  ["as the document says", "text/xml", '<?xml version="1.0" encoding="ISO-8859-2"?>', [0xb1], "ą"],
  ["as the header says", 'text/html; charset="windows-1251"', "", [0xc6], "Ж"],
  ["what is no UTF-8, though it is said to be", "text/xml; charset=UTF-8", "", [0xfc], "ü"],
])("reads %s", async (_, contentType, start, bytes, text) => {
  // The bytes are appended raw, since a string as body would be encoded as UTF-8.
  const body = Uint8Array.from([...new TextEncoder().encode(start), ...bytes]);
  expect(await readText(new Response(body, { headers: { "content-type": contentType } }))).toBe(start + text);
});

test.each([
  ["text/plain; charset=UTF-8", "Layer 'oaks'\n  height < 5 m\n", "Layer &#39;oaks&#39;<br>  height &lt; 5 m"],
  ["text/plain", "GetFeatureInfo results:\n\n  Search returned no results.\n", ""],
  ["text/xml", "<ServiceExceptionReport>Unsupported</ServiceExceptionReport>", ""],
  ["text/html", "<b>Oak</b>", "<b>Oak</b>"],
])("shows what a server answers as %s: %j", async (type, text, html) => {
  expect(await readHtml(new Response(text, { headers: { "content-type": type } }), true)).toBe(html);
});
