/** Returns the host of an address that somebody typed, in small letters and without "www.". */
export function normalizeHostname(input: string): string {
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(input) ? input : `https://${input}`;
  const hostname = URL.parse(address)
    ?.hostname.toLowerCase()
    .replace(/^www\./, "");
  if (hostname) return hostname;
  throw new Error(`"${input}" is not a valid URL or hostname (such as http://localhost:3000 or example.com)`);
}
