// Runs the host from its sources, with a page that follows every change. Arguments go to the host.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer as createNetServer } from "node:net";
import { createServer } from "vite";

const address = { host: "127.0.0.1", port: await findFreePort() };
const server = await createServer({
  // The page has the address of the host's own server: without these it would look for its changes there.
  server: { ...address, strictPort: true, hmr: { host: address.host, clientPort: address.port } },
});
await server.listen();
console.log(`All controls on one page: http://${address.host}:${address.port}/gallery.html`);
const host = spawn(process.execPath, ["src/root/main.ts", ...process.argv.slice(2)], {
  stdio: "inherit",
  env: { ...process.env, LUMARO_DEV_SERVER: `http://${address.host}:${address.port}` },
});
// The host ends in order, and this process with it. An interrupt in the terminal reaches both.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => host.kill());
host.once("exit", (code) => process.exit(code ?? 1));

async function findFreePort() {
  const probe = createNetServer().listen(0, "127.0.0.1");
  await once(probe, "listening");
  const found = probe.address();
  probe.close();
  return typeof found === "object" && found ? found.port : 5173;
}
