import { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import type { Id64Set, Id64String } from "#core/ids/Id64.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { parseBoolean, parseNumber } from "./arguments.ts";
import { developerTexts } from "./developerTexts.ts";

/** How a mask cuts. Key-ins give it as "0.3 on". */
export interface MaskLook {
  /** How much of what is cut out can still be seen: 0 or more, and less than 1. */
  readonly transparency: number;
  /** Cuts out all but what is masked. */
  readonly invert: boolean;
}

export function parseMaskLook(transparency?: string, invert?: string): MaskLook {
  const number = parseNumber(transparency) ?? 0;
  return { transparency: number > 0 && number < 1 ? number : 0, invert: parseBoolean(invert) === true };
}

/**
 * Lets people pick what cuts holes into the map or into a reality model, which they pick first. With each pick more is
 * cut; the reset button starts again. What is selected when the tool starts needs only a click.
 */
export abstract class PlanarMaskBaseTool extends PrimitiveTool {
  static override readonly maxArgs = 2;
  protected look: MaskLook = parseMaskLook();
  /** Whether the mask is made of what is selected. */
  protected _useSelection = false;
  /** The id of the reality model that is masked, once it is known. */
  protected _targetMaskModel: Id64String | undefined;
  protected readonly _acceptedModelIds: Id64Set = new Set();
  protected readonly _acceptedSubCategoryIds: Id64Set = new Set();
  protected readonly acceptedElementIds: Id64Set = new Set();

  protected abstract createToolInstance(): PlanarMaskBaseTool;
  protected abstract applyMask(viewport: Viewport): void;
  protected abstract showPrompt(): void;

  /** Whether the mask is for a reality model. */
  protected targetModelRequired(): boolean {
    return false;
  }

  protected allowSelection(): boolean {
    return true;
  }

  protected outputPrompt(name: string): void {
    ToolServices.notifications.outputPromptByKey(`${developerTexts.namespace}:tools.${this.toolId}.Prompts.${name}`);
  }

  protected get isTargetWanted(): boolean {
    return this.targetModelRequired() && this._targetMaskModel === undefined;
  }

  override async parseAndRun(transparency?: string, invert?: string): Promise<boolean> {
    this.look = parseMaskLook(transparency, invert);
    return this.run();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this._useSelection = this.allowSelection() && this.varnix.selectionSet.elements.size > 0;
    this.initLocateElements();
    this.showPrompt();
  }

  override async onRestartTool(): Promise<void> {
    const tool = this.createToolInstance();
    tool.look = this.look;
    if (!(await tool.run())) await this.exitTool();
  }

  /** Reality models reach beyond the project. */
  override isValidLocation({ viewport }: QoButtonEvent): boolean {
    return viewport !== undefined;
  }

  override async filterHit(hit: HitDetail): Promise<LocateFilterStatus> {
    const isWanted = this.isTargetWanted ? isRealityModel(hit) : hit.isElementHit && !isRealityModel(hit);
    return isWanted ? LocateFilterStatus.Accept : LocateFilterStatus.Reject;
  }

  override async onResetButtonUp(): Promise<EventHandled> {
    await this.onReinitialize();
    return EventHandled.Yes;
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport) return EventHandled.No;
    if (this._useSelection && !this.isTargetWanted) {
      await this.acceptSelection(viewport);
      this.applyMask(viewport);
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    const hit = await this.locate(event);
    if (!hit?.modelId) return EventHandled.No;
    if (this.isTargetWanted) this._targetMaskModel = hit.modelId;
    else {
      this._acceptedModelIds.add(hit.modelId);
      this.acceptedElementIds.add(hit.sourceId);
      if (hit.subCategoryId) this._acceptedSubCategoryIds.add(hit.subCategoryId);
      this.applyMask(viewport);
    }
    this.showPrompt();
    return EventHandled.Yes;
  }

  protected locate({ point, viewport, inputSource }: QoButtonEvent): Promise<HitDetail | undefined> {
    return ToolServices.locateManager.doLocate(new LocateResponse(), true, point, viewport, inputSource);
  }

  private async acceptSelection({ varnix }: ScreenViewport): Promise<void> {
    for (const { id, model } of await varnix.elements.getProps(varnix.selectionSet.elements)) {
      if (id) this.acceptedElementIds.add(id);
      this._acceptedModelIds.add(model);
    }
  }

  // Masks of what was accepted

  /** @param option whether the elements mask, or all others of their models */
  protected createElementMask(option: "include" | "exclude"): PlanarClipMaskSettings {
    const { acceptedElementIds: elementIds, _acceptedModelIds: modelIds } = this;
    return PlanarClipMaskSettings.create({ ...this.look, elementIds, modelIds, exclude: option === "exclude" });
  }

  protected createModelMask(): PlanarClipMaskSettings {
    return PlanarClipMaskSettings.create({ ...this.look, modelIds: this._acceptedModelIds });
  }

  protected createSubCategoryMask(): PlanarClipMaskSettings {
    const { _acceptedModelIds: modelIds, _acceptedSubCategoryIds: subCategoryIds } = this;
    return PlanarClipMaskSettings.create({ ...this.look, modelIds, subCategoryIds });
  }

  /** Masks the reality model that was picked; without settings nothing masks it any more. */
  protected setRealityModelMask({ displayStyle }: Viewport, settings?: PlanarClipMaskSettings): void {
    const modelId = this._targetMaskModel;
    if (modelId === undefined) return;
    const attached = displayStyle.contextRealityModelStates.find(({ knownModelId }) => knownModelId === modelId);
    const { planarClipMasks } = displayStyle.settings;
    if (attached) attached.planarClipMaskSettings = settings;
    else if (settings) planarClipMasks.set(modelId, settings);
    else planarClipMasks.delete(modelId);
  }
}

function isRealityModel({ modelId, viewport }: HitDetail): boolean {
  if (modelId === undefined) return false;
  const { varnix, displayStyle } = viewport;
  return (
    displayStyle.contextRealityModelStates.some(({ knownModelId }) => knownModelId === modelId) ||
    varnix.models.getLoaded(modelId)?.asSpatialModel?.isRealityModel === true
  );
}
