import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { recordInputs } from "./scripts/recordInputs.js";

/** The page: `npm run dev` serves it, `npm run build` bundles it. */
export default defineConfig({
  root: "src/renderer",
  plugins: [react(), recordInputs("page")],
  build: { outDir: "../../dist/page", emptyOutDir: true, sourcemap: true, reportCompressedSize: false },
});
