/** These run code or load documents once they are part of a page. */
const liveElements: ReadonlySet<string> = new Set([
  "script",
  "iframe",
  "frame",
  "object",
  "embed",
  "foreignobject",
  "handler",
  "animate",
  "set",
  "base",
  "meta",
  "link",
]);

/** Whether a parsed document has parts that would run code or load content in the page. */
export function containsLiveElements(parsed: Document): boolean {
  for (const element of parsed.querySelectorAll("*")) {
    if (liveElements.has(element.localName.toLowerCase())) return true;
    for (const { localName, value } of element.attributes)
      if (/^on/i.test(localName) || (/^(href|src)$/i.test(localName) && isCode(value))) return true;
  }
  return false;
}

/** Browsers leave out control characters and blanks in the names of protocols. */
function isCode(address: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: that is what they leave out.
  return /^(javascript|vbscript|data:text\/html)/i.test(address.replace(/[\x00-\x20]/g, ""));
}
