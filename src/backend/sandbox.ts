// A process in which the backend parts of apps run what could keep the backend busy, or end it. It serves the one that connects.
import { createServer } from "node:net";
import { offerToApps } from "./apps/offerToApps.ts";
import { createSocketLink } from "./process/createSocketLink.ts";
import { type SandboxAnswer, sandboxChannel } from "./process/sandboxChannel.ts";

offerToApps(import.meta.url);

const server = createServer((socket) => {
  server.close();
  socket.once("close", () => process.exit());
  createSocketLink(socket).handle(sandboxChannel, async (module, name, ...args): Promise<SandboxAnswer> => {
    try {
      const { [String(name)]: run } = await import(String(module));
      if (typeof run !== "function") throw new TypeError(`${module} exports no function "${name}"`);
      return { result: await run(...args) };
    } catch (error) {
      return {
        error: error instanceof Error ? { message: error.message, stack: error.stack } : { message: String(error) },
      };
    }
  });
});
server.listen(process.argv[2], () => process.send?.({ isReady: true }));
