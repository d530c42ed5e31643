import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, delimiter, dirname, isAbsolute, join, resolve } from "node:path";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { promptPage } from "./promptPage.ts";
import type { ShellApp } from "./ShellApp.ts";
import type { ShellWindow } from "./ShellWindow.ts";

/** Texts of file dialogs that the app draws itself. */
export interface FileDialogTexts {
  /** Names the field for the name of the file. */
  readonly name: string;
  readonly accept: string;
  readonly cancel: string;
  /** Asks to accept once more, with "{{name}}" for the file that would be replaced. */
  readonly replace: string;
}

export interface FileDialogOptions {
  readonly texts: FileDialogTexts;
  readonly title?: string;
  readonly defaultPath?: string;
  /** Extensions without a point; "*" for any. */
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[];
}

export interface OpenDialogOptions extends FileDialogOptions {
  /** Folders instead of files. */
  readonly folders?: boolean;
  readonly multiple?: boolean;
}

/** Makes choices in place of the user. A dialog without one here fails. */
export interface DialogScript {
  /** The index of the button. */
  readonly message?: (options: MessageBoxOptions) => number;
  /** Nothing cancels the dialog. */
  readonly save?: (options: FileDialogOptions) => string | undefined;
  /** An empty list cancels the dialog. */
  readonly open?: (options: OpenDialogOptions) => readonly string[];
}

/** What a prompt page asks. */
export type Prompt =
  | { readonly kind: "message"; readonly options: MessageBoxOptions; readonly buttons: readonly string[] }
  | {
      readonly kind: "save" | "open";
      readonly options: OpenDialogOptions;
      readonly folder: string;
      readonly name: string;
    };

/** Message and file dialogs: those of the desktop where zenity is installed, else small windows of the app. */
export class Dialogs {
  /** The theme of dialogs that the app draws itself; that of the system unless it is set. */
  theme: "os" | "light" | "dark" = "os";
  private readonly app: ShellApp;
  private readonly script: DialogScript | undefined;

  /** With a script nothing is shown: the script makes the choices. */
  constructor(app: ShellApp, script?: DialogScript) {
    this.app = app;
    this.script = script;
  }

  /** The box closes by itself when the signal aborts. */
  async showMessageBox(
    options: MessageBoxOptions,
    parent?: ShellWindow,
    signal?: AbortSignal,
  ): Promise<{ response: number }> {
    if (this.script) return { response: scripted("message", this.script.message)(options) };
    const buttons = options.buttons?.length ? options.buttons : ["OK"];
    const closed = options.cancelId ?? buttons.length - 1;
    const zenity = this.findZenity();
    if (zenity) {
      const label = (await run(zenity, messageArguments(options, buttons), signal)).trimEnd();
      return { response: buttons.includes(label) ? buttons.indexOf(label) : closed };
    }
    const answer = await this.prompt({ kind: "message", options, buttons }, parent, signal);
    return { response: typeof answer === "number" && buttons[answer] !== undefined ? answer : closed };
  }

  async showErrorBox(title: string, message: string, parent?: ShellWindow): Promise<void> {
    await this.showMessageBox({ type: "error", title, message }, parent);
  }

  async showSaveDialog(
    options: FileDialogOptions,
    parent?: ShellWindow,
  ): Promise<{ canceled: boolean; filePath?: string }> {
    const [filePath] = this.script
      ? [scripted("save", this.script.save)(options)]
      : await this.chooseFiles("save", options, parent);
    return filePath === undefined ? { canceled: true } : { canceled: false, filePath };
  }

  async showOpenDialog(
    options: OpenDialogOptions,
    parent?: ShellWindow,
  ): Promise<{ canceled: boolean; filePaths: string[] }> {
    const filePaths = this.script
      ? [...scripted("open", this.script.open)(options)]
      : await this.chooseFiles("open", options, parent);
    return { canceled: filePaths.length === 0, filePaths };
  }

  private async chooseFiles(
    kind: "save" | "open",
    options: OpenDialogOptions,
    parent?: ShellWindow,
  ): Promise<string[]> {
    const path = resolve(homedir(), options.defaultPath ?? "");
    const zenity = this.findZenity();
    if (zenity) return (await run(zenity, fileArguments(kind, options, path))).split("\n").filter(Boolean);
    const isFolder = options.defaultPath === undefined || (kind === "open" && !basename(path).includes("."));
    const place = isFolder ? { folder: path, name: "" } : { folder: dirname(path), name: basename(path) };
    const answer = await this.prompt({ kind, options, ...place }, parent);
    return Array.isArray(answer) ? answer.map(String).filter(isAbsolute) : [];
  }

  private findZenity(): string | undefined {
    const hasDesktop = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
    if (process.platform !== "linux" || !hasDesktop || this.app.isHeadless) return undefined;
    return (process.env.PATH ?? "")
      .split(delimiter)
      .map((folder) => join(folder, "zenity"))
      .find(existsSync);
  }

  /** Shows a prompt page; `undefined` when it was closed without an answer. */
  private async prompt(prompt: Prompt, parent?: ShellWindow, signal?: AbortSignal): Promise<unknown> {
    const { server } = this.app;
    const size = prompt.kind === "message" ? { width: 520, height: 260 } : { width: 640, height: 520 };
    const around = parent && !parent.isClosed ? await parent.getBounds() : undefined;
    const place = around && {
      left: Math.round(around.left + (around.width - size.width) / 2),
      top: Math.round(around.top + (around.height - size.height) / 2),
    };
    const window = await this.app.openWindow({
      title: prompt.options.title ?? "",
      bounds: { ...size, ...place },
      bridge: {
        _shellPrompt: {
          prompt: { kind: "value", value: prompt },
          theme: { kind: "value", value: this.theme },
          answer: { kind: "send", channel: "answer" },
          list: { kind: "invoke", channel: "list" },
        },
      },
    });
    const answered = new Promise<unknown>((settle) => {
      window.messages.on("answer", settle);
      window.onClosed.addOnce(() => settle(undefined));
      signal?.addEventListener("abort", () => settle(undefined));
      if (signal?.aborted) settle(undefined);
    });
    window.messages.handle("list", (folder) => listFolder(String(folder)));
    server.handle("/-shell/prompt", promptPage);
    try {
      // Closing the window while it loads is an answer, too.
      return await Promise.race([answered, window.load(`${server.origin}/-shell/prompt`).then(() => answered)]);
    } finally {
      await window.destroy();
    }
  }
}

function scripted<Answer>(kind: string, answer: Answer | undefined): Answer {
  if (answer === undefined) throw new Error(`The dialog script has no answer for a ${kind} dialog`);
  return answer;
}

async function listFolder(path: string): Promise<{ folder: string; parent: string; entries: [string, boolean][] }> {
  const folder = resolve(path);
  const entries = (await readdir(folder, { withFileTypes: true }))
    .filter(({ name }) => !name.startsWith("."))
    .map((entry): [string, boolean] => [entry.name, entry.isDirectory()])
    .sort(([a, isFolderA], [b, isFolderB]) => Number(isFolderB) - Number(isFolderA) || a.localeCompare(b));
  return { folder, parent: dirname(folder), entries };
}

function messageArguments(options: MessageBoxOptions, buttons: readonly string[]): string[] {
  const texts = [
    "--no-markup",
    `--title=${options.title ?? ""}`,
    `--text=${[options.message, options.detail].filter(Boolean).join("\n\n")}`,
  ];
  if (buttons.length === 1) {
    const kind = options.type === "error" || options.type === "warning" ? options.type : "info";
    return [`--${kind}`, `--ok-label=${buttons[0]}`, ...texts];
  }
  // Without the program's own buttons, which tell less than a label of ours.
  return ["--question", "--switch", ...texts, ...buttons.map((button) => `--extra-button=${button}`)];
}

function fileArguments(kind: "save" | "open", options: OpenDialogOptions, path: string): string[] {
  return [
    "--file-selection",
    "--separator=\n",
    `--title=${options.title ?? ""}`,
    `--filename=${path}`,
    ...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
    ...(options.folders ? ["--directory"] : []),
    ...(options.multiple ? ["--multiple"] : []),
    ...(options.filters ?? []).map(
      ({ name, extensions }) => `--file-filter=${name} | ${extensions.map((extension) => `*.${extension}`).join(" ")}`,
    ),
  ];
}

/**
 * Returns what a program writes until it ends, or the signal ends it. A dialog that was cancelled writes nothing and fails,
 * which is a result too.
 */
function run(program: string, args: readonly string[], signal?: AbortSignal): Promise<string> {
  return new Promise((settle, reject) => {
    const child = spawn(program, args, { stdio: ["ignore", "pipe", "ignore"] });
    const end = () => void child.kill();
    signal?.addEventListener("abort", end);
    if (signal?.aborted) end();
    let output = "";
    child.stdout.on("data", (text: Buffer) => {
      output += text;
    });
    child.once("error", reject).once("close", () => settle(output));
  });
}
