/** Adds parameters to an address. Those that it has already, in whatever letter case, stay as they are. */
export function appendQueryParams(url: string, queryParams?: Readonly<Record<string, string>>): string {
  const start = url.indexOf("?");
  const known = new Set(
    start < 0 ? [] : [...new URLSearchParams(url.slice(start))].map(([name]) => name.toLowerCase()),
  );
  const added = Object.entries(queryParams ?? {}).filter(([name]) => !known.has(name.toLowerCase()));
  if (added.length === 0) return url;
  const separator = start < 0 ? "?" : url.endsWith("?") ? "" : "&";
  return `${url}${separator}${new URLSearchParams(added)}`;
}
