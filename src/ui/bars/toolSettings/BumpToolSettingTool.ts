import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

/** Changes a setting of the active tool to its next value: the first one, or that of a number. */
export class BumpToolSetting extends Tool {
  static override toolId = "BumpToolSetting";
  static override maxArgs = 1;

  override async run(settingIndex?: string): Promise<boolean> {
    const index = settingIndex === undefined ? undefined : Number.parseInt(settingIndex, 10);
    if (Number.isNaN(index)) return false;
    await VarnixApp.toolAdmin.bumpToolSetting(index);
    return true;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    return this.run(args[0]);
  }
}
