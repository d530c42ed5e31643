import { defineConfig } from "rolldown";

/** The two Node processes; Vite builds the page. */
export default defineConfig({
  input: { "root/main": "src/root/main.ts", "backend/main": "src/backend/main.ts" },
  platform: "node",
  output: { dir: "dist", sourcemap: true },
});
