/** Returns scheme, host and port of an address; `undefined` when it isn't one of the web. */
export function getHttpOrigin(url: string): string | undefined {
  const parsed = URL.parse(url);
  return parsed && /^https?:$/.test(parsed.protocol) ? parsed.origin : undefined;
}

/** Whether others on the network can read what is sent to an address. What stays on this machine can't be read there. */
export function isSentInClear(url: string): boolean {
  const parsed = URL.parse(url);
  return parsed?.protocol === "http:" && !/^(localhost|.+\.localhost|127\.[\d.]+|\[::1\])$/.test(parsed.hostname);
}
