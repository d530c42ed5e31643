import { AppServices } from "#frontend/AppServices.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { parseToggle } from "./arguments.ts";

/** Switches something of the selected view on or off, by "on", "off" or nothing for the other way round. */
export abstract class ViewportToggleTool extends Tool {
  static override readonly minArgs = 0;
  static override readonly maxArgs = 1;

  /** @param enable `undefined` to change it */
  protected abstract toggle(viewport: ScreenViewport, enable?: boolean): Promise<void>;

  override async run(enable?: boolean): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (selectedView) await this.toggle(selectedView, enable);
    return true;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    const enable = parseToggle(args[0]);
    if (typeof enable !== "string") await this.run(enable);
    return true;
  }
}
