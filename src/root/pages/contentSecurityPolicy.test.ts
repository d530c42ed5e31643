import { expect, test } from "vitest";
import { getInlineImportMapHashes, injectCspHeader } from "./contentSecurityPolicy.ts";

const first = `<script nonce="a" type="importmap">\n{"imports": {"a": "/a.js"}}\n</script>`;
const second = `<script type="importmap">{"imports": {"b": "/b.js"}}</script>`;
const page = (scripts: string) => `<head><meta id="csp-root" /><script>let a;</script>${scripts}</head>`;

test("each import map has the hash of its very content", () => {
  const hashes = getInlineImportMapHashes(page(first + second));
  expect(hashes).toEqual([...getInlineImportMapHashes(first), ...getInlineImportMapHashes(second)]);
  // printf '{"imports": {"b": "/b.js"}}' | openssl dgst -sha256 -binary | base64
  expect(hashes[1]).toBe("'sha256-b2+2NzsZWsswcXvyEiHJZL1TsQmptE82AhWlsy9NK5I='");
  expect(getInlineImportMapHashes(second.replace("b.js", "c.js"))).not.toContain(hashes[1]);
});

test("the policy goes into the placeholder and allows the import maps", () => {
  const html = injectCspHeader(page(second));
  const [, policy] = /<meta id="csp-root" http-equiv="Content-Security-Policy" content="([^"]*)" \/>/.exec(html) ?? [];
  expect(policy?.match(/script-src [^;]*/)?.[0]).toContain(getInlineImportMapHashes(second)[0]);
  expect(injectCspHeader(second)).toBe(second);
});
