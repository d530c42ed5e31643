/** Returns scheme, host and port of an address; `undefined` when it isn't one of the web. */
export function getHttpOrigin(url: string): string | undefined {
  const parsed = URL.parse(url);
  return parsed && /^https?:$/.test(parsed.protocol) ? parsed.origin : undefined;
}
