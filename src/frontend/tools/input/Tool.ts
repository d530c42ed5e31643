// biome-ignore-all lint/complexity/noThisInStatic: each class of tools has its own id and texts
import { ToolServices } from "./ToolServices.ts";

/** A class of tools. Key-ins make tools without arguments. */
export type ToolType = (new (...args: never[]) => Tool) & Omit<typeof Tool, "prototype">;

/**
 * A command that people start by a button, a key-in or a shortcut. A new one is made for each run. This kind does its
 * work in `run`; the others stay and take input.
 */
export class Tool {
  /** Names the class. Classes without one aren't registered. */
  static toolId = "";
  static iconSpec = "";
  /** The namespace of the tool's texts, which are below "tools" and its id. */
  static namespace?: string;
  /** How many arguments a key-in gives. */
  static minArgs = 0;
  /** `undefined` for any number. */
  static maxArgs: number | undefined = 0;
  /** Whether arguments may be passwords or keys: nobody may keep them. */
  static takesSecrets = false;

  /** What people type to start the tool. */
  static get keyin(): string {
    return this.findText("keyin") ?? this.toolId;
  }

  static get englishKeyin(): string {
    const { namespace, toolId } = this;
    if (namespace === undefined) return toolId;
    return ToolServices.localization.getEnglishString(namespace, `tools.${toolId}.keyin`, { defaultValue: toolId });
  }

  /** The name on buttons. */
  static get flyover(): string {
    return this.findText("flyover") ?? this.keyin;
  }

  static get description(): string {
    return this.findText("description") ?? this.flyover;
  }

  /** Returns another text of the tool, such as a prompt. */
  static translate(key: string): string {
    return this.findText(key) ?? key;
  }

  private static findText(name: string): string | undefined {
    if (this.namespace === undefined) return undefined;
    const path = `tools.${this.toolId}.${name}`;
    const text = ToolServices.localization.getLocalizedString(`${this.namespace}:${path}`, { defaultValue: "" });
    return text === "" || text === path ? undefined : text;
  }

  static register(namespace?: string): void {
    ToolServices.tools.register(this, namespace);
  }

  get toolClass(): ToolType {
    return this.constructor as ToolType;
  }

  get toolId(): string {
    return this.toolClass.toolId;
  }

  get iconSpec(): string {
    return this.toolClass.iconSpec;
  }

  get keyin(): string {
    return this.toolClass.keyin;
  }

  get flyover(): string {
    return this.toolClass.flyover;
  }

  get description(): string {
    return this.toolClass.description;
  }

  /** Does the work, or begins to take input. Resolves to whether it did. */
  async run(..._args: unknown[]): Promise<boolean> {
    return true;
  }

  /** Runs the tool with the arguments of a key-in. */
  async parseAndRun(...args: string[]): Promise<boolean> {
    return this.run(...args);
  }
}
