/*
 * Turns clicks, drags and touches in a viewport into changes of the connection's selection set.
 * Clicks go from `locate` through `processHit`, lines and boxes from `selectByPointsStart` through
 * `selectByPointsEnd`; both meet in `processIds`, where mode and Ctrl decide what happens to the
 * IDs. `firstPoint` is the state they share: while it is set, a line or box is under way, until a
 * second point completes it or `endPoints` drops it. Cursor and prompt are brought in line with
 * method and mode by `initSelectTool`, the edit handles by `tellManipulators`.
 */
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64Arg } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DialogItem, DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { DialogProperty } from "#frontend/property/DialogItem.ts";
import { shownHandles } from "#frontend/tools/EditManipulator.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { CoordinateLockOverrides } from "#frontend/tools/input/InteractiveTool.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import {
  EventHandled,
  InputSource,
  QoButton,
  type QoButtonEvent,
  QoModifierKeys,
  type QoTouchEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ManipulatorToolEvent } from "#frontend/tools/ToolStack.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { getAreaOrVolumeSelectionCandidates, isNoDecoration, SelectionMethod } from "./areaSearch.ts";
import { isPartOfModelSelected } from "./isPartOfModelSelected.ts";
import { drawSelectionArea, isOverlapWanted } from "./selectionArea.ts";
import { describeMethods, describeModes, getSelectionAssistance } from "./selectionSettings.ts";

export const SelectionMode = {
  /** What is found takes the place of the selection; with Ctrl it joins or leaves it. */
  Replace: 0,
  Add: 1,
  Remove: 2,
} as const;
export type SelectionMode = (typeof SelectionMode)[keyof typeof SelectionMode];

/**
 * What to do with found IDs. Unlike a `SelectionMode`, which people choose and which stays, this
 * is worked out for each click or area, with Ctrl taken into account.
 */
export const SelectionProcessing = {
  AddElementToSelection: 0,
  RemoveElementFromSelection: 1,
  InvertElementInSelection: 2,
  ReplaceSelectionWithElement: 3,
} as const;
export type SelectionProcessing = (typeof SelectionProcessing)[keyof typeof SelectionProcessing];

/**
 * Selects the elements that people click, cross with a line or draw a box around. What can be dragged in a view, such as
 * the handles of a clip, gets the clicks and drags that begin on it.
 */
export class SelectionTool extends PrimitiveTool {
  static override toolId = "Select";
  static override iconSpec = "icon-cursor";

  /** Raised when people ask for a menu of what is selected, with the place in the viewport. */
  static readonly onMenuWanted = new QoEvent<(viewport: ScreenViewport, viewPoint: XAndY) => void>();

  private readonly methodProperty = new DialogProperty<number>(describeMethods(), SelectionMethod.Pick);
  /**
   * The modes get a function, not a value, because whether anything can be removed changes while
   * the tool runs.
   */
  private readonly modeProperty = new DialogProperty<number>(
    describeModes(() => this.isSelectionActive),
    SelectionMode.Replace,
  );
  /** Where the line or the box begins, in the world; `undefined` while there is none. */
  private firstPoint: Point3d | undefined;
  /**
   * In view coordinates, unlike `firstPoint`. One object is overwritten by each motion and read by
   * `decorate`.
   */
  private readonly lastViewPoint = Point3d.createZero();
  private readonly removals: (() => void)[] = [];

  get selectionMethod(): SelectionMethod {
    return this.methodProperty.value as SelectionMethod;
  }

  get selectionMode(): SelectionMode {
    return this.modeProperty.value as SelectionMode;
  }

  private get isSelectionActive(): boolean {
    const viewport = ToolServices.toolAdmin.primitiveTool?.targetView;
    // People may go to a viewport before its view is loaded.
    return viewport?.hasView === true && isPartOfModelSelected(viewport.varnix.selectionSet);
  }

  // What subclasses may change

  protected wantToolSettings(): boolean {
    return true;
  }

  /** Whether what is selected has handles. */
  protected wantEditManipulators(): boolean {
    return this.selectionMethod === SelectionMethod.Pick;
  }

  /** Whether decorations can be selected. A box or a line takes elements only. */
  protected wantPickableDecorations(): boolean {
    return this.wantEditManipulators() && !this.firstPoint;
  }

  protected wantSelectionClearOnMiss(_event: QoButtonEvent): boolean {
    return this.selectionMode === SelectionMode.Replace;
  }

  /**
   * Returns whether there was anything to empty, which `clearOnMiss` passes on as whether the
   * selection changed.
   */
  protected async processMiss(_event: QoButtonEvent): Promise<boolean> {
    const { selectionSet } = this.varnix;
    if (!selectionSet.isActive) return false;
    selectionSet.emptyAll();
    return true;
  }

  /**
   * Found IDs of clicks and areas both pass through here on their way to the selection set, so a
   * subclass that overrides this governs both.
   */
  protected async processSelection(ids: Id64Arg, process: SelectionProcessing): Promise<boolean> {
    return this.updateSelection(ids, process);
  }

  protected showPrompt(mode: SelectionMode, method: SelectionMethod): void {
    const viewport = this.targetView ?? AppServices.viewManager.selectedView;
    const turns = viewport?.view.allow3dManipulations() ?? false;
    const handlePrompt = this.wantEditManipulators() ? shownHandles.findPrompt() : undefined;
    ToolServices.notifications.setToolAssistance(
      getSelectionAssistance(mode, method, this.firstPoint !== undefined, turns, this.iconSpec, handlePrompt),
    );
  }

  // From start to end

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    const { targetView } = this;
    // The target view may be missing at this point; `onSelectedViewportChanged` then begins to
    // follow when there is one.
    if (targetView) this.follow(targetView);
    this.initSelectTool();
    if (this.wantEditManipulators()) this.tellManipulators(ManipulatorToolEvent.Start);
  }

  /** Keeps settings and prompt right when others change the selection, its handles or the view. */
  private follow(viewport: ScreenViewport): void {
    // `splice(0)` empties the list while handing over its functions, so no listener is removed
    // twice and those of the previous viewport don't pile up.
    for (const remove of this.removals.splice(0)) remove();
    const { selectionSet } = viewport.varnix;
    let wasActive = isPartOfModelSelected(selectionSet);
    this.removals.push(
      selectionSet.onChanged.addListener(() => {
        const isActive = isPartOfModelSelected(selectionSet);
        // Only going from something to nothing or back matters for the mode. From three elements
        // to two, nothing is done.
        if (isActive === wasActive) return;
        wasActive = isActive;
        this.syncSelectionMode();
      }),
      shownHandles.onChanged.addListener(() => {
        // The listeners stay while another tool is active, for example when this one is suspended,
        // so this checks before it touches the prompt.
        if (ToolServices.toolAdmin.activeTool === this) this.showPrompt(this.selectionMode, this.selectionMethod);
      }),
      viewport.onChangeView.addListener(() => {
        if (ToolServices.toolAdmin.activeTool === this) this.initSelectTool();
      }),
    );
  }

  override async onCleanup(): Promise<void> {
    for (const remove of this.removals.splice(0)) remove();
    this.endPoints();
    if (this.wantEditManipulators()) this.tellManipulators(ManipulatorToolEvent.Stop);
  }

  override async onRestartTool(): Promise<void> {
    this.initSelectTool();
  }

  override async onSelectedViewportChanged(previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    await super.onSelectedViewportChanged(previous, current);
    if (!this.targetView) return;
    this.follow(this.targetView);
    this.initSelectTool();
  }

  override async onSuspend(): Promise<void> {
    // A line or box doesn't survive a suspension: `onUnsuspend` restores prompt and handles only.
    this.endPoints();
    if (this.wantEditManipulators()) this.tellManipulators(ManipulatorToolEvent.Suspend);
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt(this.selectionMode, this.selectionMethod);
    if (this.wantEditManipulators()) this.tellManipulators(ManipulatorToolEvent.Unsuspend);
  }

  private tellManipulators(event: ManipulatorToolEvent): void {
    ToolServices.toolAdmin.manipulatorToolEvent.raiseEvent(this, event);
  }

  /**
   * Brings the tool back to waiting for a first point, with cursor, locating and prompt fitting
   * the method. It runs after a finished area, a reset and a changed setting alike, so repeated
   * calls must end in the same state.
   */
  initSelectTool(): void {
    this.endPoints();
    const isPicking = this.selectionMethod === SelectionMethod.Pick;
    const cursor = isPicking ? "default" : AppServices.viewManager.crossHairCursor;
    this.initLocateElements(isPicking, false, cursor, CoordinateLockOverrides.All);
    // A click takes what the cursor points at: a circle would only be in the way.
    ToolServices.toolAdmin.setLocateCircleOn(false);
    ToolServices.locateManager.options.allowDecorations = true;
    this.showPrompt(this.selectionMode, this.selectionMethod);
  }

  private endPoints(): void {
    // Leaving early spares all views a redraw when there was no line or box.
    if (!this.firstPoint) return;
    this.firstPoint = undefined;
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  // The selection

  async updateSelection(ids: Id64Arg, process: SelectionProcessing): Promise<boolean> {
    const { selectionSet } = this.varnix;
    let isChanged = false;
    switch (process) {
      case SelectionProcessing.AddElementToSelection:
        isChanged = selectionSet.add(ids);
        break;
      case SelectionProcessing.RemoveElementFromSelection:
        isChanged = selectionSet.remove(ids);
        break;
      case SelectionProcessing.InvertElementInSelection:
        isChanged = selectionSet.invert(ids);
        break;
      case SelectionProcessing.ReplaceSelectionWithElement:
        // `replace` counts as a change even if the same element was already selected.
        selectionSet.replace(ids);
        isChanged = true;
        break;
    }
    if (isChanged) this.syncSelectionMode();
    return isChanged;
  }

  private processIds(ids: Id64Arg, { isControlKey }: QoButtonEvent): Promise<boolean> {
    const { Replace, Add } = SelectionMode;
    const { selectionMode } = this;
    if (selectionMode === Add) return this.processSelection(ids, SelectionProcessing.AddElementToSelection);
    if (selectionMode !== Replace) return this.processSelection(ids, SelectionProcessing.RemoveElementFromSelection);
    // Ctrl matters only when replacing: with 0x21 selected, Ctrl and a click on 0x22 gives both,
    // and a second such click leaves 0x21.
    return this.processSelection(
      ids,
      isControlKey ? SelectionProcessing.InvertElementInSelection : SelectionProcessing.ReplaceSelectionWithElement,
    );
  }

  /** Returns whether the selection changed. */
  private async clearOnMiss(event: QoButtonEvent): Promise<boolean> {
    // The order matters: `processMiss` empties the selection and so must come last, after Ctrl and
    // the mode have had their say.
    if (event.isControlKey || !this.wantSelectionClearOnMiss(event) || !(await this.processMiss(event))) return false;
    this.syncSelectionMode();
    return true;
  }

  /** Nothing can be removed from an empty selection. */
  syncSelectionMode(): void {
    if (this.selectionMode === SelectionMode.Remove && !this.isSelectionActive) {
      // Has to be set before `initSelectTool`, which shows the prompt for the current mode.
      this.modeProperty.value = SelectionMode.Replace;
      this.initSelectTool();
    }
    if (!this.wantToolSettings()) return;
    // Saved even while another tool is active, so that the old mode isn't restored the next time
    // the settings are supplied.
    this.saveMode();
    if (ToolServices.toolAdmin.activeTool === this) this.syncToolSettingsProperties([this.modeProperty.syncItem]);
  }

  private saveMode(): void {
    ToolServices.toolAdmin.toolSettingsState.saveToolSettingProperty(this.toolId, this.modeProperty.syncItem);
  }

  // Clicks

  override async filterHit(
    { isElementHit, isMapHit, sourceId }: HitDetail,
    response?: LocateResponse,
  ): Promise<LocateFilterStatus> {
    if (isMapHit || (!isElementHit && !this.wantPickableDecorations())) return LocateFilterStatus.Reject;
    if (this.selectionMode === SelectionMode.Replace) return LocateFilterStatus.Accept;
    const isSelected = this.varnix.selectionSet.has(sourceId);
    // Removing wants what is selected, adding what isn't. When adding, a selected element gives
    // true against false and is rejected as already selected.
    if (isSelected === (this.selectionMode === SelectionMode.Remove)) return LocateFilterStatus.Accept;
    const reason = isSelected ? "AlreadySelected" : "NotSelected";
    if (response) response.explanation = coreToolTexts.translate(`ElementSet.Error.${reason}`);
    return LocateFilterStatus.Reject;
  }

  override async onDataButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    if (!event.viewport) return EventHandled.No;
    // Comes first, as this may be the second click of an area, which must not be taken for a new
    // pick or first point.
    if (await this.selectByPointsEnd(event)) return EventHandled.Yes;
    if (this.selectionMethod !== SelectionMethod.Pick) {
      await this.clearOnMiss(event);
      // A finger begins an area by moving, in `onTouchMoveStart`, so a tap can only clear.
      if (event.inputSource !== InputSource.Touch) await this.selectByPointsStart(event);
      return EventHandled.Yes;
    }
    const hit = await this.locate(event);
    if (hit) {
      // Whoever drew the hit goes first. Only what they leave unhandled is selected, and a hit
      // that can't be selected counts as a miss.
      if ((await this.selectDecoration(event, hit)) === EventHandled.Yes) return EventHandled.Yes;
      if ((await this.processHit(event, hit)) === EventHandled.Yes) return EventHandled.Yes;
    }
    await this.clearOnMiss(event);
    return EventHandled.Yes;
  }

  private locate({ rawPoint, viewport, inputSource }: QoButtonEvent): Promise<HitDetail | undefined> {
    return ToolServices.locateManager.doLocate(new LocateResponse(), true, rawPoint, viewport, inputSource);
  }

  /** Offers a button to whoever has drawn what lies under the cursor. */
  async selectDecoration(event: QoButtonEvent, hit?: HitDetail): Promise<EventHandled> {
    // Callers that have located already pass their hit, which spares a second search.
    const found = hit ?? (await this.locate(event));
    if (!found) return EventHandled.No;
    const { viewManager } = AppServices;
    return found.isElementHit
      ? viewManager.overrideElementButtonEvent(found, event)
      : viewManager.onDecorationButtonEvent(found, event);
  }

  async processHit(event: QoButtonEvent, hit: HitDetail): Promise<EventHandled> {
    if (hit.isModelHit || hit.isMapHit) return EventHandled.No;
    await this.processIds(hit.sourceId, event);
    return EventHandled.Yes;
  }

  override async onResetButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    // While an area is under way, this button gives it up instead of opening a menu.
    if (!this.firstPoint) return this.askForMenu(event);
    this.initSelectTool();
    return EventHandled.Yes;
  }

  /** The menu is about what is selected, and first selects what it is opened on. */
  private async askForMenu(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, viewPoint } = event;
    if (!viewport) return EventHandled.No;
    const hit = await this.locate(event);
    if (hit && (await this.selectDecoration(event, hit)) === EventHandled.Yes) return EventHandled.Yes;
    const { selectionSet } = viewport.varnix;
    // Keeps the selection if the hit is part of it. Otherwise `processHit` applies mode and Ctrl
    // as for a plain click: with 0x21 selected, opening on 0x22 while replacing leaves only 0x22.
    if (hit?.isElementHit && !hit.isModelHit && !selectionSet.has(hit.sourceId)) await this.processHit(event, hit);
    // Without a listener no menu can open, so the button isn't reported as used up.
    if (!selectionSet.isActive || SelectionTool.onMenuWanted.numberOfListeners === 0) return EventHandled.No;
    SelectionTool.onMenuWanted.raiseEvent(viewport, viewPoint);
    return EventHandled.Yes;
  }

  /** Escape gives up a line or a box, and after that the selection. */
  override async onKeyTransition(wentDown: boolean, event: KeyboardEvent): Promise<EventHandled> {
    if (!wentDown || event.key !== "Escape" || this.firstPoint || !this.varnix.selectionSet.isActive)
      return EventHandled.No;
    this.varnix.selectionSet.emptyAll();
    return EventHandled.Yes;
  }

  // Lines and boxes

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    // A drag after a first click goes on with the same area; its end is the second point.
    if (this.firstPoint) return EventHandled.Yes;
    if (event.button === QoButton.Middle) return EventHandled.No;
    ToolServices.ferrix.setCurrHit(undefined);
    // A handle under the cursor takes the drag before a line or box can begin there.
    if ((await this.selectDecoration(event)) === EventHandled.Yes) return EventHandled.Yes;
    if (event.inputSource === InputSource.Touch && this.selectionMethod === SelectionMethod.Pick)
      return EventHandled.No;
    return (await this.selectByPointsStart(event)) ? EventHandled.Yes : EventHandled.No;
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (event.button !== QoButton.Middle && (await this.selectByPointsEnd(event))) return EventHandled.Yes;
    return EventHandled.No;
  }

  override async onMouseMotion({ viewport, viewPoint }: QoButtonEvent): Promise<void> {
    if (!this.firstPoint) return;
    this.lastViewPoint.setFromPoint3d(viewPoint);
    viewport?.invalidateDecorations();
  }

  /** Shift changes what the box takes. */
  override async onModifierKeyTransition(_wentDown: boolean, modifier: QoModifierKeys): Promise<EventHandled> {
    return this.firstPoint && modifier === QoModifierKeys.Shift ? EventHandled.Yes : EventHandled.No;
  }

  async selectByPointsStart({ button, viewport, rawPoint, viewPoint }: QoButtonEvent): Promise<boolean> {
    if (button === QoButton.Middle || !viewport) return false;
    // Ties the area to this viewport: the end must be in the same one, and `decorate` draws in no
    // other.
    this.targetView = viewport;
    // A copy, since the point belongs to the event and has to outlast it here.
    this.firstPoint = rawPoint.clone();
    this.lastViewPoint.setFromPoint3d(viewPoint);
    ToolServices.ferrix.enableLocate(false);
    ToolServices.toolAdmin.setLocateCircleOn(false);
    this.showPrompt(this.selectionMode, this.selectionMethod);
    return true;
  }

  async selectByPointsEnd(event: QoButtonEvent): Promise<boolean> {
    const { firstPoint } = this;
    if (!firstPoint) return false;
    const { viewport, rawPoint, button, isShiftKey } = event;
    if (!viewport || viewport !== this.targetView) {
      // Two points in different views span no area. Answering false lets `onDataButtonUp` treat
      // the click as a fresh one, which may begin a new area here.
      this.initSelectTool();
      return false;
    }
    // The first point is kept in the world and projected only now, so it stays on its place if the
    // view moved between the two clicks.
    const [origin, corner] = [firstPoint, rawPoint].map((point) => viewport.worldToView(point));
    const method = this.getAreaMethod(button);
    const overlap = method === SelectionMethod.Line || isOverlapWanted(origin, corner, isShiftKey);
    // Has to come before `initSelectTool`: `wantPickableDecorations` reads `firstPoint` in there
    // and keeps decorations out of the area while it is set.
    await this.selectByPointsProcess(origin, corner, event, method, overlap);
    this.initSelectTool();
    viewport.invalidateDecorations();
    return true;
  }

  private getAreaMethod(button: QoButton): SelectionMethod {
    // When picking, the button decides: a left drag makes a box and a right drag a line. The
    // method for lines or boxes holds for both buttons.
    const isLine =
      this.selectionMethod === SelectionMethod.Line ||
      (this.selectionMethod === SelectionMethod.Pick && button === QoButton.Reset);
    return isLine ? SelectionMethod.Line : SelectionMethod.Box;
  }

  async selectByPointsProcess(
    origin: XAndY,
    corner: XAndY,
    event: QoButtonEvent,
    method: SelectionMethod,
    overlap: boolean,
  ): Promise<boolean> {
    const { viewport } = event;
    if (!viewport) return false;
    const withDecorations = this.wantPickableDecorations();
    const filter = withDecorations ? undefined : isNoDecoration;
    const ids = await getAreaOrVolumeSelectionCandidates(
      viewport,
      origin,
      corner,
      method,
      overlap,
      filter,
      withDecorations,
    );
    // An area without anything in it counts as a click on nothing and may clear the selection.
    return ids.size > 0 ? this.processIds(ids, event) : this.clearOnMiss(event);
  }

  override decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (!this.firstPoint || viewport !== this.targetView) return;
    // Drawing comes without a button event, so Shift and the button are taken from the current
    // input state.
    const { currentInputState } = ToolServices.toolAdmin;
    const isShiftKey = (currentInputState.qualifiers & QoModifierKeys.Shift) !== 0;
    const start = viewport.worldToView(this.firstPoint);
    drawSelectionArea(context, start, this.lastViewPoint, this.getAreaMethod(currentInputState.lastButton), isShiftKey);
  }

  // Fingers draw lines and boxes where people have asked for these. Otherwise they move the view.

  override async onTouchMoveStart(event: QoTouchEvent, startEvent: QoTouchEvent): Promise<EventHandled> {
    if (!startEvent.isSingleTouch || this.selectionMethod === SelectionMethod.Pick) return EventHandled.No;
    await ToolServices.toolAdmin.convertTouchMoveStartToButtonDownAndMotion(startEvent, event);
    // The converted events may have begun an area or not, for instance if a decoration took the
    // press. Only with a first point does the finger belong to this tool.
    return this.firstPoint ? EventHandled.Yes : EventHandled.No;
  }

  override async onTouchMove({ viewport, viewPoint }: QoTouchEvent): Promise<void> {
    if (this.firstPoint && viewport) await ToolServices.toolAdmin.onMotion(viewport, viewPoint, InputSource.Touch);
  }

  override async onTouchComplete(event: QoTouchEvent): Promise<void> {
    // Becomes a button release so that the area ends as with a mouse.
    if (this.firstPoint) await ToolServices.toolAdmin.convertTouchEndToButtonUp(event);
  }

  override async onTouchCancel(_event: QoTouchEvent): Promise<void> {
    if (this.firstPoint) this.initSelectTool();
  }

  // Settings

  override supplyToolSettingsProperties(): DialogItem[] | undefined {
    if (!this.wantToolSettings()) return undefined;
    // The saved mode may be to remove, from a time when something was selected. It is corrected
    // before the items are made, and saved right away.
    this.restoreToolSettingPropertyValue(this.modeProperty);
    if (this.selectionMode === SelectionMode.Remove && !this.isSelectionActive) {
      this.modeProperty.value = SelectionMode.Replace;
      this.saveMode();
    }
    return [
      this.methodProperty.toDialogItem({ rowPriority: 0, columnIndex: 1 }),
      this.modeProperty.toDialogItem({ rowPriority: 0, columnIndex: 2 }),
    ];
  }

  override async applyToolSettingPropertyChange({ propertyName, value }: DialogPropertySyncItem): Promise<boolean> {
    if (typeof value.value !== "number") return true;
    if (propertyName === this.methodProperty.name) {
      // Taken before the method changes, since only a difference raises an event. From line to box
      // there is none; from picking to box the handles stop.
      const hadManipulators = this.wantEditManipulators();
      this.methodProperty.value = value.value;
      const hasManipulators = this.wantEditManipulators();
      if (hasManipulators !== hadManipulators)
        this.tellManipulators(hasManipulators ? ManipulatorToolEvent.Start : ManipulatorToolEvent.Stop);
    } else if (propertyName === this.modeProperty.name) {
      this.modeProperty.value = value.value;
      if (this.wantToolSettings()) this.saveMode();
    }
    // Also gives up a line or box already begun, whose meaning the new setting could change.
    this.initSelectTool();
    return true;
  }
}
