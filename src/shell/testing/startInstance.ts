import { once } from "node:events";
import { SingleInstance } from "#shell/SingleInstance.ts";

/** One start of an instance, when it's told to. Tells whether it won, and as the winner each other start's message. */
const [socketPath, name] = process.argv.slice(2);
const told = once(process, "message");
process.send?.("ready");
await told;
const instance = await SingleInstance.acquire(socketPath, name);
instance?.onSecondStart.addListener((message) => process.send?.({ secondStart: message }));
process.send?.({ hasWon: instance !== undefined });
if (!instance) process.disconnect();
