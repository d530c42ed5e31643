/*
 * Gathers elements into an agenda, then a first point, and hands both to the subclass for
 * processing. On installation the tool decides whether it works on the selection or on what people
 * locate. A data button then runs through two stages, elements and points; a stage that still
 * waits returns a result that ends the event, and one that has enough returns `undefined` and lets
 * the same event go on. The agenda, the anchor point, the start of a drag and the Ctrl key
 * together decide the prompt, cursor and locating, so these are set up again after a change.
 */
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { SelectionSet } from "#frontend/connection/SelectionSet.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, QoButton, type QoButtonEvent, QoModifierKeys } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { getAreaOrVolumeSelectionCandidates, type IdFilter, SelectionMethod } from "./areaSearch.ts";
import { ElementAgenda, ModifyElementSource } from "./ElementAgenda.ts";
import { drawSelectionArea, isOverlapWanted } from "./selectionArea.ts";

/**
 * A tool that does something to elements: to those that are selected already, or to those that people click or draw a box
 * around. Then it takes the points that it needs, and processes the elements in `processAgenda`.
 */
export abstract class ElementSetTool extends PrimitiveTool {
  /**
   * Lets code that holds only the class search an area.
   */
  static readonly getAreaOrVolumeSelectionCandidates = getAreaOrVolumeSelectionCandidates;

  /**
   * Made when `agenda` is first read. The count, the hit filter and the cleanup read this field
   * instead, so that asking about an empty tool doesn't create an agenda.
   */
  private elementAgenda: ElementAgenda | undefined;
  /**
   * Decided in `setPreferredElementSource` alone. While it is true, clicks locate nothing: the
   * agenda is filled from the selection set.
   */
  private usesSelectionSet = false;
  /** A press with Ctrl may begin a box: it counts when the button is released. */
  private isPressPending = false;
  /** Where a box or a line begins, in the world. */
  protected dragStartPoint: Point3d | undefined;
  /** The first point after the elements. */
  protected anchorPoint: Point3d | undefined;
  /**
   * The cursor in view coordinates, kept from the last motion because `decorate` gets no event to
   * read it from.
   */
  private readonly lastViewPoint = { x: 0, y: 0 };

  // What subclasses answer

  /** Whether the tool works on what is selected. */
  protected get allowSelectionSet(): boolean {
    return false;
  }

  /** Whether a selection that the tool can't use is emptied. */
  protected get clearSelectionSet(): boolean {
    // A tool that takes the selection therefore keeps one that is too small: with 2 required and 1
    // selected, that one stays selected while people click others.
    return !this.allowSelectionSet;
  }

  /**
   * The least number of elements, for clicks as well as for the selection. Below it more elements
   * are wanted whether or not Ctrl is down.
   */
  protected get requiredElementCount(): number {
    return 1;
  }

  /** Whether people may draw boxes and lines, with Ctrl. */
  protected get allowDragSelect(): boolean {
    return false;
  }

  /** Whether Ctrl takes elements out again that are in the agenda. */
  protected get controlKeyInvertsSelection(): boolean {
    return this.controlKeyContinuesSelection;
  }

  /** Whether people may add more elements than are required, with Ctrl. */
  protected get controlKeyContinuesSelection(): boolean {
    return false;
  }

  /**
   * Reads the keyboard as it is now, so the answer can change between two calls. With 2 required,
   * it is true at 0 or 1 elements; at 2 or more it is true only while Ctrl is down, the tool lets
   * Ctrl continue, and no anchor point is set.
   */
  protected get wantAdditionalElements(): boolean {
    if (this.isSelectionSetModify) return false;
    if (this.currentElementCount < this.requiredElementCount) return true;
    const isControlDown = (ToolServices.toolAdmin.currentInputState.qualifiers & QoModifierKeys.Control) !== 0;
    return this.controlKeyContinuesSelection && isControlDown && !this.anchorPoint;
  }

  /** Whether points snap to elements. */
  protected get wantFerrix(): boolean {
    return false;
  }

  /** Whether the tool shows what the next point would do. */
  protected get wantDynamics(): boolean {
    return false;
  }

  /** Whether people confirm that the tool works on what is selected. */
  protected get requireAcceptForSelectionSetOperation(): boolean {
    return true;
  }

  /**
   * Matters only when the tool wants dynamics and the operation itself has to be accepted. If this
   * is false then, the dynamics start on installation and the click that accepts comes later.
   */
  protected get requireAcceptForSelectionSetDynamics(): boolean {
    return true;
  }

  /**
   * May return fewer elements than are selected, which is why `buildSelectionSetAgenda` counts
   * again what comes out of here.
   */
  protected async getSelectionSetCandidates(selectionSet: SelectionSet): Promise<Id64Arg> {
    return new Set(
      [...selectionSet.elements].filter((id) => this.isElementIdValid(id, ModifyElementSource.SelectionSet)),
    );
  }

  /** Returns what a click on an element adds: that element, or also what belongs to it. */
  protected async getLocateCandidates(hit: HitDetail): Promise<Id64Arg> {
    return hit.sourceId;
  }

  /**
   * Asked by `filterHit` about elements that aren't in the agenda yet; `false` rejects the hit.
   * What `getLocateCandidates` adds beside the hit isn't asked about here.
   */
  protected async isElementValidForOperation(hit: HitDetail, _response?: LocateResponse): Promise<boolean> {
    return hit.isElementHit;
  }

  /**
   * Called after the agenda has changed, by adding, removing or replacing. When a group is added,
   * its source is set before this runs.
   */
  protected async onAgendaModified(): Promise<void> {}

  /** Whether the tool has all points that it needs. */
  protected wantProcessAgenda(_event: QoButtonEvent): boolean {
    // The first point is enough by default, so the press that sets the anchor point also processes
    // the agenda. A tool with two points returns `false` for the first.
    return true;
  }

  /**
   * Resolves to whether dynamics began with this call. While they are running it leaves them
   * alone, so it can be called after each point.
   */
  protected async initAgendaDynamics(): Promise<boolean> {
    if (AppServices.viewManager.inDynamicsMode) return false;
    this.beginDynamics();
    return true;
  }

  /** Does the tool's work. */
  protected abstract processAgenda(event: QoButtonEvent): Promise<void>;

  /** Does it at once for what is selected. */
  protected async processAgendaImmediate(): Promise<void> {}

  /**
   * Both ways of processing end here: the accepted click, and the immediate one for a selection.
   */
  protected async onProcessComplete(): Promise<void> {
    await this.onReinitialize();
  }

  /**
   * Turns the tool's state into a mode. Locating and snapping exclude each other: as long as
   * elements are wanted, the cursor has to find whole elements and not points on them. While a box
   * is drawn, locating is off. Call it after a change to the agenda, the anchor point, the drag or
   * Ctrl, for nothing here follows those by itself.
   */
  protected setupAndPromptForNextAction(): void {
    const isLocating = this.wantAdditionalElements && !this.isSelectByPoints;
    const isSnapping = this.wantFerrix && !isLocating;
    const { viewManager } = AppServices;
    const cursor = this.isSelectByPoints || isSnapping ? viewManager.crossHairCursor : undefined;
    this.changeLocateState(isLocating, isSnapping, cursor ?? "default");
    this.provideToolAssistance();
  }

  /**
   * The first case that holds wins: an open box, then missing elements, then a selection that
   * waits to be accepted, then points. With a selection in use, the prompt goes from "Accept" to
   * "NextPoint" once the anchor point is set.
   */
  protected provideToolAssistance(): void {
    const name = this.isSelectByPoints
      ? "OppositeCorner"
      : this.wantAdditionalElements
        ? "IdentifyElement"
        : this.isSelectionSetModify && !this.anchorPoint
          ? "Accept"
          : "NextPoint";
    coreToolTexts.outputPromptByKey(`ElementSet.Prompts.${name}`, undefined, this.iconSpec);
  }

  // State

  get agenda(): ElementAgenda {
    this.elementAgenda ??= new ElementAgenda(this.varnix);
    return this.elementAgenda;
  }

  get currentElementCount(): number {
    return this.elementAgenda?.length ?? 0;
  }

  /** Whether the tool works on what was selected when it began. */
  get isSelectionSetModify(): boolean {
    return this.usesSelectionSet;
  }

  get isSelectByPoints(): boolean {
    return this.dragStartPoint !== undefined;
  }

  /**
   * The source has to be chosen before the prompt, which depends on it. Immediate processing comes
   * last, because it can already finish the work and start the tool over.
   */
  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setPreferredElementSource();
    ToolServices.locateManager.initToolLocate();
    this.setupAndPromptForNextAction();
    if (this.isSelectionSetModify) await this.doProcessSelectionSetImmediate();
  }

  override async onCleanup(): Promise<void> {
    this.elementAgenda?.clear();
    this.endDynamics();
  }

  /**
   * Nothing in this class drops the agenda or the points on suspension, so only the prompt is put
   * back.
   */
  override async onUnsuspend(): Promise<void> {
    this.provideToolAssistance();
  }

  /**
   * Chooses between the selection and clicks. With 2 required, 3 selected elements are used, while
   * 1 is not and is emptied if `clearSelectionSet` says so. A set can be active without holding
   * elements; people are told about that. The count is taken before ids are checked for validity.
   */
  protected setPreferredElementSource(): void {
    this.usesSelectionSet = false;
    const { selectionSet } = this.varnix;
    if (!selectionSet.isActive) return;
    if (this.allowSelectionSet) {
      if (selectionSet.elements.size === 0) tell("ActiveSSWithoutElems");
      else this.usesSelectionSet = selectionSet.elements.size >= this.requiredElementCount;
    }
    if (!this.usesSelectionSet && this.clearSelectionSet) selectionSet.emptyAll();
  }

  // Filling the agenda

  async buildSelectionSetAgenda(selectionSet: SelectionSet): Promise<boolean> {
    const candidates = await this.getSelectionSetCandidates(selectionSet);
    // Counts what is left after filtering: of two selected ids, one of them transient, a tool that
    // needs 2 gets only 1, and people are told. The caller starts the tool over on `false`.
    if (Id64.sizeOf(candidates) < this.requiredElementCount || !this.agenda.add(candidates)) {
      tell("NoSSElems");
      return false;
    }
    return this.endGroup(ModifyElementSource.SelectionSet);
  }

  /**
   * Resolves to whether the agenda changed. A hit that is in it already is taken out if Ctrl is
   * down and the tool inverts; otherwise nothing happens. Removing concerns the id that was hit,
   * whereas adding takes all that `getLocateCandidates` returns.
   */
  async buildLocateAgenda(hit: HitDetail): Promise<boolean> {
    if (this.agenda.has(hit.sourceId)) {
      if (!isControlDown() || !this.controlKeyInvertsSelection || !this.agenda.remove(hit.sourceId)) return false;
      await this.onAgendaModified();
      return true;
    }
    if (!this.agenda.add(await this.getLocateCandidates(hit))) return false;
    return this.endGroup(ModifyElementSource.Selected);
  }

  async buildDragSelectAgenda(
    viewport: ScreenViewport,
    origin: XAndY,
    corner: XAndY,
    method: SelectionMethod,
    overlap: boolean,
  ): Promise<boolean> {
    const ids = await this.getDragSelectCandidates(viewport, origin, corner, method, overlap);
    // Ctrl is read when the box ends. With A and B in the agenda and a box around B and C,
    // inverting leaves A and C, while adding gives A, B and C.
    const isInverted = isControlDown() && this.controlKeyInvertsSelection;
    if (!(isInverted ? this.agenda.invert(ids) : this.agenda.add(ids))) return false;
    // What was only removed leaves the groups as they were.
    const source = this.agenda.getSource();
    // A source that is known already is written back unchanged; only an unknown one is marked as
    // coming from a drag.
    return this.endGroup(source === ModifyElementSource.Unknown ? ModifyElementSource.DragSelect : source);
  }

  /**
   * Each way of adding ends here. The source is set first, so that `onAgendaModified` can rely on
   * it.
   */
  private async endGroup(source: ModifyElementSource): Promise<true> {
    this.agenda.setSource(source);
    await this.onAgendaModified();
    return true;
  }

  async getDragSelectCandidates(
    viewport: ScreenViewport,
    origin: XAndY,
    corner: XAndY,
    method: SelectionMethod,
    overlap: boolean,
  ): Promise<Set<Id64String>> {
    // Decorations follow the same locate option in this filter and in the argument to the search,
    // so the two agree.
    const filter: IdFilter = (id) => this.isElementIdValid(id, ModifyElementSource.DragSelect);
    const { allowDecorations } = ToolServices.locateManager.options;
    return getAreaOrVolumeSelectionCandidates(viewport, origin, corner, method, overlap, filter, allowDecorations);
  }

  /** Returns the element with its parent and what else belongs to that, and with what belongs to itself. */
  async getGroupIds(id: Id64String): Promise<Set<Id64String>> {
    // Holds the element from the start, so the result is never empty, even if the query finds
    // nothing or fails.
    const ids = new Set([id]);
    // The first condition finds the children, the second all that share the element's parent. If P
    // has the children A and B, and A has the child C, asking for A gives the rows A, B and C, and
    // P comes in as a parent id. An element without a parent matches only through its children,
    // because comparing with NULL is never true.
    const query = `SELECT EntoInstanceId AS id, Parent.Id AS parentId FROM FundoCore.GeometricElement
      WHERE Parent.Id=:id OR Parent.Id=(SELECT Parent.Id FROM FundoCore.GeometricElement WHERE EntoInstanceId=:id)`;
    const reader = this.varnix.createQueryReader(query, new QueryBinder().bindId("id", id), {
      rowFormat: QueryRowFormat.UseEntoSqlPropertyNames,
    });
    try {
      for await (const row of reader) {
        // Both conditions compare the parent with a value, so a row that matches has one and this
        // is never the text "null".
        ids.add(String(row.parentId));
        ids.add(String(row.id));
      }
    } catch {
      // What was found so far still belongs together.
    }
    return ids;
  }

  /**
   * What counts as valid depends on where the id comes from. A selection may not bring in
   * transient ids, and a drag may only if decorations can be located.
   */
  isElementIdValid(id: Id64String, source: ModifyElementSource): boolean {
    switch (source) {
      case ModifyElementSource.Selected:
        return true;
      case ModifyElementSource.SelectionSet:
        return Id64.isValid(id) && !Id64.isTransientId64(id);
      case ModifyElementSource.DragSelect:
        return Id64.isValid(id) && (ToolServices.locateManager.options.allowDecorations || !Id64.isTransientId64(id));
      // Any other source, `Unknown` among them, admits nothing.
      default:
        return false;
    }
  }

  // Locating

  override async filterHit(hit: HitDetail, response?: LocateResponse): Promise<LocateFilterStatus> {
    const { Accept, Reject } = LocateFilterStatus;
    if (this.elementAgenda?.has(hit.sourceId)) {
      // An element in the agenda can be hit again to take it out with Ctrl. If the tool doesn't
      // invert, the hit is accepted too, but `buildLocateAgenda` then leaves the agenda as it is.
      // Neither case asks `isElementValidForOperation` again.
      if (isControlDown() || !this.controlKeyInvertsSelection) return Accept;
      if (response) response.explanation = coreToolTexts.translate("ElementSet.Error.AlreadySelected");
      return Reject;
    }
    return (await this.isElementValidForOperation(hit, response)) ? Accept : Reject;
  }

  /** Adds what is under the cursor; without `newSearch`, the next one there in place of the last. */
  async doLocate(event: QoButtonEvent, newSearch: boolean): Promise<boolean> {
    const { rawPoint, viewport, inputSource } = event;
    const { locateManager } = ToolServices;
    const hit = await locateManager.doLocate(new LocateResponse(), newSearch, rawPoint, viewport, inputSource);
    if (newSearch) return hit !== undefined && (await this.buildLocateAgenda(hit));
    // Has to be found out before the last group goes: after that, the element just removed would
    // look new and come straight back.
    const isNew = hit !== undefined && !this.agenda.has(hit.sourceId);
    // With A as the last group and B as the next hit, A goes and B takes its place. If there is no
    // next hit, A still goes, which may leave the agenda empty.
    this.agenda.popGroup();
    // `buildLocateAgenda` reports its own change. When it adds nothing, the removal above still
    // has to be reported.
    if (!isNew || !(await this.buildLocateAgenda(hit))) await this.onAgendaModified();
    return true;
  }

  /**
   * Answers the reset button. A tool that works on the selection starts over; otherwise either the
   * last element is replaced by the next one under the cursor, or snapping moves on to its next
   * hit.
   */
  async chooseNextHit(event: QoButtonEvent): Promise<EventHandled> {
    if (this.isSelectionSetModify) {
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    const { ferrix, locateManager } = ToolServices;
    if (this.currentElementCount > 0) {
      const { currHit } = ferrix;
      // When the cursor points at something other than what was last located and more elements are
      // wanted, reset is about that new hit, and the agenda keeps what it has.
      const isOtherHit = currHit !== undefined && !currHit.isSameHit(locateManager.currHit);
      if (!this.wantAdditionalElements || !isOtherHit) {
        await this.doLocate(event, false);
        // No other hit was left to replace the last element, so the tool begins again.
        if (this.agenda.isEmpty) {
          await this.onReinitialize();
          return EventHandled.Yes;
        }
        this.setupAndPromptForNextAction();
        return EventHandled.No;
      }
    }
    await ferrix.resetButton();
    return EventHandled.No;
  }

  override async onResetButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    await this.chooseNextHit(event);
    // The next hit has been chosen: nobody else has to.
    return EventHandled.Yes;
  }

  // Boxes and lines

  useOverlapSelection(event: QoButtonEvent): boolean {
    const { viewport, isShiftKey } = event;
    if (!viewport || !this.dragStartPoint) return false;
    return isOverlapWanted(viewport.worldToView(this.dragStartPoint), viewport.worldToView(event.point), isShiftKey);
  }

  async selectByPointsStart(event: QoButtonEvent): Promise<boolean> {
    const { button, isControlKey } = event;
    // Needs Ctrl at the start of the drag and a tool that still wants elements. The middle button
    // is refused; of the others, reset draws a line and the data button a box.
    if (button === QoButton.Middle || !isControlKey || !this.allowDragSelect || !this.wantAdditionalElements)
      return false;
    this.dragStartPoint = event.point.clone();
    // The press has turned into a drag, so its release must not count as a click as well.
    this.isPressPending = false;
    this.setupAndPromptForNextAction();
    return true;
  }

  /**
   * Ends the drag in any case, and returns `false` if none was open or the event has no viewport.
   * Without a viewport nothing is searched.
   */
  async selectByPointsEnd(event: QoButtonEvent): Promise<boolean> {
    const { dragStartPoint } = this;
    if (!dragStartPoint) return false;
    const { viewport, button } = event;
    if (viewport) {
      // Both ends are converted only now, so the start keeps its place in the world even if the
      // view has moved during the drag.
      const [origin, corner] = [dragStartPoint, event.point].map((point) => viewport.worldToView(point));
      const isLine = button === QoButton.Reset;
      const method = isLine ? SelectionMethod.Line : SelectionMethod.Box;
      // A line encloses nothing, so it can only take what it crosses.
      const overlap = isLine || isOverlapWanted(origin, corner, event.isShiftKey);
      await this.buildDragSelectAgenda(viewport, origin, corner, method, overlap);
    }
    // Cleared before the prompt is chosen, which would otherwise still ask for the opposite
    // corner.
    this.dragStartPoint = undefined;
    this.setupAndPromptForNextAction();
    viewport?.invalidateDecorations();
    return viewport !== undefined;
  }

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    return (await this.selectByPointsStart(event)) ? EventHandled.Yes : EventHandled.No;
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (!this.isSelectByPoints) return super.onMouseEndDrag(event);
    await this.selectByPointsEnd(event);
    // The drag belonged to the tool even if the box found nothing.
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    const { x, y } = event.viewPoint;
    Object.assign(this.lastViewPoint, { x, y });
    if (this.isSelectByPoints) event.viewport?.invalidateDecorations();
  }

  override decorate(context: DecorateContext): void {
    const { dragStartPoint } = this;
    // The last cursor position is in the coordinates of the view under the cursor, and would be
    // wrong in another one.
    if (!dragStartPoint || context.viewport !== ToolServices.toolAdmin.cursorView) return;
    const { button, qualifiers } = ToolServices.toolAdmin.currentInputState;
    // Which button is dragging tells a line from a box here, as the button of the event does in
    // `selectByPointsEnd`.
    const isLine = button[QoButton.Reset].isDragging;
    const start = context.viewport.worldToView(dragStartPoint);
    const isShiftKey = (qualifiers & QoModifierKeys.Shift) !== 0;
    drawSelectionArea(
      context,
      start,
      this.lastViewPoint,
      isLine ? SelectionMethod.Line : SelectionMethod.Box,
      isShiftKey,
    );
  }

  override async onModifierKeyTransition(
    _wentDown: boolean,
    modifier: QoModifierKeys,
    _event: KeyboardEvent,
  ): Promise<EventHandled> {
    if (this.isSelectionSetModify) return EventHandled.No;
    // Shift has a part in whether the box takes what it only overlaps, so during a drag it is the
    // one key that counts.
    if (this.isSelectByPoints) return modifier === QoModifierKeys.Shift ? EventHandled.Yes : EventHandled.No;
    if (modifier !== QoModifierKeys.Control || this.anchorPoint || !this.controlKeyContinuesSelection)
      return EventHandled.No;
    // With 1 of 2 elements, more are wanted with or without Ctrl, so unless the tool snaps there
    // is nothing to set up again.
    if (this.currentElementCount < this.requiredElementCount && !this.wantFerrix) return EventHandled.No;
    this.setupAndPromptForNextAction();
    return EventHandled.Yes;
  }

  // Clicks

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    return this.processDataButton(event);
  }

  override async onDataButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    return this.processDataButton(event);
  }

  async processDataButton(event: QoButtonEvent): Promise<EventHandled> {
    // Releases are ignored, except after a press with Ctrl that was put off because it could have
    // begun a box.
    if (!event.isDown && !this.isPressPending) return EventHandled.No;
    // The second stage runs on the same event. With 1 element required and one point, a single
    // press takes the element, sets the anchor point and processes the agenda.
    const gathered = (await this.gatherElements(event)) ?? (await this.gatherInput(event));
    if (gathered !== undefined) return gathered;
    // Has to come before `onProcessComplete`, which starts the tool over.
    await this.processAgenda(event);
    await this.onProcessComplete();
    return EventHandled.Yes;
  }

  /** Returns `undefined` when there are elements enough. */
  protected async gatherElements(event: QoButtonEvent): Promise<EventHandled | undefined> {
    // Read and cleared at once, so that a press that was put off is used by one release at most.
    const isPressPending = this.isPressPending;
    this.isPressPending = false;
    if (this.isSelectionSetModify) {
      // The agenda is filled already if dynamics began on installation or an earlier click
      // accepted the selection; it must not be built twice.
      if (!this.agenda.isEmpty || (await this.buildSelectionSetAgenda(this.varnix.selectionSet))) return undefined;
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    if (!this.wantAdditionalElements) return undefined;
    // Waits for the release, since a drag may follow. If one does, `selectByPointsStart` clears
    // the flag; if not, the release comes back here and locates.
    if (event.isControlKey && this.allowDragSelect && event.isDown && !isPressPending) {
      this.isPressPending = true;
      return EventHandled.No;
    }
    if (!(await this.doLocate(event, true))) return EventHandled.No;
    // Asked again because the new element may have completed the count. If Ctrl is still down and
    // continues the selection, the tool goes on asking for elements.
    if (!this.wantAdditionalElements) return undefined;
    this.setupAndPromptForNextAction();
    return EventHandled.No;
  }

  /** Returns `undefined` when there are points enough. */
  protected async gatherInput(event: QoButtonEvent): Promise<EventHandled | undefined> {
    // Only the first point becomes the anchor and the origin for the hints; later ones reach the
    // subclass through the event.
    if (!this.anchorPoint) {
      this.anchorPoint = event.point.clone();
      const hints = new TrivecHintBuilder();
      hints.setOriginAlways = true;
      hints.setOrigin(this.anchorPoint);
      hints.sendHints(false);
    }
    // Dynamics begin only if another point is needed. The click that completes the input goes
    // straight to processing.
    if (this.wantProcessAgenda(event)) return undefined;
    if (this.wantDynamics) await this.initAgendaDynamics();
    this.setupAndPromptForNextAction();
    return EventHandled.No;
  }

  /**
   * Does nothing by default, for the selection waits for a click. Without the need to accept, it
   * processes the agenda and completes. If only the dynamics need no accepting, it fills the
   * agenda and shows them, and a later click processes it. `processAgendaImmediate` is empty in
   * this class, so a tool that does without accepting has to supply it.
   */
  protected async doProcessSelectionSetImmediate(): Promise<void> {
    const isImmediate = !this.requireAcceptForSelectionSetOperation;
    if (!isImmediate && !(this.wantDynamics && !this.requireAcceptForSelectionSetDynamics)) return;
    if (!(await this.buildSelectionSetAgenda(this.varnix.selectionSet))) return this.onReinitialize();
    if (isImmediate) {
      await this.processAgendaImmediate();
      await this.onProcessComplete();
    } else await this.initAgendaDynamics();
  }
}

/**
 * Reads the current input state and not an event, for callers such as `filterHit` that have none.
 */
function isControlDown(): boolean {
  return (ToolServices.toolAdmin.currentInputState.qualifiers & QoModifierKeys.Control) !== 0;
}

function tell(name: "ActiveSSWithoutElems" | "NoSSElems"): void {
  const text = coreToolTexts.translate(`ElementSet.Error.${name}`);
  ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text));
}
