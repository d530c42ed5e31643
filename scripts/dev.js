// Runs the host from its sources, with a page that follows every change. Arguments go to the host.
import { spawn } from "node:child_process";
import { createServer } from "vite";

const server = await createServer({ server: { host: "127.0.0.1", ws: undefined } });
await server.listen();
const address = server.resolvedUrls?.local[0];
const host = spawn(process.execPath, ["src/root/main.ts", ...process.argv.slice(2)], {
  stdio: "inherit",
  env: { ...process.env, LUMARO_DEV_SERVER: address },
});
// An interrupt in the terminal reaches the host too, which ends in order.
process.on("SIGINT", () => {});
host.once("exit", (code) => process.exit(code ?? 1));
