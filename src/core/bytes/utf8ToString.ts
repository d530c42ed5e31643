const decoder = new TextDecoder("utf-8", { fatal: true });

/** The text of UTF-8 bytes; `undefined` when they are none. */
export function utf8ToString(bytes: Uint8Array): string | undefined {
  try {
    return decoder.decode(bytes);
  } catch {
    return undefined;
  }
}
