import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { recordInputs } from "./scripts/recordInputs.js";

/** Libraries that apps in the page import from the host: two copies of them in one page don't work together. */
const sharedLibraries = ["react", "react/jsx-runtime", "react-dom", "react-dom/client"];

/** The page: `npm run dev` serves it, `npm run build` bundles it. */
export default defineConfig({
  root: "src/renderer",
  plugins: [react(), shareLibraries(sharedLibraries), recordInputs("page", "src/renderer/public")],
  build: {
    outDir: "../../dist/page",
    emptyOutDir: true,
    sourcemap: true,
    reportCompressedSize: false,
    chunkSizeWarningLimit: 4096,
    // The page runs in a current Chromium. For older browsers the build would rewrite `light-dark()`, which then
    // follows the system instead of the user's theme.
    cssTarget: "chrome130",
  },
});

/** Puts an import map into the page, by which these names mean the page's own copies for whatever it loads later. */
function shareLibraries(names: readonly string[]): Plugin {
  const files = new Map(names.map((name) => [`/shared-libs/${name.replaceAll("/", "-")}.js`, name]));
  return {
    name: "share-libraries",
    buildStart() {
      if (this.environment.mode !== "build") return;
      for (const file of files.keys())
        this.emitFile({ type: "chunk", id: file, fileName: file.slice(1), preserveSignature: "strict" });
    },
    resolveId: (id) => (files.has(id) ? id : undefined),
    async load(id) {
      const name = files.get(id);
      if (!name) return undefined;
      // They are CommonJS, whose exports are known once it has run.
      const members = Object.keys(await import(name)).filter(
        (member) => /^[A-Za-z]\w*$/.test(member) && member !== "default",
      );
      return `import library from "${name}";\nexport default library;\nexport const { ${members.join(", ")} } = library;`;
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
