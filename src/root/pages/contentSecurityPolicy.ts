import { createHash } from "node:crypto";

/** The id of the element that gets the policy, in the head of every page. */
export const cspPlaceholderTagId = "csp-root";

type Directives = Readonly<Record<string, readonly string[]>>;

/** The page's own inline script: some libraries read this global. */
const knownInlineScripts = ['window.__dirname = "";'];
const knownInlineScriptHashes = knownInlineScripts.map(getHashSource);

/** The page runs the host's own code only. It shows pictures from, and talks to, the cloud services. */
const baselineCsp: Directives = {
  "default-src": ["'self'"],
  "script-src": ["'self'", "'wasm-unsafe-eval'", ...knownInlineScriptHashes],
  "worker-src": ["'self'", "blob:"],
  // User-interface libraries write their styles into the page.
  "style-src": ["'self'", "'unsafe-inline'"],
  "img-src": ["'self'", "data:", "blob:", "https:"],
  "font-src": ["'self'", "data:"],
  "connect-src": ["'self'", "data:", "blob:", "https:", "wss:"],
  "object-src": ["'none'"],
  "base-uri": ["'none'"],
  // Plain texts become markup only by way of the page's own policy, which cleans them.
  "require-trusted-types-for": ["'script'"],
  "trusted-types": ["default", "dompurify"],
};

/** The hash sources of the page's inline import maps, which are made when the page is built. */
export function getInlineImportMapHashes(indexHtml: string): string[] {
  const scripts = indexHtml.matchAll(/<script\b([^>]*)>(.*?)<\/script>/gs);
  return Array.from(scripts)
    .filter(([, attributes]) => attributes.includes('type="importmap"'))
    .map(([, , content]) => getHashSource(content));
}

/** Gives the page its policy. `additional` sources are allowed too. */
export function injectCspHeader(indexHtml: string, additional: Directives = {}): string {
  const importMaps = { "script-src": getInlineImportMapHashes(indexHtml) };
  const policy = toCspContentString(merge(merge(baselineCsp, importMaps), additional));
  const placeholder = `<meta id="${cspPlaceholderTagId}"`;
  return indexHtml.replaceAll(
    placeholder,
    () => `${placeholder} http-equiv="Content-Security-Policy" content="${policy}"`,
  );
}

export function getHashSource(script: string): string {
  return `'sha256-${createHash("sha256").update(script, "utf8").digest("base64")}'`;
}

function toCspContentString(directives: Directives): string {
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(" "))
    .join("; ");
}

function merge(policy: Directives, additional: Directives): Directives {
  const merged: Record<string, readonly string[]> = { ...policy };
  for (const [name, sources] of Object.entries(additional)) merged[name] = [...(merged[name] ?? []), ...sources];
  return merged;
}
