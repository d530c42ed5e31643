import { readFileSync } from "node:fs";

/**
 * The host's own modules for apps, by the names that these import. The files are in `src/product/api/`.
 * @type {Readonly<Record<string, string>>}
 */
export const ownModules = {
  "@lumaro/host": "host.ts",
  "@lumaro/frontend": "frontend.ts",
  "@lumaro/ui": "ui.ts",
  "@lumaro/developer": "developer.ts",
  "@lumaro/schema": "schema.ts",
  "@glimmer/foundations": "glimmer/foundations.ts",
  "@glimmer/foundations/secret-internals": "glimmer/secretInternals.ts",
  "@glimmer/mui": "glimmer/mui.ts",
};

/** What apps in the page import from the host: two copies of them in one page don't work together. */
export const sharedLibraries = [
  ...Object.keys(ownModules),
  "react",
  "react/jsx-runtime",
  "react-dom",
  "react-dom/client",
  "@emotion/react",
  "@emotion/styled",
  ...listEntries("@mui/material"),
  ...listEntries("@mui/system"),
];

/**
 * Returns the names by which the modules of a package are imported, without those that need a package we don't have.
 * @param {string} name
 * @returns {string[]}
 */
function listEntries(name) {
  const { exports } = JSON.parse(readFileSync(`node_modules/${name}/package.json`, "utf8"));
  return Object.keys(exports)
    .filter((entry) => !/\.json$|Pigment/.test(entry))
    .map((entry) => name + entry.slice(1));
}
