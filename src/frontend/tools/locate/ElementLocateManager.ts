import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import {
  LocateAction,
  LocateFilterStatus,
  type LocateResponse,
  SnapStatus,
} from "#frontend/tools/input/LocateResponse.ts";
import { InputSource } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { ElementPicker } from "./ElementPicker.ts";
import type { HitList } from "./HitList.ts";
import { LocateOptions } from "./LocateOptions.ts";

/** Finds what a tool would take at a point: asks the tool for each candidate, the best first. */
export class ElementLocateManager {
  readonly picker = new ElementPicker();
  /** The options of the active tool. */
  readonly options = new LocateOptions();
  /** The diameter of the circle in which something is near enough. */
  readonly touchApertureInches = 0.25;
  private readonly mouseApertureInches = 0.11;
  private hitList: HitList | undefined;
  /** What the last search found. */
  currHit: HitDetail | undefined;

  get apertureInches(): number {
    return this.mouseApertureInches;
  }

  /** Returns the key of the text that says why nothing can be located. */
  static getFailureMessageKey(name: string): string {
    return `LocateFailure.${name}`;
  }

  /** Called when a tool begins. */
  initToolLocate(): void {
    this.options.init();
    this.clear();
  }

  clear(): void {
    this.currHit = undefined;
    this.hitList = undefined;
  }

  /**
   * Finds the best hit near a point in the world that the active tool takes. Without `newSearch`, it is the one after
   * that. `undefined` when there is none; the response says why.
   */
  async doLocate(
    response: LocateResponse,
    newSearch: boolean,
    point: XYAndZ,
    viewport: ScreenViewport | undefined,
    source: InputSource,
  ): Promise<HitDetail | undefined> {
    response.snapStatus = SnapStatus.NoElements;
    if (!viewport) return undefined;
    if (newSearch || !this.hitList) {
      const isTouch = source === InputSource.Touch;
      const aperture = viewport.pixelsFromInches(isTouch ? this.touchApertureInches : this.apertureInches);
      this.picker.doPick(viewport, point, 0.5 * aperture + 1.5, this.options);
      this.hitList = this.picker.getHitList(true);
    }
    this.currHit = undefined;
    for (let hit = this.hitList.getNextHit(); hit; hit = this.hitList.getNextHit()) {
      if ((await this.filterHit(hit, LocateAction.Identify, response)) !== LocateFilterStatus.Accept) continue;
      response.snapStatus = SnapStatus.Success;
      this.currHit = hit;
      return hit;
    }
    this.hitList.resetCurrentHit();
    return undefined;
  }

  /** Asks the active tool whether it takes a hit. */
  async filterHit(hit: HitDetail, _action: LocateAction, response: LocateResponse): Promise<LocateFilterStatus> {
    const tool = ToolServices.toolAdmin.activeTool;
    if (!tool) return LocateFilterStatus.Reject;
    const status = await tool.filterHit(hit, response);
    if (status !== LocateFilterStatus.Accept) response.snapStatus = SnapStatus.FilteredByApp;
    return status;
  }
}
