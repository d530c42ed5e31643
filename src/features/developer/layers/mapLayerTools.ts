/*
 * Key-in tools that change the map of the selected view: its layers, its base and its terrain.
 * Where texts are taken, parseAndRun turns them into values for run, which passes a callback to
 * MapTool.change; that finds the view, applies the callback and asks for a new render plan. Layers
 * are addressed by their index among those that are no overlays; only detaching reaches the
 * overlays too. For layers and terrain parseAndRun resolves to true even if nothing changed, while
 * the tools for the base pass a false on.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { parseBoolean, parseInteger, parseNumber, parseToggle } from "#features/developer/keyin/arguments.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** Key-ins mean the lowest layer unless they say which. `undefined` for anything that isn't an index. */
function parseLayerIndex(argument = "0"): number | undefined {
  return parseInteger(argument);
}

/**
 * Both ends count: 0 and 1 pass, while -0.1, 1.2 and NaN don't. As a type guard it also rules out
 * undefined for the caller.
 */
function isFraction(value: number | undefined): value is number {
  return value !== undefined && value >= 0 && value <= 1;
}

/** Changes the map of the selected view, if that shows space. Resolves to whether it does. */
abstract class MapTool extends Tool {
  /**
   * The callback runs only for a spatial view. Just an explicit false from it means that nothing
   * was done; a callback that returns nothing counts as a success. The render plan is invalidated
   * last, and not at all after a false.
   */
  protected change(change: (viewport: ScreenViewport) => boolean | undefined): boolean {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView?.view.isSpatialView() || change(selectedView) === false) return false;
    selectedView.invalidateRenderPlan();
    return true;
  }
}

/**
 * Extends Tool directly and not MapTool, so it also works on a selected view that isn't spatial.
 */
export class DetachMapLayersTool extends Tool {
  static override readonly toolId = "DetachMapLayersTool";

  override async run(): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    // One call reaches either the overlays or the other layers, hence the two rounds.
    for (const isOverlay of [true, false]) selectedView.displayStyle.detachMapLayerByIndex({ index: -1, isOverlay });
    selectedView.invalidateRenderPlan();
    return true;
  }
}

export class MapLayerVisibilityTool extends MapTool {
  static override readonly toolId = "SetMapLayerVisibility";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  override async run(index: number, enable?: boolean): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      const place = { index, isOverlay: false };
      const layer = displayStyle.mapLayerAtIndex(place);
      // No layer has this index, so false keeps change from invalidating the render plan for
      // nothing.
      if (!layer) return false;
      // Without enable the layer flips: a visible one gets false. An enable of false is kept, as
      // ?? gives way only to null and undefined.
      displayStyle.changeMapLayerProps({ visible: enable ?? !layer.visible }, place);
    });
  }

  override async parseAndRun(toggle: string, layer?: string): Promise<boolean> {
    const enable = parseToggle(toggle);
    const index = parseLayerIndex(layer);
    // A string from parseToggle stands for a text that is no toggle. An undefined is let through
    // on purpose, since run then flips the layer.
    if (typeof enable !== "string" && index !== undefined) await this.run(index, enable);
    return true;
  }
}

export class ReorderMapLayers extends MapTool {
  static override readonly toolId = "ReorderMapLayers";
  static override readonly maxArgs = 2;

  /** The lowest layer goes to the top by default. */
  override async run(from = 0, to?: number): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      // The default target is the number of layers, not the last index: with three layers, 0 moves
      // to 3.
      displayStyle.moveMapLayerToIndex(from, to ?? displayStyle.getMapLayers(false).length, false);
    });
  }

  override async parseAndRun(from?: string, to?: string): Promise<boolean> {
    // No check is needed here: an undefined from parseInteger makes run use its own defaults.
    await this.run(parseInteger(from), parseInteger(to));
    return true;
  }
}

export class MapLayerTransparencyTool extends MapTool {
  static override readonly toolId = "SetMapLayerTransparency";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  override async run(index: number, transparency: number): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      displayStyle.changeMapLayerProps({ transparency }, { index, isOverlay: false });
    });
  }

  override async parseAndRun(value: string, layer?: string): Promise<boolean> {
    const transparency = parseNumber(value);
    const index = parseLayerIndex(layer);
    // A value out of range is dropped, not clamped: "1.5" leaves the layer as it was.
    if (isFraction(transparency) && index !== undefined) await this.run(index, transparency);
    return true;
  }
}

/** Shows or hides all that a layer is made of. */
export class MapLayerSubLayerVisibilityTool extends MapTool {
  static override readonly toolId = "SetMapSubLayerVisibility";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  override async run(index: number, visible: boolean): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      // The -1 takes the place of a sub-layer's id and means all of them, which is why the tool
      // asks for no id.
      displayStyle.changeMapSubLayerProps({ visible }, -1, { index, isOverlay: false });
    });
  }

  override async parseAndRun(word: string, layer?: string): Promise<boolean> {
    const visible = parseBoolean(word);
    const index = parseLayerIndex(layer);
    // Unlike the visibility of a whole layer, this can't be flipped, so a word that is neither yes
    // nor no ends here.
    if (visible !== undefined && index !== undefined) await this.run(index, visible);
    return true;
  }
}

export class MapLayerZoomTool extends MapTool {
  static override readonly toolId = "MapLayerZoom";
  static override readonly maxArgs = 1;

  override async run(index: number): Promise<boolean> {
    return this.change((viewport) => {
      // Not awaited, because change takes a synchronous callback: run may resolve before the view
      // has got there. The catch keeps a later failure from becoming an unhandled rejection.
      viewport.viewMapLayerRange({ index, isOverlay: false }, viewport).catch(UnexpectedErrors.handle);
    });
  }

  override async parseAndRun(layer?: string): Promise<boolean> {
    const index = parseLayerIndex(layer);
    if (index !== undefined) await this.run(index);
    return true;
  }
}

export class ToggleTerrainTool extends MapTool {
  static override readonly toolId = "ToggleTerrain";
  static override readonly maxArgs = 1;

  override async run(enable?: boolean): Promise<boolean> {
    return this.change((viewport) => {
      const { applyTerrain } = viewport.displayStyle.backgroundMapSettings;
      // Without enable, terrain that is on goes off and the other way round.
      viewport.changeBackgroundMapProps({ applyTerrain: enable ?? !applyTerrain });
    });
  }

  override async parseAndRun(toggle?: string): Promise<boolean> {
    const enable = parseToggle(toggle);
    if (typeof enable !== "string") await this.run(enable);
    return true;
  }
}

export class MapBaseTransparencyTool extends MapTool {
  static override readonly toolId = "SetMapBaseTransparencyTool";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(transparency: number): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      displayStyle.changeBaseMapTransparency(transparency);
    });
  }

  override async parseAndRun(value: string): Promise<boolean> {
    const transparency = parseNumber(value);
    // Resolves to false for a text that is no fraction, without calling run.
    return isFraction(transparency) && this.run(transparency);
  }
}

export class MapBaseVisibilityTool extends MapTool {
  static override readonly toolId = "SetMapBaseVisibilityTool";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(visible: boolean): Promise<boolean> {
    return this.change(({ displayStyle }) => {
      const base = displayStyle.backgroundMapBase;
      // The base can be a plain colour, which has no visibility to set; that counts as nothing
      // done.
      if (base instanceof ColorDef) return false;
      // The base is replaced by a changed copy rather than altered in place, so the assignment is
      // what brings the change to the style.
      displayStyle.backgroundMapBase = base.clone({ visible });
    });
  }

  override async parseAndRun(argument: string): Promise<boolean> {
    const visible = parseBoolean(argument);
    return visible !== undefined && this.run(visible);
  }
}
