import { spawn } from "node:child_process";
import { isAbsolute } from "node:path";

/** Opens an address (http, https, mailto, file) or an absolute path with the program the system uses for it. */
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
  child.unref();
}
