import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { recordInputs } from "./scripts/recordInputs.js";
import { ownModules, sharedLibraries } from "./scripts/sharedLibraries.js";

/** A single character beyond Latin 1 would double the memory that a script takes in the page. */
const charset = "ascii";

/** The page: `npm run dev` serves it, `npm run build` bundles it. */
export default defineConfig({
  root: "src/product",
  plugins: [react(), shareLibraries(sharedLibraries), hastenStart(), recordInputs("page", "src/product/public")],
  // Workers load what few of them need when they need it.
  worker: { format: "es", rolldownOptions: { output: { charset } } },
  build: {
    outDir: "../../dist/page",
    emptyOutDir: true,
    sourcemap: true,
    reportCompressedSize: false,
    chunkSizeWarningLimit: 4096,
    // The page runs in a current Chromium. For older browsers the build would rewrite `light-dark()`, which then
    // follows the system instead of the user's theme.
    cssTarget: "chrome130",
    rolldownOptions: {
      // Apps may import pictures at once that the page itself loads when it needs them.
      checks: { ineffectiveDynamicImport: false },
      onLog(level, log, handle) {
        // The decoder asks for files only where there is no browser.
        if (!/externalized for browser compatibility.*draco3d/.test(log.message)) handle(level, log);
      },
      output: {
        charset,
        // Few files, as the start waits for each: every group takes along what its modules import. The page itself never
        // loads the controls.
        codeSplitting: {
          groups: [
            // A file of its own, with all that it imports: it runs before the others are even evaluated.
            { name: "guard", test: /src\/product\/page\/guardPage\.ts$/, priority: 5 },
            { name: "react", test: /node_modules\/(react|react-dom|scheduler)\//, priority: 4 },
            { name: "page", test: /src\/product\/main\.ts$/, priority: 3 },
            {
              name: "styles",
              test: /node_modules\/(@emotion|@mui\/(?!material)[a-z-]+|@mui\/material\/styles)\//,
              priority: 2,
            },
            { name: "controls", test: /node_modules\/@mui\/material\//, priority: 1 },
            { name: "screens", test: /src\/.+\/(startScreens\.tsx|startParts\.ts)$/ },
          ],
        },
      },
    },
  },
});

/** Puts an import map into the page, by which these names mean the page's own copies for whatever it loads later. */
function shareLibraries(names: readonly string[]): Plugin {
  const files = new Map(names.map((name) => [`/shared-libs/${name.replace("@", "")}.js`, name]));
  return {
    name: "share-libraries",
    buildStart() {
      if (this.environment.mode !== "build") return;
      for (const file of files.keys())
        this.emitFile({ type: "chunk", id: file, fileName: file.slice(1), preserveSignature: "strict" });
    },
    resolveId: (id) => (files.has(id) ? id : undefined),
    load(id) {
      const name = files.get(id);
      return name && reexport(name);
    },
    transformIndexHtml: () => [
      {
        tag: "script",
        attrs: { type: "importmap" },
        children: JSON.stringify({ imports: Object.fromEntries([...files].map(([file, name]) => [name, file])) }),
      },
    ],
  };
}

/**
 * Writes the styles of the first paint into the page, which needn't wait for a file then, and has the browser fetch and
 * compile the first screen while the page's first code runs.
 */
function hastenStart(): Plugin {
  return {
    name: "hasten-start",
    transformIndexHtml: {
      order: "post",
      handler: (html, { bundle = {} }) => ({
        html: html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/, (link, name) => {
          const file = bundle[name];
          return file?.type === "asset" ? `<style>${file.source}</style>` : link;
        }),
        tags: Object.values(bundle)
          .filter((file) => file.type === "chunk" && file.name === "screens")
          .map(({ fileName }) => ({
            tag: "link",
            attrs: { rel: "modulepreload", crossorigin: true, href: `/${fileName}` },
            injectTo: "head",
          })),
      }),
    },
  };
}

/** Returns the source of a module that exports what a library does. */
async function reexport(name: string): Promise<string> {
  const own = ownModules[name];
  if (own) return `export * from "${import.meta.dirname}/src/product/api/${own}";`;
  const source = readFileSync(fileURLToPath(import.meta.resolve(name)), "utf8");
  if (/^export /m.test(source)) {
    const hasDefault = /^export default |^export \{[^}]*(as default|\bdefault *[,}])/m.test(source);
    return `export * from "${name}";\n${hasDefault ? `export { default } from "${name}";` : ""}`;
  }
  // The exports of CommonJS are known once it has run.
  const members = Object.keys(await import(name)).filter(
    (member) => /^[A-Za-z]\w*$/.test(member) && member !== "default",
  );
  return `import library from "${name}";\nexport default library;\nexport const { ${members.join(", ")} } = library;`;
}
