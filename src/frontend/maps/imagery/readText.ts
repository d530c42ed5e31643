import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { escapeHtml } from "#core/escapeHtml.ts";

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

/** What the two most common servers write in plain text when there is nothing at a place. */
const emptyAnswer = /^(?:GetFeatureInfo results:\s+Search returned no results\.|no features were found)$/;

const errorTypes = /^(?:text\/xml|application\/(?:xml|vnd\.ogc\.se_xml))/i;

/** In characters. Nobody reads more, and the page would take long to lay it out. */
const maxLength = 100_000;

/**
 * Reads the beginning of an answer for people as HTML; empty if it has nothing for them. Plain text keeps its lines. Markup is shown as text
 * unless the server is trusted, and else has to be sanitized.
 */
export async function readHtml(response: Response, isTrusted: boolean): Promise<string> {
  const type = response.headers.get("content-type") ?? "";
  // Errors come as XML, with a status as if there were none.
  if (!response.ok || errorTypes.test(type)) return "";
  const text = (await readText(response)).slice(0, maxLength);
  if (!/^text\/plain/i.test(type)) return isTrusted ? text : escapeHtml(text);
  return emptyAnswer.test(text.trim()) ? "" : escapeHtml(text.trim()).replace(/\r?\n/g, "<br>");
}
