import { utf8ToString } from "#core/bytes/utf8ToString.ts";

/**
 * Reads an answer in the encoding that it names, in its header or at its beginning. `Response.text` takes all for UTF-8,
 * and older map servers write their umlauts in one byte.
 */
export async function readText(response: Response): Promise<string> {
  const bytes = new Uint8Array(await response.arrayBuffer());
  const utf8 = utf8ToString(bytes);
  if (utf8 !== undefined) return utf8;
  const western = new TextDecoder("windows-1252").decode(bytes);
  for (const text of [response.headers.get("content-type") ?? "", western.slice(0, 1024)]) {
    const name = /(?:charset|encoding)\s*=\s*["']?([\w.:-]+)/i.exec(text)?.[1];
    if (name === undefined || /^utf-?8$/i.test(name)) continue;
    try {
      return new TextDecoder(name).decode(bytes);
    } catch {
      // No encoding that browsers know.
    }
  }
  return western;
}
