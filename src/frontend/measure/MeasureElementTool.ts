import { MassPropertiesOperation, type MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { followGeometry } from "#frontend/connection/followGeometry.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { type HitDetail, HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateFilterStatus, LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { MeasureLabel } from "./MeasureLabel.ts";
import { MeasureMarker } from "./MeasureMarker.ts";
import {
  createMeasureToolTip,
  drawMeasurement,
  keptMeasurements,
  type Measurement,
  reportMeasurement,
} from "./Measurement.ts";
import { createMeasureFormatter } from "./measureFormats.ts";

/** One element that was clicked, or all that were selected together. */
interface MeasuredElements extends Measurement {
  readonly ids: readonly Id64String[];
  readonly marker: MeasureMarker;
  readonly amount: number;
  /** Elements that stand out because they were measured. */
  readonly hilited: readonly Id64String[];
}

/** How long the cursor rests on an element before it is asked whether that can be measured, in milliseconds. */
const restTime = 50;

const kinds = {
  [MassPropertiesOperation.AccumulateLengths]: ["Length", "LENGTH", "Units.M", "length"],
  [MassPropertiesOperation.AccumulateAreas]: ["Area", "AREA", "Units.SQ_M", "area"],
  [MassPropertiesOperation.AccumulateVolumes]: ["Volume", "VOLUME", "Units.CUB_M", "volume"],
} as const;

/** Adds up the lengths, areas or volumes of the elements that people click, or of those that are selected. */
export abstract class MeasureElementTool extends PrimitiveTool {
  /** What is known of single elements. */
  private readonly checkedIds = new Map<Id64String, Promise<MassPropertiesResponseProps>>();
  /** The elements among them that can't be measured. */
  private readonly refusedIds = new Set<Id64String>();
  private readonly measured: MeasuredElements[] = [];
  private totalLabel: MeasureLabel | undefined;
  private restTimer: ReturnType<typeof setTimeout> | undefined;
  private hasEnded = false;
  private stopListening: (() => void) | undefined;
  private readonly format: (value: number) => string | undefined;

  constructor() {
    super();
    const [, kindOfQuantity, unit] = kinds[this.getOperation()];
    this.format = createMeasureFormatter(`DefaultToolsUnits.${kindOfQuantity}`, unit);
  }

  abstract getOperation(): MassPropertiesOperation;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
    const { targetView } = this;
    if (!targetView) return;
    this.stopListening = followGeometry(targetView.varnix, () => {
      this.checkedIds.clear();
      this.refusedIds.clear();
    });
    // Many elements take a while, in which people may go on.
    this.doMeasureSelectedElements(targetView).catch(UnexpectedErrors.handle);
  }

  override async onCleanup(): Promise<void> {
    this.hasEnded = true;
    this.stopListening?.();
    clearTimeout(this.restTimer);
    for (const { hilited } of this.measured) this.endHilite(hilited);
    const [last] = this.measured.slice(-1);
    keptMeasurements.add(this.measured.splice(0));
    if (last && this.totalLabel) keptMeasurements.add([{ view: last.view, label: this.totalLabel }]);
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  private setupAndPromptForNextAction(): void {
    this.initLocateElements(true, false, "default");
    this.showPrompt();
  }

  private showPrompt(): void {
    const [name] = kinds[this.getOperation()];
    coreToolTexts.outputPromptByKey(`Measure.Elements.Prompts.${name}`);
  }

  // Which elements can be measured

  private check(id: Id64String): Promise<MassPropertiesResponseProps> {
    const known = this.checkedIds.get(id);
    if (known) return known;
    const response = this.varnix.getMassProperties({ operation: this.getOperation(), candidates: [id] });
    this.checkedIds.set(id, response);
    response.then(
      ({ status }) => status !== CorvaneStatus.SUCCESS && this.refusedIds.add(id),
      // The next one who asks may have more luck.
      () => this.checkedIds.delete(id),
    );
    return response;
  }

  /**
   * While the cursor moves, what isn't known yet counts as measurable: it is found out when the cursor rests, and nothing
   * waits for it. A click waits.
   */
  override async filterHit(hit: HitDetail, response?: LocateResponse): Promise<LocateFilterStatus> {
    const { Accept, Reject } = LocateFilterStatus;
    const { sourceId: id, isElementHit, hitSource } = hit;
    if (!isElementHit) return Reject;
    if (this.refusedIds.has(id)) return this.refuse(response);
    if (this.measured.some(({ ids }) => ids.includes(id))) {
      if (response) response.explanation = coreToolTexts.translate("Measure.Elements.AlreadyMeasured");
      return Reject;
    }
    if (hitSource === HitSource.MotionLocate) {
      clearTimeout(this.restTimer);
      if (!this.checkedIds.has(id)) this.restTimer = setTimeout(() => this.checkLater(id), restTime);
      return Accept;
    }
    return (await this.check(id)).status === CorvaneStatus.SUCCESS ? Accept : this.refuse(response);
  }

  /** Says why an element can't be measured. */
  private refuse(response: LocateResponse | undefined): LocateFilterStatus {
    const [name] = kinds[this.getOperation()];
    if (response) response.explanation = coreToolTexts.translate(`Measure.Elements.Without.${name}`);
    return LocateFilterStatus.Reject;
  }

  private checkLater(id: Id64String): void {
    this.check(id).then(
      () => {
        if (this.refusedIds.has(id) && !this.hasEnded) ToolServices.toolAdmin.simulateMotionEvent();
      },
      // A click on the element asks again, and fails for people to see.
      () => {},
    );
  }

  // Measuring

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, rawPoint, inputSource } = event;
    if (!viewport) return EventHandled.No;
    const hit = await ToolServices.locateManager.doLocate(new LocateResponse(), true, rawPoint, viewport, inputSource);
    if (!hit) return EventHandled.Yes;
    const { sourceId: id, modelId, viewAttachmentId, inSectionDrawingAttachment } = hit;
    const response = await this.check(id);
    const shown =
      modelId === undefined
        ? undefined
        : viewport.view.computeDisplayTransform({
            modelId,
            elementId: id,
            viewAttachmentId,
            inSectionDrawingAttachment,
          });
    const centroid = Point3d.fromJSON(response.centroid);
    const hilited = this.varnix.selectionSet.has(id) ? [] : [id];
    this.varnix.hilited.add({ elements: hilited });
    this.accept(viewport, response, [id], hilited, shown?.multiplyPoint3d(centroid) ?? centroid);
    return EventHandled.Yes;
  }

  /** Measures what is selected, all together. */
  async doMeasureSelectedElements(viewport: ScreenViewport): Promise<void> {
    const ids = [...viewport.varnix.selectionSet.elements].filter(
      (id) => Id64.isValid(id) && !Id64.isTransientId64(id),
    );
    if (ids.length === 0) return;
    coreToolTexts.outputPromptByKey("Measure.Elements.Prompts.Measuring");
    try {
      const request = { operation: this.getOperation(), candidates: ids };
      const response = await viewport.varnix.getMassProperties(request);
      if (response.status !== CorvaneStatus.SUCCESS || viewport.isDisposed) return;
      const location = viewport.view.isSpatialView()
        ? Point3d.fromJSON(response.centroid)
        : viewport.npcToWorld({ x: 0.5, y: 0.5, z: 0.5 });
      this.accept(viewport, response, ids, [], location);
    } finally {
      if (ToolServices.isRunning && ToolServices.toolAdmin.activeTool === this) this.showPrompt();
    }
  }

  private accept(
    viewport: ScreenViewport,
    response: MassPropertiesResponseProps,
    ids: readonly Id64String[],
    hilited: readonly Id64String[],
    location: Point3d,
  ): void {
    const amount = this.getResultValue(this.getOperation(), response);
    const value = this.format(amount);
    const label = `${keptMeasurements.count + this.measured.length + 1}`;
    const [name] = kinds[this.getOperation()];
    const writeValue = () => this.format(amount);
    const createTitle = () =>
      createMeasureToolTip([
        [name, writeValue()],
        ["ElementCount", ids.length.toLocaleString()],
      ]);
    const marker = new MeasureMarker(label, createTitle, location, undefined, writeValue);
    const measured = { view: viewport.view, marker, ids, hilited, amount };
    // Another tool may have begun meanwhile. The result is welcome all the same.
    if (this.hasEnded) {
      keptMeasurements.add([measured]);
      if (value !== undefined) reportMeasurement(name, value);
      return;
    }
    this.measured.push(measured);
    this.updateTotals();
    viewport.invalidateDecorations();
  }

  getResultValue(operation: MassPropertiesOperation, response: MassPropertiesResponseProps): number {
    return response[kinds[operation][3]] ?? 0;
  }

  private updateTotals(): void {
    const total = this.measured.reduce((sum, { amount }) => sum + amount, 0);
    const text = total > 0 ? this.format(total) : undefined;
    const last = this.measured.at(-1);
    this.totalLabel = undefined;
    if (!last || text === undefined) return;
    // A single one has its value beside its number.
    if (this.measured.length > 1)
      this.totalLabel = new MeasureLabel(
        last.marker.worldLocation,
        () => `${coreToolTexts.translate("Measure.Labels.Total")}: ${this.format(total)}`,
      );
    reportMeasurement(kinds[this.getOperation()][0], text);
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    const last = this.measured.pop();
    if (!last) return false;
    this.endHilite(last.hilited);
    if (this.measured.length === 0) await this.onReinitialize();
    else {
      this.updateTotals();
      this.setupAndPromptForNextAction();
    }
    return true;
  }

  private endHilite(ids: readonly Id64String[]): void {
    const { selectionSet, hilited } = this.varnix;
    hilited.remove({ elements: ids.filter((id) => !selectionSet.has(id)) });
  }

  override decorate(context: DecorateContext): void {
    for (const measured of this.measured) drawMeasurement(context, measured);
    this.totalLabel?.addDecoration(context);
  }

  override decorateSuspended(context: DecorateContext): void {
    this.decorate(context);
  }
}

/** Adds up the lengths of lines and curves. */
export class MeasureLengthTool extends MeasureElementTool {
  static override toolId = "Measure.Length";
  static override iconSpec = "icon-measure";

  override getOperation(): MassPropertiesOperation {
    return MassPropertiesOperation.AccumulateLengths;
  }
}

/** Adds up the areas of surfaces. */
export class MeasureAreaTool extends MeasureElementTool {
  static override toolId = "Measure.Area";
  static override iconSpec = "icon-measure-area";

  override getOperation(): MassPropertiesOperation {
    return MassPropertiesOperation.AccumulateAreas;
  }
}

/** Adds up the volumes of bodies. */
export class MeasureVolumeTool extends MeasureElementTool {
  static override toolId = "Measure.Volume";
  static override iconSpec = "icon-measure-3d";

  override getOperation(): MassPropertiesOperation {
    return MassPropertiesOperation.AccumulateVolumes;
  }
}
