import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** The page: `npm run dev` serves it, `npm run build` bundles it. */
export default defineConfig({
  base: "./",
  plugins: [react()],
  build: { outDir: "dist/page", sourcemap: true, reportCompressedSize: false },
});
