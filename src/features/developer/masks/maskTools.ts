/*
 * Key-in tools that mask the background map or a reality model, and tools that take such masks
 * away. Masks for the map go through maskMap, those for reality models through setRealityModelMask
 * of PlanarMaskBaseTool, on which the picking rests too. MaskTool joins the two ways: kind tells
 * what the picked items mean, targetModelRequired tells what gets masked. The classes derived from
 * it therefore hold little more than an id and a kind. The list at the end is kept by hand, so a
 * new tool has to be added there.
 */
import {
  PlanarClipMaskMode,
  PlanarClipMaskPriority,
  type PlanarClipMaskProps,
  type PlanarClipMaskSettings,
} from "#common/display/PlanarClipMaskSettings.ts";
import { PlanarMaskBaseTool, parseMaskLook } from "#features/developer/keyin/PlanarMaskBaseTool.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { Tool, type ToolType } from "#frontend/tools/input/Tool.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** What a new mask doesn't keep of the last one. */
const noMask: { readonly [K in keyof PlanarClipMaskProps]: PlanarClipMaskProps[K] | undefined } = {
  priority: undefined,
  invert: false,
  modelIds: undefined,
  subCategoryIds: undefined,
  elementIds: undefined,
};

/** Masks the map of a view, the selected one unless given. Returns whether there is one. */
function maskMap(mask: PlanarClipMaskProps, viewport: Viewport | undefined = AppServices.viewManager.selectedView) {
  // noMask comes first, so what the new mask lacks is overwritten with undefined instead of being
  // left from the last one. After a mask by elements, one by priority thus has no elementIds.
  viewport?.changeBackgroundMapProps({ planarClipMask: { ...noMask, ...mask } });
  viewport?.invalidateRenderPlan();
  return viewport !== undefined;
}

/** Cuts out the map below and above all models; "0.3 on" leaves it a little, and all but that. */
export class SetMapHigherPriorityMasking extends Tool {
  static override readonly toolId = "SetMapHigherPriorityMask";
  static override readonly maxArgs = 2;

  override async run(transparency = 0, invert = false): Promise<boolean> {
    const { BackgroundMap: priority } = PlanarClipMaskPriority;
    return maskMap({ mode: PlanarClipMaskMode.Priority, priority, transparency, invert });
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    // Unusable texts don't stop the tool: "1.5 off" still masks, with transparency 0 and not
    // inverted.
    const { transparency, invert } = parseMaskLook(...texts);
    return this.run(transparency, invert);
  }
}

/** Shows all of the map again. */
export class UnmaskMapTool extends Tool {
  static override readonly toolId = "UnmaskMap";

  override async run(): Promise<boolean> {
    // mode and transparency aren't part of noMask, so both have to be reset here by name.
    return maskMap({ mode: PlanarClipMaskMode.None, transparency: 0, invert: false });
  }
}

/** Says which of the items that people pick mask. */
type MaskKind = "include" | "exclude" | "models" | "subCategories";

/**
 * Including and excluding share a prompt, since elements are picked for both; they differ only in
 * the mask that is made.
 */
const itemPrompts = {
  include: "IdentifyMaskElement",
  exclude: "IdentifyMaskElement",
  models: "IdentifyMaskModel",
  subCategories: "IdentifyMaskSubCategory",
} as const;

/** Masks the map, or a reality model that people pick first. */
abstract class MaskTool extends PlanarMaskBaseTool {
  /**
   * Subclasses set this in a field initialiser, which runs after the constructors of their base
   * classes. Those constructors must not read it.
   */
  protected abstract readonly kind: MaskKind;

  protected override createToolInstance(): PlanarMaskBaseTool {
    // Builds the same concrete class as the running tool, so subclasses needn't override this.
    // Their constructors have to work without arguments.
    return Reflect.construct(this.toolClass, []) as PlanarMaskBaseTool;
  }

  protected override allowSelection(): boolean {
    // Elements are selected, not what they are made of.
    return this.kind !== "subCategories";
  }

  protected override showPrompt(): void {
    const itemPrompt = this._useSelection ? "AcceptSelection" : itemPrompts[this.kind];
    // The reality model is asked for first. Only once it is picked does the prompt turn to the
    // items, or to accepting the selection.
    this.outputPrompt(this.isTargetWanted ? "IdentifyRealityModel" : itemPrompt);
  }

  /**
   * Called when the items are known. A reality model gets the settings as they are, while the map
   * takes them as props, so that maskMap can clear what is left of the last mask.
   */
  protected override applyMask(viewport: Viewport): void {
    const mask = this.createMask();
    if (this.targetModelRequired()) this.setRealityModelMask(viewport, mask);
    else maskMap(mask.toJSON(), viewport);
  }

  private createMask(): PlanarClipMaskSettings {
    if (this.kind === "models") return this.createModelMask();
    // Only "include" and "exclude" are left for the last branch, so kind itself tells
    // createElementMask which of them is meant.
    return this.kind === "subCategories" ? this.createSubCategoryMask() : this.createElementMask(this.kind);
  }
}

export class MaskBackgroundMapByElementTool extends MaskTool {
  static override readonly toolId = "MaskBackgroundMapByElement";
  protected override readonly kind = "include";
}

export class MaskBackgroundMapByExcludedElementTool extends MaskTool {
  static override readonly toolId = "MaskBackgroundMapByExcludedElement";
  protected override readonly kind = "exclude";
}

export class MaskBackgroundMapByModelTool extends MaskTool {
  static override readonly toolId = "MaskBackgroundMapByModel";
  protected override readonly kind = "models";
}

export class MaskBackgroundMapBySubCategoryTool extends MaskTool {
  static override readonly toolId = "MaskBackgroundMapBySubCategory";
  protected override readonly kind = "subCategories";
}

/**
 * This one answer sends applyMask to the picked model instead of the map and has the tool ask for
 * that model first.
 */
abstract class MaskRealityModelTool extends MaskTool {
  protected override targetModelRequired(): boolean {
    return true;
  }
}

export class MaskRealityModelByElementTool extends MaskRealityModelTool {
  static override readonly toolId = "MaskRealityModelByElement";
  protected override readonly kind = "include";
}

export class MaskRealityModelByExcludedElementTool extends MaskRealityModelTool {
  static override readonly toolId = "MaskRealityModelByExcludedElement";
  protected override readonly kind = "exclude";
}

export class MaskRealityModelByModelTool extends MaskRealityModelTool {
  static override readonly toolId = "MaskRealityModelByModel";
  protected override readonly kind = "models";
}

export class MaskRealityModelBySubCategoryTool extends MaskRealityModelTool {
  static override readonly toolId = "MaskRealityModelBySubCategory";
  protected override readonly kind = "subCategories";
}

/** Shows all of each reality model that people click. */
export class UnmaskRealityModelTool extends PlanarMaskBaseTool {
  static override readonly toolId = "UnmaskRealityModel";

  protected override createToolInstance(): PlanarMaskBaseTool {
    return new UnmaskRealityModelTool();
  }

  protected override targetModelRequired(): boolean {
    return true;
  }

  protected override showPrompt(): void {
    this.outputPrompt("IdentifyRealityModel");
  }

  protected override applyMask(viewport: Viewport): void {
    // Leaving out the mask removes the entry of the target model; other models keep theirs.
    this.setRealityModelMask(viewport);
  }

  /**
   * Needs one click where the masking tools need several, so it handles the button itself.
   * Reinitializing afterwards readies the tool for the next model.
   */
  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const hit = await this.locate(event);
    // A click that hits no model changes nothing, and the tool goes on waiting.
    if (hit?.modelId === undefined) return EventHandled.No;
    // Must come before applyMask, which passes on only the viewport; the model to unmask is known
    // from this field.
    this._targetMaskModel = hit.modelId;
    this.applyMask(hit.viewport);
    await this.onReinitialize();
    return EventHandled.No;
  }
}

/**
 * Only concrete classes belong here, as the abstract ones between them have no toolId of their
 * own.
 */
export const maskTools: readonly ToolType[] = [
  SetMapHigherPriorityMasking,
  UnmaskMapTool,
  MaskBackgroundMapByElementTool,
  MaskBackgroundMapByExcludedElementTool,
  MaskBackgroundMapByModelTool,
  MaskBackgroundMapBySubCategoryTool,
  MaskRealityModelByElementTool,
  MaskRealityModelByExcludedElementTool,
  MaskRealityModelByModelTool,
  MaskRealityModelBySubCategoryTool,
  UnmaskRealityModelTool,
];
