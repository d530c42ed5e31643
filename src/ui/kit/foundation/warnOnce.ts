const written = new Map<string, Set<string>>();

/** Writes a warning to the console, unless the same one was written before under the same key. */
export function warnOnce(message: string, key = ""): void {
  const messages = written.get(key) ?? new Set();
  written.set(key, messages);
  if (messages.has(message)) return;
  messages.add(message);
  console.warn(message);
}
