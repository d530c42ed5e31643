import { expect, test } from "vitest";
import { sanitizeProxyCredentialsForLogging, sanitizeUrlForLogging } from "./ProxyUtils.ts";

test.each([
  ["via PROXY user:secret@host:8080; DIRECT", "via PROXY ****:****@host:8080; DIRECT"],
  ["HTTPS user:secret@host:8443/ failed, SOCKS5 me@host:1", "HTTPS ****:****@host:8443 failed, SOCKS5 ****@host:1"],
  ["PROXY user:se#cret@host:8080", "PROXY <invalid-proxy>"],
  ["PROXY user:12/cret@host:8080", "PROXY <invalid-proxy>"],
  ["PROXY host:port", "PROXY <invalid-proxy>"],
  ["HTTP 407 from PROXY Host:8080", "HTTP 407 from PROXY Host:8080"],
  ["proxy user:secret@host:8080", "proxy user:secret@host:8080"],
])("an error text without proxy credentials: %s", (text, expected) => {
  expect(sanitizeProxyCredentialsForLogging(text)).toBe(expected);
});

test.each([
  [undefined, ""],
  ["not a URL", "<invalid-url>"],
  ["https://user:secret@host/path", "https://****:****@host/path"],
])("a URL for the log: %s", (url, expected) => {
  expect(sanitizeUrlForLogging(url)).toBe(expected);
});
