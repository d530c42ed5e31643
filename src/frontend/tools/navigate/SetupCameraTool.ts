import { LinePixels } from "#common/symbology/LinePixels.ts";
import { type DialogItem, DialogProperty, type DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { createQuantityDescription } from "#frontend/property/QuantityDescription.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { CoordinateLockOverrides } from "#frontend/tools/input/InteractiveTool.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ToolSettingProperty } from "#frontend/tools/input/SettingsTool.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";

/** Places the camera of a view by two points: where it stands, and what it looks at. */
export class SetupCameraTool extends PrimitiveTool {
  static override toolId: string = "View.SetupCamera";
  static override iconSpec = "icon-camera-location";

  viewport: ScreenViewport | undefined;
  protected haveEyePt = false;
  protected readonly eyePtWorld = Point3d.createZero();
  protected readonly targetPtWorld = Point3d.createZero();
  private settings: Readonly<Record<"cameraHeight" | "targetHeight", Setting>> | undefined;

  /** Before the keys of the tool's prompts. */
  protected get promptPrefix(): string {
    return "SetupCamera";
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setupAndPromptForNextAction();
  }

  override async onRestartTool(): Promise<void> {
    this.haveEyePt = false;
    this.viewport?.invalidateDecorations();
    this.setupAndPromptForNextAction();
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  private setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, "crosshair", CoordinateLockOverrides.All);
    this.showPrompt();
  }

  private showPrompt(): void {
    const name = this.haveEyePt ? "NextPoint" : "FirstPoint";
    coreToolTexts.outputPromptByKey(`View.${this.promptPrefix}.Prompts.${name}`, undefined, this.iconSpec);
  }

  // Points

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport || (!this.viewport && !viewport.view.allow3dManipulations())) return EventHandled.Yes;
    this.viewport ??= viewport;
    if (viewport.varnix !== this.viewport.varnix) {
      if (!this.haveEyePt) this.viewport = viewport;
      return EventHandled.Yes;
    }
    this.targetPtWorld.setFromPoint3d(event.point);
    if (this.haveEyePt) {
      this.doManipulation();
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    this.eyePtWorld.setFromPoint3d(event.point);
    this.haveEyePt = true;
    this.setupAndPromptForNextAction();
    return EventHandled.Yes;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    await (this.haveEyePt ? this.onReinitialize() : this.exitTool());
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    if (!this.haveEyePt || event.viewport?.varnix !== this.viewport?.varnix) return;
    this.targetPtWorld.setFromPoint3d(event.point);
    event.viewport?.invalidateDecorations();
  }

  doManipulation(): void {
    const { viewport } = this;
    if (!viewport?.view.is3d() || !viewport.view.allow3dManipulations()) return;
    const status = (viewport.view as CameraViewState).lookAt({
      eyePoint: this.getAdjustedEyePoint(),
      targetPoint: this.getAdjustedTargetPoint(),
      upVector: Vector3d.unitZ(),
      lensAngle: ToolSettings.walkCameraAngle,
    });
    if (status === ViewStatus.Success) viewport.synchWithView({ animateFrustumChange: true });
  }

  /** The point where the camera stands, raised by its height if that is set. */
  getAdjustedEyePoint(): Point3d {
    const height = this.useCameraHeightProperty.value ? Number(this.cameraHeightProperty.value) : this.defaultHeight;
    return this.eyePtWorld.plusXYZ(0, 0, height);
  }

  getAdjustedTargetPoint(): Point3d {
    const height = this.useTargetHeightProperty.value ? Number(this.targetHeightProperty.value) : this.defaultHeight;
    return this.targetPtWorld.plusXYZ(0, 0, height);
  }

  /** How high above its point the camera is while nobody has set that, in metres. */
  protected get defaultHeight(): number {
    return 0;
  }

  // Settings

  private getSetting(name: "cameraHeight" | "targetHeight"): Setting {
    this.settings ??= {
      cameraHeight: createSetting("cameraHeight", "CameraHeight"),
      targetHeight: createSetting("targetHeight", "TargetHeight"),
    };
    return this.settings[name];
  }

  get cameraHeightProperty(): ToolSettingProperty {
    return this.getSetting("cameraHeight").height;
  }

  get useCameraHeightProperty(): ToolSettingProperty {
    return this.getSetting("cameraHeight").lock;
  }

  get targetHeightProperty(): ToolSettingProperty {
    return this.getSetting("targetHeight").height;
  }

  get useTargetHeightProperty(): ToolSettingProperty {
    return this.getSetting("targetHeight").lock;
  }

  override supplyToolSettingsProperties(): DialogItem[] {
    const [useCamera, useTarget] = [this.useCameraHeightProperty, this.useTargetHeightProperty];
    const [camera, target] = [this.cameraHeightProperty, this.targetHeightProperty];
    this.initializeToolSettingPropertyValues([useCamera, useTarget, camera, target]);
    return [
      camera.toDialogItem(
        { rowPriority: 1, columnIndex: 1 },
        useCamera.toDialogItem({ rowPriority: 1, columnIndex: 0 }),
      ),
      target.toDialogItem(
        { rowPriority: 2, columnIndex: 1 },
        useTarget.toDialogItem({ rowPriority: 2, columnIndex: 0 }),
      ),
    ];
  }

  override async applyToolSettingPropertyChange(change: DialogPropertySyncItem): Promise<boolean> {
    const isChanged = this.changeToolSettingPropertyValue(change);
    if (isChanged) this.viewport?.invalidateDecorations();
    return isChanged;
  }

  protected override getToolSettingLockProperty(property: ToolSettingProperty): ToolSettingProperty | undefined {
    if (property === this.cameraHeightProperty) return this.useCameraHeightProperty;
    return property === this.targetHeightProperty ? this.useTargetHeightProperty : undefined;
  }

  protected override getToolSettingPropertyLocked(property: ToolSettingProperty): ToolSettingProperty | undefined {
    if (property === this.useCameraHeightProperty) return this.cameraHeightProperty;
    return property === this.useTargetHeightProperty ? this.targetHeightProperty : undefined;
  }

  // Drawing

  override decorate(context: DecorateContext): void {
    const { viewport } = this;
    if (!this.haveEyePt || !viewport) return;
    SetupCameraTool.drawCameraFrustum(
      context,
      viewport,
      this.getAdjustedEyePoint(),
      this.getAdjustedTargetPoint(),
      this.eyePtWorld,
      this.targetPtWorld,
    );
  }

  /** Draws what the camera of a viewport will see, with lines from the points that people chose to where it will be. */
  static drawCameraFrustum(
    context: DecorateContext,
    viewport: ScreenViewport,
    eyePoint: Point3d,
    targetPoint: Point3d,
    chosenEyePoint: Point3d,
    chosenTargetPoint: Point3d,
  ): void {
    if (!context.viewport.view.is3d() || context.viewport.varnix !== viewport.varnix) return;
    const toEye = targetPoint.vectorTo(eyePoint);
    const distance = toEye.magnitude();
    const right = Vector3d.unitZ().unitCrossProduct(toEye);
    const up = right && toEye.unitCrossProduct(right);
    const builder = context.createGraphicBuilder(GraphicType.WorldOverlay);
    if (!right || !up || !builder) return;
    const halfWidth = distance * Math.tan(0.5 * ToolSettings.walkCameraAngle.radians);
    const halfHeight = halfWidth / viewport.viewRect.aspect;
    const corners = [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
    ].map(([x, y]) => targetPoint.plus2Scaled(right, x * halfWidth, up, y * halfHeight));
    const color = context.viewport.getContrastToBackgroundColor();
    builder.setSymbology(color, color, 2);
    builder.addLineString([...corners, corners[0]]);
    for (const corner of corners) builder.addLineString([eyePoint, corner]);
    builder.setSymbology(color, color, 1, LinePixels.Code2);
    builder.addLineString([eyePoint, targetPoint]);
    for (const [point, chosen] of [
      [eyePoint, chosenEyePoint],
      [targetPoint, chosenTargetPoint],
    ])
      if (!point.isAlmostEqual(chosen)) builder.addLineString([chosen, point]);
    context.addDecorationFromBuilder(builder);
  }
}

/** A height, and whether it is used. */
interface Setting {
  readonly height: ToolSettingProperty;
  readonly lock: ToolSettingProperty;
}

function createSetting(name: string, labelKey: string): Setting {
  const displayLabel = ViewTool.translate(`SetupCamera.Labels.${labelKey}`);
  const height = createQuantityDescription({
    name,
    displayLabel,
    kindOfQuantityName: "DefaultToolsUnits.LENGTH",
    persistenceUnitName: "Units.M",
  });
  const lockName = `use${name[0].toUpperCase()}${name.slice(1)}`;
  const lock = { name: lockName, displayLabel: "", typename: StandardTypeNames.Boolean };
  return { height: new DialogProperty<number>(height, 0), lock: new DialogProperty<boolean>(lock, false) } as Setting;
}
