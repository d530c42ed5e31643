/*
 * Two key-in tools that work on the display style of the viewport DisplayStyleTool hands them. In
 * both, parse keeps what was typed in private fields and execute reads those fields, so parse has
 * to come first. One tool only reads the style and reports it as JSON; the other writes overrides
 * into it.
 */
import type { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { parseInteger } from "#features/developer/keyin/arguments.ts";
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { DisplayStyleTool } from "#features/developer/keyin/DisplayStyleTool.ts";
import { tell, translate } from "#features/developer/keyin/developerTexts.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Shows how a view lays plans over each other; with "c" it also copies that. */
export class DumpPlanProjectionSettingsTool extends DisplayStyleTool {
  static override readonly toolId = "DumpLayerSettings";
  static override readonly maxArgs = 1;
  private copies = false;

  protected override get require3d(): boolean {
    return true;
  }

  protected override async parse([argument]: readonly string[]): Promise<boolean> {
    // "c" and "C" both copy. Another argument is accepted without complaint and the settings are
    // just shown.
    this.copies = argument?.toLowerCase() === "c";
    return true;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    const { planProjectionSettings } = displayStyle.settings as DisplayStyle3dSettings;
    if (!planProjectionSettings) {
      tell(translate("messages.noPlanProjections"));
      return false;
    }
    // Each pair of model id and settings becomes a plain record, so the text reads like
    // [{"modelId":"0x1c","settings":{}}].
    const list = [...planProjectionSettings].map(([modelId, settings]) => ({ modelId, settings: settings.toJSON() }));
    const json = JSON.stringify(list);
    if (this.copies) await copyStringToClipboard(json);
    tell(translate("messages.planProjections"), json);
    return false;
  }
}

/** Sets which sub-categories lie over others in plans; without a priority they have their own again. */
export class OverrideSubCategoryPriorityTool extends DisplayStyleTool {
  static override readonly toolId = "OverrideSubCategoryPriority";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;
  private ids: ReadonlySet<Id64String> = new Set();
  private priority: number | undefined;

  protected override async parse([ids, priority]: readonly string[]): Promise<boolean> {
    // "0x1,0x2,0x1" gives two ids, as the set drops duplicates.
    this.ids = new Set(ids.split(","));
    this.priority = parseInteger(priority);
    return true;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    const { ids, priority } = this;
    for (const id of ids) {
      const before = displayStyle.getSubCategoryOverride(id)?.toJSON();
      // An id with neither an override nor a new priority is skipped, as there is nothing to
      // change. Otherwise the other fields of the override stay, and priority comes after the
      // spread so that it replaces the old one even when it is undefined.
      if (before || priority !== undefined)
        displayStyle.overrideSubCategory(id, SubCategoryOverride.fromJSON({ ...before, priority }));
    }
    return true;
  }
}
