import { PageServer } from "#shell/PageServer.ts";
import { ShellApp } from "#shell/ShellApp.ts";
import { SingleInstance } from "#shell/SingleInstance.ts";
import { UtilityProcess } from "#shell/UtilityProcess.ts";

/** A root process with all it can hold: an instance's lock, a utility process and a window. Tells the latter's process ids. */
const [socketPath, dataFolder] = process.argv.slice(2);
const instance = await SingleInstance.acquire(socketPath, "start");
if (!instance) throw new Error("Another root process is running");
const server = await PageServer.listen();
server.handle("/", () => new Response("<!doctype html>", { headers: { "Content-Type": "text/html" } }));
const helper = new UtilityProcess(`${import.meta.dirname}/echoProcess.ts`, { instance });
await helper.messages.invoke("echo", "ready");
const app = new ShellApp({ dataFolder, server, headless: true });
const window = await app.openWindow();
window.closeGuard = () => false;
await window.load(`${server.origin}/`);
process.send?.({ helper: helper.pid, browser: app.pid });
