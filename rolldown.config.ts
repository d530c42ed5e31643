import { defineConfig } from "rolldown";
import { recordInputs } from "./scripts/recordInputs.js";

/** What the host's processes and threads begin with. */
export const entries = {
  "root/main": "src/root/main.ts",
  "root/start": "src/root/start/asyncLumaroMain.ts",
  "backend/main": "src/backend/main.ts",
  "backend/api": "src/backend/api/backend.ts",
  "backend/register": "src/backend/register.ts",
  "backend/sandbox": "src/backend/sandbox.ts",
  "backend/schemaApi": "src/schema/api.ts",
  "localServices/main": "src/localServices/main.ts",
  "threads/tiles": "src/native/tiles/serve/tileThread.ts",
  "threads/queries": "src/native/query/queryThread.ts",
  "threads/changes": "src/native/txn/changeThread.ts",
  "threads/clouds": "src/localServices/maps/cloudThread.ts",
};

/** The two Node processes and their threads; Vite builds the page. */
export default defineConfig({
  input: entries,
  platform: "node",
  plugins: [recordInputs("host")],
  output: { dir: "dist/host", cleanDir: true, sourcemap: true, chunkFileNames: "chunks/[name]-[hash].js" },
});
