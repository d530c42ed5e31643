/*
 * Changes how views are drawn, mostly for the selected one: tile boxes and sizes, model
 * references, highlighting, camera and units. In each tool that takes text, `parseAndRun` turns it
 * into values and hands them to `run`, which other code can call directly. An undefined value
 * often has a meaning of its own, such as to flip, to reset or to leave alone, so parsing has to
 * keep it apart from input that makes no sense. Tools also differ in their answer when there is no
 * view or the text is wrong: some return false, others true without changing anything.
 */
import { QoDuration } from "#core/time/QoDuration.ts";
import { parseArgs, parseNumber, parseToggle } from "#features/developer/keyin/arguments.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ModelSubCategoryHiliteMode } from "#frontend/connection/HiliteSet.ts";
import { FlashMode, FlashSettings } from "#frontend/render/FlashSettings.ts";
import { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { TileTreeReferenceKind } from "#frontend/view/SpatialViewState.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

/**
 * Keys are in lower case to match the lowered input, so "Sphere" finds its entry.
 */
const tileVolumes = new Map(Object.entries(TileBoundingBoxes).map(([name, boxes]) => [name.toLowerCase(), boxes]));

/** Draws boxes of tiles, by the name of their kind such as "content"; without one it begins or ends with "volume". */
export class ShowTileVolumesTool extends Tool {
  static override readonly toolId = "ShowTileVolumes";
  static override readonly maxArgs = 1;

  override async run(boxes?: TileBoundingBoxes): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    const { None, Volume } = TileBoundingBoxes;
    // `??` lets `None` through as a choice although it is 0. Without a choice, `None` becomes
    // `Volume` and any other kind becomes `None`, so boxes of every kind can be ended this way.
    if (viewport) viewport.debugBoundingBoxes = boxes ?? (viewport.debugBoundingBoxes === None ? Volume : None);
    return true;
  }

  override async parseAndRun(name?: string): Promise<boolean> {
    if (name === undefined) return this.run();
    const boxes = tileVolumes.get(name.toLowerCase());
    // An unknown name changes nothing and still counts as success. The comparison with undefined
    // matters because `None` is falsy.
    return boxes === undefined || this.run(boxes);
  }
}

/**
 * All in lower case, since the input is lowered before it is compared with them.
 */
const treeKinds: readonly TileTreeReferenceKind[] = ["all", "animated", "primary", "section"];

/**
 * Leaves models out of the picture or shows them again: "all on", "animated off 0x1c,0x1e", or by the indices of their
 * references, "0,1".
 */
export class ToggleTileTreeReferencesTool extends Tool {
  static override readonly toolId = "ToggleTileTreeReferences";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 3;

  override async run(
    which?: TileTreeReferenceKind | readonly number[],
    enable?: boolean,
    modelIds?: readonly string[],
  ): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    if (!which || !viewport?.view.isSpatialView()) return false;
    // The view keeps what is deactivated, the reverse of `enable`. Undefined stays undefined,
    // which has the view flip the present state.
    const isDeactivated = enable === undefined ? undefined : !enable;
    // Without ids this stays undefined, which puts no limit on the models; an empty set would not
    // say the same.
    const ids = modelIds && new Set(modelIds);
    viewport.view.setTileTreeReferencesDeactivated(ids, isDeactivated, which);
    viewport.invalidateScene();
    return true;
  }

  override async parseAndRun(choice: string, second?: string, third?: string): Promise<boolean> {
    const name = choice.toLowerCase();
    const indices = name.split(",").map((text) => Number.parseInt(text, 10));
    const known = indices.filter((index) => !Number.isNaN(index));
    // A kind goes before indices. Texts that aren't numbers are dropped, so "0,x" gives [0]; if
    // nothing is left, `which` is undefined and `run` refuses.
    const which = treeKinds.find((kind) => kind === name) ?? (known.length > 0 ? known : undefined);
    const enable = parseToggle(second);
    // `parseToggle` gives back a string for what is no toggle, and that is then taken as the ids:
    // "primary 0x1d" flips that model, while "primary off 0x1d" has the ids in third place.
    const [state, ids] = typeof enable === "string" ? [undefined, enable] : [enable, third];
    // Ids are compared as text, so "0x1D" has to become "0x1d".
    return this.run(which, state, ids?.toLowerCase().split(","));
  }
}

/** Stretches the view: the number says how much wider than high things are drawn. */
export class SetAspectRatioSkewTool extends Tool {
  static override readonly toolId = "SetAspectRatioSkew";
  static override readonly maxArgs = 1;

  override async run(skew = 1): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    viewport?.view.setAspectRatioSkew(skew);
    // The skew is set on the view, and the viewport takes it over here.
    viewport?.synchWithView();
    return true;
  }

  override async parseAndRun(text = "1"): Promise<boolean> {
    const skew = parseNumber(text);
    // Text that is no number is refused before `run`, whose default of 1 would otherwise undo the
    // present skew.
    return skew !== undefined && this.run(skew);
  }
}

const hiliteModes: readonly ModelSubCategoryHiliteMode[] = ["union", "intersection"];

/** Whether models and sub-categories that stand out do so each ("union"), or only where both meet ("intersection"). */
export class ChangeHiliteModeTool extends Tool {
  static override readonly toolId = "ChangeHiliteMode";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(mode?: ModelSubCategoryHiliteMode): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    // The mode is held by `viewport.varnix` and not by the viewport, so it isn't bound to this one
    // view.
    if (viewport && mode) viewport.varnix.hilited.modelSubCategoryMode = mode;
    return viewport !== undefined;
  }

  override async parseAndRun(name: string): Promise<boolean> {
    // Case matters here. An unknown name arrives as undefined, which leaves the mode as it is and
    // succeeds if there is a view.
    return this.run(hiliteModes.find((mode) => mode === name));
  }
}

/** "default", or some of: intensity=0.5 mode=brighten|hilite duration=0.25. */
export class ChangeFlashSettingsTool extends Tool {
  static override readonly toolId = "ChangeFlashSettings";
  static override readonly maxArgs = 3;

  override async run(settings?: FlashSettings): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    if (viewport && settings) viewport.flashSettings = settings;
    return true;
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    // The changes are made to the settings of a viewport, so without one there is nothing to start
    // from.
    if (!viewport) return true;
    if (texts.length === 1 && texts[0].toLowerCase() === "default") return this.run(new FlashSettings());
    const args = parseArgs(texts);
    const [maxIntensity, mode, duration] = [args.getFloat("i"), args.get("m"), args.getFloat("d")];
    // Only the first letter counts, so "h", "hilite" and "Hilite" are the same.
    const litMode = { b: FlashMode.Brighten, h: FlashMode.Hilite }[mode?.charAt(0).toLowerCase() ?? ""];
    // Compared with undefined because `FlashMode.Hilite` is 0. A wrong mode refuses the key-in as
    // a whole, so in "i=1 m=z" the intensity isn't applied either.
    if (mode && litMode === undefined) return false;
    // Holds just what was given, since spreading false adds nothing. After "i=0.5", "mode=h dur=2"
    // therefore keeps the intensity of 0.5.
    const changes = {
      ...(maxIntensity !== undefined && { maxIntensity }),
      ...(litMode !== undefined && { litMode }),
      ...(duration !== undefined && { duration: QoDuration.fromSeconds(duration) }),
    };
    return this.run(viewport.flashSettings.clone(changes));
  }
}

/** How many times coarser than usual tiles may be, in all views without a modifier of their own. */
export class DefaultTileSizeModifierTool extends Tool {
  static override readonly toolId = "DefaultTileSizeMod";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(modifier?: number): Promise<boolean> {
    // Zero, negative numbers, NaN and infinity are passed over in silence, and the tool still
    // succeeds.
    if (modifier !== undefined && modifier > 0 && Number.isFinite(modifier)) {
      VarnixApp.tileAdmin.defaultTileSizeModifier = modifier;
      // The default can matter to any viewport, so all their scenes are built again.
      VarnixApp.viewManager.invalidateViewportScenes();
    }
    return true;
  }

  override async parseAndRun(text: string): Promise<boolean> {
    return this.run(parseNumber(text));
  }
}

/** Like `DefaultTileSizeModifierTool`, for the selected view; "reset" has that go by the default again. */
export class ViewportTileSizeModifierTool extends Tool {
  static override readonly toolId = "ViewportTileSizeMod";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(modifier?: number): Promise<boolean> {
    VarnixApp.viewManager.selectedView?.setTileSizeModifier(modifier);
    return true;
  }

  override async parseAndRun(text: string): Promise<boolean> {
    // Undefined means reset to `run`, so text that is no number is sent as NaN instead. "much"
    // thus leaves a modifier of 2 in place, where undefined would drop it.
    return this.run(text.toLowerCase() === "reset" ? undefined : (parseNumber(text) ?? Number.NaN));
  }
}

/** Adds a reality model to the selected view, by the address of its tileset. */
export class ViewportAddRealityModel extends Tool {
  static override readonly toolId = "ViewportAddRealityModel";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;
  /** Addresses may hold keys. */
  static override readonly takesSecrets = true;

  override async run(tilesetUrl?: string): Promise<boolean> {
    // The address is passed on as it is, and the answer is true even if there is no view to add it
    // to.
    if (tilesetUrl) VarnixApp.viewManager.selectedView?.displayStyle.attachRealityModel({ tilesetUrl });
    return true;
  }
}

/** lens=60 is the angle of view in degrees, distance=20 that of the focus from the eye in metres. */
export class ChangeCameraTool extends Tool {
  static override readonly toolId = "ChangeCamera";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  override async run(lensAngle?: Angle, focusDistance?: number): Promise<boolean> {
    const viewport = VarnixApp.viewManager.selectedView;
    if (!viewport?.view.is3d()) return false;
    // Works on clones, so any refusal below leaves the view on the screen as it was.
    const view = viewport.view.clone() as CameraViewState;
    const camera = view.camera.clone();
    if (lensAngle) camera.setLensAngle(lensAngle);
    if (focusDistance !== undefined) camera.setFocusDistance(focusDistance);
    // The lens has to be valid in any case, the focus just when a distance was given.
    if (!camera.isLensValid || (focusDistance !== undefined && !camera.isFocusValid)) return false;
    if (view.isCameraOn) {
      // The volume goes with the camera.
      const { eye, focusDist, lens } = camera;
      // The z vector of a view points towards the viewer, so the target lies against it: from an
      // eye at z = 20 looking straight down with a focus distance of 20, the target is at z = 0.
      const targetPoint = eye.plusScaled(view.getZVector(), -focusDist);
      const status = view.lookAt({ eyePoint: eye, targetPoint, upVector: view.getYVector(), lensAngle: lens });
      if (status !== ViewStatus.Success) return false;
    } else view.camera.setFrom(camera);
    viewport.changeView(view);
    return true;
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    const args = parseArgs(texts);
    const [degrees, distance] = [args.getFloat("l"), args.getFloat("d")];
    // Catches words without a known key, such as "wide", which would otherwise change nothing and
    // succeed.
    if (degrees === undefined && distance === undefined) return false;
    return this.run(degrees === undefined ? undefined : Angle.createDegrees(degrees), distance);
  }
}

/**
 * Sets the milliseconds between frames that are drawn without a request. Anything but a positive number turns these frames
 * off.
 */
export class AnimationIntervalTool extends Tool {
  static override readonly toolId = "AnimationInterval";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(milliseconds?: number): Promise<boolean> {
    // NaN is not greater than 0, so text such as "never" ends up as undefined like zero and
    // negative numbers do.
    VarnixApp.animationInterval =
      milliseconds !== undefined && milliseconds > 0 ? QoDuration.fromMilliseconds(milliseconds) : undefined;
    return true;
  }

  override async parseAndRun(text: string): Promise<boolean> {
    // Reads whole milliseconds from the start of the text: "12.7" gives 12.
    return this.run(Number.parseInt(text, 10));
  }
}

/** On for metric units, off for imperial ones. */
export class ChangeUnitsTool extends Tool {
  static override readonly toolId = "ChangeUnits";
  static override readonly maxArgs = 1;

  override async run(useMetric?: boolean): Promise<boolean> {
    const { quantityFormatter, toolAdmin } = VarnixApp;
    // `??` applies to the whole comparison after it, so without an argument metric becomes
    // imperial and the other way round.
    const system = (useMetric ?? quantityFormatter.activeUnitSystem !== "metric") ? "metric" : "imperial";
    // Returns early so that the tool in use isn't replaced when the units stay the same.
    if (system === quantityFormatter.activeUnitSystem) return true;
    await quantityFormatter.setActiveUnitSystem(system);
    // Starts after the new units are in place, so the tool begins with them.
    await toolAdmin.startDefaultTool();
    return true;
  }

  override async parseAndRun(text?: string): Promise<boolean> {
    const useMetric = parseToggle(text);
    // A string means that the text was no toggle; that changes nothing and counts as success.
    return typeof useMetric === "string" || this.run(useMetric);
  }
}
