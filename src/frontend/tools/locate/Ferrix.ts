import { SnapHeat, SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { type HitDetail, HitPriority, HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateAction, LocateFilterStatus, LocateResponse, SnapStatus } from "#frontend/tools/input/LocateResponse.ts";
import { InputSource, QoButtonEvent, type QoTouchEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { IntersectDetail, SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { ElementLocateManager } from "./ElementLocateManager.ts";
import type { ElementPicker } from "./ElementPicker.ts";
import type { HitList } from "./HitList.ts";
import { intersectXY } from "./intersectXY.ts";
import { requestSnap } from "./requestSnap.ts";
import { SpriteLocation } from "./SpriteLocation.ts";
import { TouchCursor } from "./TouchCursor.ts";

/** Elements that are as near to the cursor as this may be meant, too. In CSS pixels. */
const besideReach = 5;
/** This many of them are asked for exact points. */
const maxBeside = 3;

/** What the active tool wants. Kept while another one takes the input. */
class FerrixToolState {
  /** Whether points snap to elements. */
  enabled = false;
  /** Whether the element that the tool would take is found. */
  locate = false;
  /** Elements that never light up. */
  neverFlash?: ReadonlySet<Id64String>;

  clone(): FerrixToolState {
    const copy = new FerrixToolState();
    copy.setFrom(this);
    return copy;
  }

  setFrom({ enabled, locate, neverFlash }: FerrixToolState): void {
    Object.assign(this, { enabled, locate, neverFlash });
  }
}

/** How the aid behaves. Apps may change these. */
class FerrixSettings {
  toolTip = true;
  /** How long the cursor rests on something until its tool tip shows. */
  toolTipDelay = QoDuration.fromSeconds(0.5);
  /** How much farther the cursor may go from a tentative point before its tool tip goes, in apertures. */
  stickyFactor = 1;
  /** Whether elements light up before the cursor is near enough to snap. */
  hiliteColdHits = true;
  /** How far around the cursor snaps are looked for, in apertures. */
  searchDistance = 2;
  hotDistanceInches = 0.21;
  /** Into how many parts keypoints divide a segment. */
  keypointDivisor = 2;
}

/**
 * Finds while the cursor moves what lies under it: the exact point of an element, if the active tool snaps, or the
 * element that the tool would take. Lights it up, and hands the snap to the events of tools.
 */
export class Ferrix {
  readonly toolState = new FerrixToolState();
  readonly settings = new FerrixSettings();
  currHit: HitDetail | undefined;
  /** What the last search found. */
  aSnapHits: HitList | undefined;
  /** How long it took to look under the cursor the last time, in milliseconds. */
  searchTime = 0;
  /** Why the last search failed. */
  explanation = "";
  errorKey: string | undefined;
  readonly cross = new SpriteLocation();
  readonly icon = new SpriteLocation();
  readonly errorIcon = new SpriteLocation();
  touchCursor: TouchCursor | undefined;
  private toolTipPromise: Promise<void> | undefined;
  private flashedView: ScreenViewport | undefined;
  /** Where the last search was, in the world. */
  private searchPoint: XYAndZ = Point3d.createZero();

  /** The kinds of points that are looked for. User interfaces override this. */
  getActiveSnapModes(): SnapMode[] {
    return [SnapMode.NearestKeypoint];
  }

  static readonly requestSnap = requestSnap;

  // States

  get isSnapEnabled(): boolean {
    return this.toolState.enabled;
  }

  get isLocateEnabled(): boolean {
    return this.toolState.locate;
  }

  get isHot(): boolean {
    return this.getCurrSnapDetail()?.isHot ?? false;
  }

  /** Whether taps place a cursor that is moved beside the finger: where exact points are wanted. */
  get wantVirtualCursor(): boolean {
    return this.isSnapEnabled;
  }

  /** Whether there is anything to look for. */
  get isActive(): boolean {
    if (ToolServices.tentativePoint.isActive)
      return this.isSnapEnabled && this.getActiveSnapModes().includes(SnapMode.Intersection);
    return this.isSnapEnabled || this.isLocateEnabled;
  }

  getCurrSnapDetail(): SnapDetail | undefined {
    return this.currHit instanceof SnapDetail ? this.currHit : undefined;
  }

  /** Called when a tool begins. */
  onStartTool(): void {
    this.enableSnap(false);
    this.enableLocate(false);
    this.toolState.neverFlash = undefined;
    this.clear();
  }

  enableSnap(isOn: boolean): void {
    const previous = this.toolState.enabled;
    this.toolState.enabled = isOn;
    if (!isOn) {
      this.setCurrHit(undefined);
      if (this.touchCursor && !this.wantVirtualCursor) this.removeTouchCursor();
    }
    if (isOn !== previous) this.onEnabledStateChange(isOn, previous);
  }

  enableLocate(isOn: boolean): void {
    this.toolState.locate = isOn;
    if (!isOn && !this.isSnapEnabled) this.setCurrHit(undefined);
  }

  /** For user interfaces that show whether snapping is on. */
  protected onEnabledStateChange(_isEnabled: boolean, _wasEnabled: boolean): void {}

  /** For user interfaces with a snap mode for a single point: it is over. */
  synchSnapMode(): void {}

  /** Forgets what was found. */
  clear(): void {
    this.setCurrHit(undefined);
    this.aSnapHits = undefined;
    this.errorIcon.deactivate();
    this.clearToolTip();
  }

  // Motion

  async onMotion(event: QoButtonEvent): Promise<void> {
    this.clearToolTip();
    const { viewport } = event;
    if (!viewport) return;
    const response = new LocateResponse();
    response.snapStatus = SnapStatus.Disabled;
    let hit: HitDetail | undefined;
    if (this.isActive) {
      if (this.isSnapEnabled) {
        response.snapStatus = await this.findHitsLater(event);
        if (response.snapStatus === SnapStatus.Success) hit = await this.getFerrixDetail(this.aSnapHits, response);
        if (!this.isSnapEnabled) hit = undefined;
      } else {
        hit = await this.findLocatableHit(event, true, response);
        if (!this.isLocateEnabled) hit = undefined;
      }
    }
    if (hit || this.currHit) this.setCurrHit(hit);
    this.showSnapError(response, event);
    this.displayToolTip(event.viewPoint, viewport, event.rawPoint);
    if (this.touchCursor && event.inputSource === InputSource.Mouse) this.removeTouchCursor();
  }

  /** Looks for what lies under the cursor. With `force`, what was found last has no advantage. */
  findHits(event: QoButtonEvent, force = false): SnapStatus {
    const search = this.getSearch(event);
    if (!search) return SnapStatus.NoElements;
    ToolServices.locateManager.picker.doPick(...search);
    return this.takeHits(force);
  }

  /** Like `findHits`, but the page needn't wait for the graphics card. */
  async findHitsLater(event: QoButtonEvent): Promise<SnapStatus> {
    const search = this.getSearch(event);
    if (!search) return SnapStatus.NoElements;
    const startTime = performance.now();
    await ToolServices.locateManager.picker.doPickLater(...search);
    this.searchTime = performance.now() - startTime;
    return this.takeHits(false);
  }

  /** Returns where to look, and for what. */
  private getSearch(event: QoButtonEvent): Parameters<ElementPicker["doPick"]> | undefined {
    const { viewport } = event;
    if (!viewport) return undefined;
    const { locateManager } = ToolServices;
    const point = this.isLocateEnabled ? event.point : event.rawPoint;
    this.searchPoint = point;
    const options = locateManager.options.clone();
    options.hitSource = this.isSnapEnabled ? HitSource.Ferrix : HitSource.MotionLocate;
    const distance = this.isSnapEnabled ? this.settings.searchDistance : 1;
    const aperture = (0.5 * viewport.pixelsFromInches(locateManager.apertureInches) + 1.5) * distance;
    return [viewport, point, aperture, options];
  }

  private takeHits(force: boolean): SnapStatus {
    const list = ToolServices.locateManager.picker.getHitList(true);
    if (list.length === 0) {
      this.aSnapHits = undefined;
      return SnapStatus.NoElements;
    }
    this.aSnapHits = list;
    const { currHit } = this;
    // The element that has lit up stays, although another one is now a little nearer.
    const isSticky = currHit && !(currHit instanceof IntersectDetail) && currHit.priority < HitPriority.PlanarSurface;
    if (!force && isSticky) {
      const index = list.hits.findIndex((hit) => hit?.isSameHit(currHit));
      if (index > 0) list.hits.unshift(...list.hits.splice(index, 1));
    }
    return SnapStatus.Success;
  }

  /** Returns the snap of the next hit in the list. */
  async getFerrixDetail(list: HitList | undefined, response: LocateResponse): Promise<SnapDetail | undefined> {
    const hit = list?.getNextHit();
    if (!list || !hit) return undefined;
    if (this.isLocateEnabled && !(await this.isAccepted(hit, response))) return undefined;
    const { tentativePoint, trivec } = ToolServices;
    const modes = tentativePoint.isActive ? [SnapMode.Nearest] : this.getActiveSnapModes();
    const { hotDistanceInches, keypointDivisor } = this.settings;
    const findSnap = (other: HitDetail, answer: LocateResponse) =>
      requestSnap(other, modes, hotDistanceInches, keypointDivisor, list, answer);
    let snap = await findSnap(hit, response);
    if (!tentativePoint.isActive) snap = await this.findNearerSnap(list, hit, snap, findSnap);
    if (!snap) return undefined;
    if (tentativePoint.isActive) {
      const tentative = tentativePoint.getCurrSnap();
      const crossing = tentative && intersectXY(tentative, snap);
      if (crossing) list.setCurrentHit(hit);
      return crossing;
    }
    trivec.onSnap(snap);
    list.setCurrentHit(snap);
    return snap;
  }

  /**
   * Asks the elements right beside the cursor too: people mean the corner of a body also where the cursor just misses the body,
   * and wherever it came from. Without an exact point, what lies under the cursor is meant.
   */
  private async findNearerSnap(
    list: HitList,
    hit: HitDetail,
    snap: SnapDetail | undefined,
    findSnap: (other: HitDetail, response: LocateResponse) => Promise<SnapDetail | undefined>,
  ): Promise<SnapDetail | undefined> {
    const cursor = hit.viewport.worldToView(this.searchPoint);
    const measure = (found: SnapDetail | undefined) =>
      found?.isHot ? found.viewport.worldToView(found.snapPoint).distanceXY(cursor) : Infinity;
    let distance = measure(snap);
    if (distance <= 1) return snap;
    const others: HitDetail[] = [];
    for (const other of list.hits.slice(list.currHit + 1)) {
      if (!other || other.isMapHit || other.distXY > besideReach || others.length === maxBeside) continue;
      if (!this.isLocateEnabled || (await this.isAccepted(other, new LocateResponse()))) others.push(other);
    }
    let best = snap;
    for (const found of await Promise.all(others.map((other) => findSnap(other, new LocateResponse())))) {
      const isNearer = measure(found) < distance - 1;
      const isUnderCursor = distance === Infinity && found && best && found.distXY < best.distXY;
      if (!found || !(isNearer || isUnderCursor)) continue;
      best = found;
      distance = measure(found);
    }
    return best;
  }

  /** Returns the best element that the active tool takes; without `newSearch` the next one of the last search. */
  async findLocatableHit(
    event: QoButtonEvent,
    newSearch: boolean,
    response: LocateResponse,
  ): Promise<HitDetail | undefined> {
    response.snapStatus = SnapStatus.NoElements;
    if (newSearch) {
      this.aSnapHits = undefined;
      if ((await this.findHitsLater(event)) !== SnapStatus.Success) return undefined;
    }
    const list = this.aSnapHits;
    if (!list) return undefined;
    let refusal: LocateResponse | undefined;
    for (let hit = list.getNextHit(); hit; hit = list.getNextHit()) {
      const attempt = new LocateResponse();
      if (await this.isAccepted(hit, attempt)) {
        response.snapStatus = SnapStatus.Success;
        return hit;
      }
      refusal ??= attempt;
    }
    if (refusal) response.setFrom(refusal);
    list.resetCurrentHit();
    return undefined;
  }

  private async isAccepted(hit: HitDetail, response: LocateResponse): Promise<boolean> {
    const { locateManager, toolAdmin } = ToolServices;
    const status = await locateManager.filterHit(hit, LocateAction.AutoLocate, response);
    if (status === LocateFilterStatus.Accept) return true;
    // The ground is under the cursor most of the time: nobody means it.
    const isTold = !hit.isMapHit && toolAdmin.wantToolTip(hit);
    response.snapStatus = isTold ? SnapStatus.FilteredByApp : SnapStatus.FilteredByAppQuietly;
    return false;
  }

  /** Goes on to the next element under the cursor. */
  async resetButton(): Promise<SnapStatus> {
    const response = new LocateResponse();
    response.snapStatus = SnapStatus.Disabled;
    this.clearToolTip();
    const event = new QoButtonEvent();
    ToolServices.toolAdmin.fillEventFromCursorLocation(event);
    let hit: HitDetail | undefined;
    if (this.isSnapEnabled) {
      // After the last one, it starts again with the first.
      if (this.aSnapHits?.hits.some(Boolean)) {
        this.aSnapHits.removeCurrentHit();
        response.snapStatus = SnapStatus.NoElements;
        hit = await this.getFerrixDetail(this.aSnapHits, response);
      } else {
        response.snapStatus = this.findHits(event);
        if (response.snapStatus === SnapStatus.Success) hit = await this.getFerrixDetail(this.aSnapHits, response);
      }
      if (!this.isSnapEnabled) hit = undefined;
    } else if (this.isLocateEnabled) {
      hit = await this.findLocatableHit(event, false, response);
      if (!this.isLocateEnabled) hit = undefined;
    }
    if (hit || this.currHit) this.setCurrHit(hit);
    this.showSnapError(response, event);
    return response.snapStatus;
  }

  // What was found

  setCurrHit(hit: HitDetail | undefined): void {
    const { currHit } = this;
    const [oldSnap, newSnap] = [this.getCurrSnapDetail(), hit instanceof SnapDetail ? hit : undefined];
    const isSame = hit ? hit.isSameHit(currHit) : !currHit;
    const isSamePoint = isSame && (!oldSnap || !newSnap || oldSnap.snapPoint.isAlmostEqual(newSnap.snapPoint));
    const isSameHeat = isSame && oldSnap?.isHot === newSnap?.isHot;
    const isSameMode = oldSnap?.snapMode === newSnap?.snapMode;
    const isSameType = hit?.getHitType() === currHit?.getHitType();
    this.currHit = hit;
    if (isSamePoint && isSameHeat && isSameMode && isSameType) return;
    this.cross.deactivate();
    this.icon.deactivate();
    this.flashHitInView();
    if (newSnap) this.showSnapSprite();
  }

  hitShouldBeHilited(hit: HitDetail | undefined): boolean {
    if (!hit || hit.isModelHit || hit.isMapHit) return false;
    if (this.toolState.neverFlash?.has(hit.sourceId)) return false;
    return !(hit instanceof SnapDetail) || hit.isHot || this.settings.hiliteColdHits;
  }

  /** Lights the current hit up, and nothing else. */
  private flashHitInView(): void {
    const hit = this.hitShouldBeHilited(this.currHit) ? this.currHit : undefined;
    const { flashedView } = this;
    if (flashedView && flashedView !== hit?.viewport && !flashedView.isDisposed) flashedView.flashedId = undefined;
    this.flashedView = hit?.viewport;
    if (hit) hit.viewport.flashedId = hit.sourceId;
  }

  intersectXY(tentative: SnapDetail, second: SnapDetail): IntersectDetail | undefined {
    return intersectXY(tentative, second);
  }

  // Marks

  showSnapSprite(): void {
    const snap = this.getCurrSnapDetail();
    if (!snap || snap.heat === SnapHeat.None) return;
    const { viewport, snapPoint, hitPoint } = snap;
    // A point that is too far away to be used would only mislead.
    const distance = viewport.worldToView(snapPoint).distanceXY(viewport.worldToView(hitPoint));
    if (!snap.isHot && distance > 2 * viewport.pixelsFromInches(this.settings.hotDistanceInches)) return;
    const name = snap.heat === SnapHeat.InRange ? "SnapCross" : "SnapUnfocused";
    this.cross.activate(`${ToolServices.publicPath}sprites/${name}.png`, viewport, snapPoint);
    if (snap.sprite) this.icon.activate(snap.sprite, viewport, snapPoint, besidePoint(viewport, snapPoint));
  }

  /** Shows why nothing was found, if the tool has refused an element or it has no points. */
  showSnapError(response: LocateResponse, event: QoButtonEvent): void {
    this.explanation = response.explanation;
    this.errorKey = response.reason;
    if (this.errorIcon.isActive) this.errorIcon.deactivate();
    const { viewport } = event;
    if (!viewport) return;
    let name: string | undefined;
    if (response.snapStatus === SnapStatus.FilteredByApp) name = "SnapAppFiltered";
    else if (response.snapStatus === SnapStatus.FilteredByAppQuietly) this.errorKey = undefined;
    else if (response.snapStatus === SnapStatus.NotSnappable) {
      name = "SnapNotSnappable";
      this.errorKey = ElementLocateManager.getFailureMessageKey("NotSnappable");
    }
    if (name === undefined) return;
    const url = `${ToolServices.publicPath}sprites/${name}.png`;
    this.errorIcon.activate(url, viewport, event.rawPoint, besidePoint(viewport, event.rawPoint));
  }

  // Tool tips

  clearToolTip(): void {
    this.toolTipPromise = undefined;
    ToolServices.notifications.clearToolTip();
  }

  /** Shows what lies under the cursor, or why it can't be taken. */
  displayToolTip(viewPoint: XAndY, viewport: ScreenViewport, worldPoint?: XYAndZ): void {
    const { notifications, tentativePoint, locateManager, localization } = ToolServices;
    if (!this.settings.toolTip || !notifications.isToolTipSupported || notifications.isToolTipOpen) return;
    let hit = this.currHit;
    const tentative = tentativePoint.isActive ? tentativePoint.getCurrSnap() : undefined;
    if (tentative) {
      const aperture = this.settings.stickyFactor * 0.5 * viewport.pixelsFromInches(locateManager.apertureInches) + 1.5;
      const { picker, options } = locateManager;
      if (worldPoint && !picker.testHit(tentative, viewport, worldPoint, aperture, options)) return;
      hit = tentative;
    }
    if (!this.errorIcon.isActive) {
      if (hit) this.showElemInfo(viewPoint, viewport, hit, this.settings.toolTipDelay);
      return;
    }
    if (this.explanation === "" && this.errorKey !== undefined)
      this.explanation = localization.getLocalizedString(`VarnixJs:${this.errorKey}`);
    if (this.explanation !== "") notifications.openToolTip(viewport.vpDiv, this.explanation, viewPoint);
  }

  /** Shows what is known of a hit, unless the cursor has moved on by then. */
  showElemInfo(viewPoint: XAndY, viewport: ScreenViewport, hit: HitDetail, delay: QoDuration): void {
    const { toolAdmin, notifications } = ToolServices;
    if (!AppServices.viewManager.doesHostHaveFocus || this.toolTipPromise || !toolAdmin.wantToolTip(hit)) return;
    const promise = QoDuration.wait(delay.milliseconds).then(async () => {
      if (promise !== this.toolTipPromise) return;
      const text = await toolAdmin.getToolTip(hit);
      if (promise === this.toolTipPromise && text) notifications.openToolTip(viewport.vpDiv, text, viewPoint);
    });
    this.toolTipPromise = promise;
    // A tool tip that can't be had is none.
    promise.catch(() => {});
  }

  // Touch

  async onTouchTap(event: QoTouchEvent): Promise<boolean> {
    if (this.touchCursor) return this.touchCursor.onTouchTap(event);
    if (!this.wantVirtualCursor) return false;
    this.touchCursor = TouchCursor.createFromTouchTap(event);
    if (!this.touchCursor) return false;
    AppServices.viewManager.invalidateDecorationsAllViews();
    const tool = ToolServices.toolAdmin.activeTool;
    await tool?.onSuspend();
    await tool?.onUnsuspend();
    return true;
  }

  private removeTouchCursor(): void {
    this.touchCursor = undefined;
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  // Drawing

  /** Draws what stands out: the curve of the current snap, or of the tentative point. */
  flashElements(context: DecorateContext): void {
    const { currHit } = this;
    if (currHit) {
      if (currHit.viewport === context.viewport && this.hitShouldBeHilited(currHit)) currHit.draw(context);
      return;
    }
    const tentative = ToolServices.tentativePoint.getCurrSnap();
    if (!tentative || tentative.isModelHit || tentative.isMapHit) return;
    if (!this.toolState.neverFlash?.has(tentative.sourceId)) tentative.draw(context);
  }

  decorate(context: DecorateContext): void {
    if (this.touchCursor?.viewport === context.viewport) context.addCanvasDecoration(this.touchCursor, true);
    this.flashElements(context);
    if (this.cross.isActive) {
      this.cross.decorate(context);
      this.icon.decorate(context);
    }
    if (this.errorIcon.isActive) this.errorIcon.decorate(context);
  }
}

/** Where a small picture hides neither the point nor leaves the view, in pixels from the point. */
function besidePoint(viewport: ScreenViewport, point: XYAndZ): XAndY {
  const distance = viewport.pixelsFromInches(0.15);
  const { x, y } = viewport.worldToView(point);
  return {
    x: x < viewport.viewRect.width - 2 * distance ? distance : -distance,
    y: y > 2 * distance ? -distance : distance,
  };
}
