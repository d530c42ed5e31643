import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "#shell/findChromium.ts";
import { BrowserPage } from "./BrowserPage.ts";

/** The product as people have it: installed from a package, into a home folder of its own. */
export class PackagedHost {
  readonly home: string;
  /** What its processes have written to the terminal. */
  output = "";
  /** What its environment has besides the usual. */
  readonly variables: NodeJS.ProcessEnv = {};
  private readonly processes = new Set<ChildProcess>();

  constructor(homeStart = "lumaro-home-") {
    this.home = mkdtempSync(join(tmpdir(), homeStart));
    // Tests control the page from outside, without a visible window.
    const switches = "--headless --remote-debugging-port=0 '--screen-info={1920x1080}'";
    const browser = `#!/bin/sh\nunset DISPLAY\nexec "${findChromium()}" "$@" ${switches}\n`;
    writeFileSync(join(this.home, "browser"), browser, { mode: 0o755 });
  }

  /** Where the product lies. */
  get folder(): string {
    return join(this.home, ".local", "share", "Corvane", "Daxel Lumaro");
  }

  get env(): NodeJS.ProcessEnv {
    return {
      PATH: "/usr/bin:/bin",
      HOME: this.home,
      CHROMIUM: join(this.home, "browser"),
      DISPLAY: ":0",
      LANG: "C.UTF-8",
      ...this.variables,
    };
  }

  install(packageFolder: string): void {
    execFileSync(join(packageFolder, "install.sh"), { env: this.env });
  }

  /** Starts what people start. Returns the exit code; `null` when it was killed. */
  run(...args: string[]): { readonly process: ChildProcess; readonly exited: Promise<number | null> } {
    const started = spawn(join(this.home, ".local", "bin", "lumaro"), args, { env: this.env });
    this.processes.add(started);
    for (const stream of [started.stdout, started.stderr])
      stream.on("data", (text) => {
        this.output += text;
      });
    return { process: started, exited: once(started, "close").then(([code]) => code) };
  }

  /** Waits for the window of a profile that was started, or starts itself again. */
  findPage(profile = "default"): Promise<BrowserPage> {
    const major = this.version.split(".")[0];
    return BrowserPage.find(join(this.home, ".config", "Corvane", "Daxel Lumaro", `v${major}`, "profiles", profile));
  }

  /** The version that the next start runs. */
  get version(): string {
    return JSON.parse(readFileSync(join(this.folder, "current", "package.json"), "utf8")).version;
  }

  /** Ends what a failed test has left running, and removes everything. */
  [Symbol.dispose](): void {
    for (const started of this.processes) started.kill("SIGKILL");
    // A host that has started itself again is nobody's child.
    for (const id of readdirSync("/proc").filter((name) => /^\d+$/.test(name)))
      try {
        if (readFileSync(`/proc/${id}/cmdline`, "utf8").startsWith(this.folder)) process.kill(Number(id), "SIGKILL");
      } catch {
        // It has ended.
      }
    rmSync(this.home, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
  }
}
