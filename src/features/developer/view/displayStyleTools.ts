import type { DisplayStyle3dSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import { SkySphere } from "#common/display/SkyBox.ts";
import { WhiteOnWhiteReversalSettings } from "#common/display/WhiteOnWhiteReversalSettings.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type KeyinArguments, parseArgs, parseToggle } from "#features/developer/keyin/arguments.ts";
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { DisplayStyleTool } from "#features/developer/keyin/DisplayStyleTool.ts";
import { tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import type { DisplayStyle3dState } from "#frontend/view/DisplayStyleState.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Shows or hides the sky. */
export class ToggleSkyboxTool extends DisplayStyleTool {
  static override readonly toolId = "ToggleSkybox";

  protected override get require3d(): boolean {
    return true;
  }

  protected override async parse(): Promise<boolean> {
    return true;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    const { settings } = displayStyle as DisplayStyle3dState;
    settings.environment = settings.environment.withDisplay({ sky: !settings.environment.displaySky });
    return true;
  }
}

/** Shows a picture as the sky: the id of a texture element, or an address. */
export class SkySphereTool extends DisplayStyleTool {
  static override readonly toolId = "SetSkySphere";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;
  private image = "";

  protected override get require3d(): boolean {
    return true;
  }

  protected override async parse([image]: readonly string[]): Promise<boolean> {
    this.image = image;
    return image !== "";
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    if (this.image === "") return false;
    const { settings } = displayStyle as DisplayStyle3dState;
    const sky = new SkySphere(this.image, settings.environment.sky.gradient);
    settings.environment = settings.environment.clone({ displaySky: true, sky });
    return true;
  }
}

/**
 * Shows how the view is drawn as JSON, which `ApplyRenderingStyleTool` takes. Those of all=1 inModel=1 project=1 map=1
 * drawingAids=1 say what else goes into it; copy=1 puts it on the clipboard, and quote=1 makes it one argument of a key-in.
 */
export class SaveRenderingStyleTool extends DisplayStyleTool {
  static override readonly toolId = "SaveRenderingStyle";
  static override readonly maxArgs = 7;
  private args: KeyinArguments = parseArgs([]);

  protected override async parse(args: readonly string[]): Promise<boolean> {
    this.args = parseArgs(args);
    return true;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    const isWanted = (name: string) => this.args.getBoolean(name) === true;
    const overrides = displayStyle.settings.toOverrides({
      includeAll: isWanted("a"),
      includeVarnixSpecific: isWanted("i"),
      includeDaxelSpecific: isWanted("p"),
      includeBackgroundMap: isWanted("m"),
      includeDrawingAids: isWanted("d"),
    });
    const json = JSON.stringify(overrides);
    const text = isWanted("q") ? `"${json.replaceAll('"', '""')}"` : json;
    tell(translate("messages.styleSaved"), text);
    if (isWanted("c")) await copyStringToClipboard(text);
    return false;
  }
}

/** Applies a display style given as JSON to the view. What the JSON leaves out stays as it is. */
export class ApplyRenderingStyleTool extends DisplayStyleTool {
  static override readonly toolId = "ApplyRenderingStyle";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;
  private overrides: DisplayStyle3dSettingsProps = {};

  protected override async parse([text]: readonly string[]): Promise<boolean> {
    const overrides = parseObject(text);
    if (overrides) this.overrides = overrides;
    else tellError(translate("messages.invalidJson"));
    return overrides !== undefined;
  }

  protected override async execute(viewport: Viewport): Promise<boolean> {
    viewport.overrideDisplayStyle(this.overrides);
    return false;
  }
}

/**
 * Changes how sub-categories look: ids=0x1c,0x1e, then some of color=255 weight=2 priority=1 transparency=0.5 material=0x2f
 * visible=0.
 */
export class OverrideSubCategoryTool extends DisplayStyleTool {
  static override readonly toolId = "OverrideSubCategory";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 7;
  private ids: readonly string[] = [];
  private override = SubCategoryOverride.defaults;

  protected override async parse(texts: readonly string[]): Promise<boolean> {
    const args = parseArgs(texts);
    this.ids = (args.get("i") ?? "").split(",").filter(Id64.isValid);
    const isVisible = args.getBoolean("v");
    this.override = SubCategoryOverride.fromJSON({
      color: args.getInteger("c"),
      weight: args.getInteger("w"),
      priority: args.getInteger("p"),
      transp: args.getFloat("t"),
      material: args.get("m"),
      invisible: isVisible === undefined ? undefined : !isVisible,
    });
    return true;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    for (const id of this.ids) displayStyle.overrideSubCategory(id, this.override);
    return true;
  }
}

/** A tool that takes "on", "off" or nothing, for the other way round. */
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

/** Whether white lines are drawn black on every background, rather than only on a white one. */
export class WoWIgnoreBackgroundTool extends StyleToggleTool {
  static override readonly toolId = "WoWIgnoreBackground";

  protected override async execute({ displayStyle: { settings } }: Viewport): Promise<boolean> {
    const ignoreBackgroundColor = this.enable ?? !settings.whiteOnWhiteReversal.ignoreBackgroundColor;
    settings.whiteOnWhiteReversal = WhiteOnWhiteReversalSettings.fromJSON({ ignoreBackgroundColor });
    return true;
  }
}

/** Draws the triangles of surfaces. */
export class ToggleWiremeshTool extends StyleToggleTool {
  static override readonly toolId = "ToggleWiremesh";

  protected override async execute(viewport: Viewport): Promise<boolean> {
    const { viewFlags } = viewport;
    viewport.viewFlags = viewFlags.with("wiremesh", this.enable ?? !viewFlags.wiremesh);
    return true;
  }
}

/** Changes the background to a CSS colour, such as "steelblue" or "#00AEEF". */
export class ChangeBackgroundColorTool extends DisplayStyleTool {
  static override readonly toolId = "ChangeBackgroundColor";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;
  private color: ColorDef | undefined;

  protected override async parse([text]: readonly string[]): Promise<boolean> {
    try {
      this.color = ColorDef.fromString(text);
    } catch (error) {
      tellError(Logger.getExceptionMessage(error));
    }
    return this.color !== undefined;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    if (this.color) displayStyle.backgroundColor = this.color;
    return this.color !== undefined;
  }
}

/** `undefined` for anything that isn't JSON, or no object. */
function parseObject(text: string): object | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" && value !== null && !Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
