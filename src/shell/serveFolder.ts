import { openAsBlob } from "node:fs";
import { stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import type { RequestHandler } from "./PageServer.ts";

const mediaTypes: Readonly<Record<string, string>> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** Files of a page whose names tell their content: the browser keeps them, and the code that it has compiled. */
const bundledFile = /^\/assets\/.+-[\w-]{8}\.(js|css|woff2)$/;

/** Serves the files of a folder, and nothing outside it, for the paths below `prefix`. "/" is index.html. */
export function serveFolder(folder: string, prefix = ""): RequestHandler {
  const root = resolve(folder);
  return async (request) => {
    const path = new URL(request.url).pathname.slice(prefix.replace(/\/$/, "").length);
    const file = await findFile(root, path);
    if (!file) return new Response(null, { status: 404 });
    const headers = {
      "Content-Type": mediaTypes[extname(file).toLowerCase()] ?? "application/octet-stream",
      "Cache-Control": prefix === "" && bundledFile.test(path) ? "max-age=31536000, immutable" : "no-cache",
      "X-Content-Type-Options": "nosniff",
    };
    return new Response(request.method === "HEAD" ? null : await openAsBlob(file), { headers });
  };
}

async function findFile(root: string, path: string): Promise<string | undefined> {
  try {
    const name = decodeURIComponent(path);
    const file = join(root, name === "" || name.endsWith("/") ? `${name}index.html` : name);
    return file.startsWith(root + sep) && (await stat(file)).isFile() ? file : undefined;
  } catch {
    // Missing, unreadable or not a path at all: there is no such file.
    return undefined;
  }
}
