import { parseToggle } from "#features/developer/keyin/arguments.ts";
import { DisplayStyleTool } from "#features/developer/keyin/DisplayStyleTool.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** A display style tool that takes "on", "off" or nothing, for the other way round. */
abstract class StyleToggleTool extends DisplayStyleTool {
  static override readonly maxArgs = 1;
  protected enable?: boolean;

  protected override async parse([argument]: readonly string[]): Promise<boolean> {
    const enable = parseToggle(argument);
    if (typeof enable === "string") return false;
    this.enable = enable;
    return true;
  }
}

export class ToggleWiremeshTool extends StyleToggleTool {
  static override readonly toolId = "ToggleWiremesh";

  protected override async execute(viewport: Viewport): Promise<boolean> {
    const { viewFlags } = viewport;
    viewport.viewFlags = viewFlags.with("wiremesh", this.enable ?? !viewFlags.wiremesh);
    return true;
  }
}
