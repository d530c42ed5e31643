import { spawn } from "node:child_process";
import { once } from "node:events";
import { isAbsolute } from "node:path";
import { setTimeout } from "node:timers/promises";

/** A program that ends sooner with a failure has shown nothing. */
const earlyEndMs = 2000;

/**
 * Opens an address (http, https, mailto, file) or an absolute path with the program the system uses for it. Rejects when
 * there is none.
 */
export async function openWithSystem(target: string): Promise<void> {
  const protocol = isAbsolute(target) ? "file:" : URL.parse(target)?.protocol;
  if (!protocol || !["http:", "https:", "mailto:", "file:"].includes(protocol))
    throw new Error(`Not an address or absolute path that the system may open: ${target}`);
  const [program, ...args] =
    process.platform === "darwin"
      ? ["open", target]
      : process.platform === "win32"
        ? ["rundll32", "url.dll,FileProtocolHandler", target]
        : ["xdg-open", target];
  const child = spawn(program, args, { stdio: "ignore", detached: true });
  await new Promise((resolve, reject) => child.once("spawn", resolve).once("error", reject));
  const [exitCode] = await Promise.race([once(child, "exit"), setTimeout(earlyEndMs, [0], { ref: false })]);
  child.unref();
  if (exitCode)
    throw new Error(`${program} ended with ${exitCode}: it found no program for ${target.split(/[?#]/)[0]}`);
}
