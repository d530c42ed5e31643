/** Returns how long a server wants to be left alone, in milliseconds, from its header "Retry-After": seconds or a date. */
export function parseRetryAfter(header: string | null | undefined): number | undefined {
  if (!header) return undefined;
  const seconds = Number(header);
  if (Number.isFinite(seconds)) return seconds * 1000;
  const time = Date.parse(header);
  return Number.isNaN(time) ? undefined : time - Date.now();
}
