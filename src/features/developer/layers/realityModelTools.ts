/*
 * Key-in tools that attach reality models to the selected view, detach them and copy their
 * records. Each run resolves to false when no view is selected. The two that attach end in
 * attachRealityModel with a tilesetUrl, one taken from typed JSON and one built from an asset id.
 * Saving and detaching go through the models in contextRealityModels, while the buildings have a
 * way of their own in setOSMBuildingDisplay.
 */
import type { ContextRealityModelProps } from "#common/display/ContextRealityModels.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { parseInteger, parseNumber, parseToggle } from "#features/developer/keyin/arguments.ts";
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { hideSecrets, tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getOrreryAssetUrl } from "#frontend/maps/reality/OrreryIonAssetProvider.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

/** Shows a reality model, by its JSON record. */
export class AttachRealityModelTool extends Tool {
  static override readonly toolId = "AttachRealityModelTool";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;
  // Addresses may hold keys.
  static override readonly takesSecrets = true;

  override async run(props?: Partial<ContextRealityModelProps> | null): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    const tilesetUrl = props?.tilesetUrl;
    // The props come from parsed JSON and can be anything in spite of their type: null, 5 and
    // {"tilesetUrl":5} all end here with a message.
    if (typeof tilesetUrl !== "string") {
      tellError(translate("messages.invalidRealityModel", { props: JSON.stringify(props) }));
      return false;
    }
    // tilesetUrl is given again after the spread because only the checked constant is known to be
    // a string; in props it is optional.
    selectedView.displayStyle.attachRealityModel({ ...props, tilesetUrl });
    // The model gets the full address, but the message passes it through hideSecrets first, as it
    // may hold a key.
    tell(translate("messages.realityModelAttached", { tilesetUrl: hideSecrets(tilesetUrl) }));
    return true;
  }

  override async parseAndRun(json: string): Promise<boolean> {
    // A text that isn't JSON makes JSON.parse throw, so the promise is rejected before run is
    // called.
    return this.run(JSON.parse(json));
  }
}

/** Copies the JSON records of reality models, of all without a name. */
export class SaveRealityModelTool extends Tool {
  static override readonly toolId = "SaveRealityModelTool";
  static override readonly maxArgs = 1;

  override async run(name?: string): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    for (const model of selectedView.displayStyle.settings.contextRealityModels.models) {
      // Names are compared exactly, with their case. Several models may share one, so the loop
      // goes on after a match.
      if (name !== undefined && model.name !== name) continue;
      await copyStringToClipboard(JSON.stringify(model.toJSON()));
      tell(translate("messages.realityModelCopied", { name: model.name }));
    }
    return true;
  }
}

export class DetachRealityModelTool extends Tool {
  static override readonly toolId = "ViewportDetachRealityModel";
  static override readonly maxArgs = 1;

  /** A negative index means all. */
  override async run(index = -1): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    const { contextRealityModels } = selectedView.displayStyle.settings;
    const { models } = contextRealityModels;
    // Both branches give a new array, so deleting in the loop below can't disturb the walk. Of
    // three models, index 1 yields just the second; index 5 yields none.
    const detached = index < 0 ? [...models] : models.slice(index, index + 1);
    for (const model of detached) contextRealityModels.delete(model);
    // Detaching all succeeds even if there was nothing to detach, but a single index has to hit a
    // model.
    return index < 0 || detached.length > 0;
  }

  /**
   * The default is a text because it is parsed like a typed one. A text that is no integer
   * detaches nothing, rather than falling back to all.
   */
  override async parseAndRun(argument = "-1"): Promise<boolean> {
    const index = parseInteger(argument);
    return index !== undefined && this.run(index);
  }
}

export class AttachOrreryAssetTool extends Tool {
  static override readonly toolId = "AttachOrreryAssetTool";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;
  static override readonly takesSecrets = true;

  /** Without a key of its own, the asset is opened with that of the app. */
  override async run(assetId: number, requestKey?: string): Promise<boolean> {
    const { viewManager, tileAdmin } = AppServices;
    if (!viewManager.selectedView) return false;
    // With || rather than ??, a blank requestKey also gives way to the key that tileAdmin holds.
    const tilesetUrl = getOrreryAssetUrl(assetId, requestKey || tileAdmin.orreryIonKey || "");
    viewManager.selectedView.displayStyle.attachRealityModel({ tilesetUrl });
    // Names the asset by its id and leaves out the address, which was made with the key.
    tell(translate("messages.assetAttached", { assetId }));
    return true;
  }

  override async parseAndRun(id: string, requestKey?: string): Promise<boolean> {
    const assetId = parseInteger(id);
    return assetId !== undefined && this.run(assetId, requestKey);
  }
}

/** Shows or hides the buildings of the whole earth. */
export class ToggleOSMBuildingDisplay extends Tool {
  static override readonly toolId = "SetBuildingDisplay";
  static override readonly maxArgs = 2;

  override async run(enable?: boolean, transparency?: number): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    const { displayStyle } = selectedView;
    // Only values strictly between 0 and 1 count. With 0, 1 or 1.5 the buildings are shown without
    // any override of their appearance.
    const isTransparent = transparency !== undefined && transparency > 0 && transparency < 1;
    // Without enable, the buildings go on if the style has no model for them yet, and off if it
    // has one.
    displayStyle.setOSMBuildingDisplay({
      onOff: enable ?? !displayStyle.getOSMBuildingRealityModel(),
      appearanceOverrides: isTransparent ? FeatureAppearance.fromJSON({ transparency }) : undefined,
    });
    return true;
  }

  override async parseAndRun(toggle?: string, transparency?: string): Promise<boolean> {
    const enable = parseToggle(toggle);
    // An unreadable toggle stops the tool, whereas a missing one reaches run as undefined and
    // flips the buildings.
    return typeof enable !== "string" && this.run(enable, parseNumber(transparency));
  }
}
