import type { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import type { ContextRealityModel, ContextRealityModelProps } from "#common/display/ContextRealityModels.ts";
import { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
import { DisplayStyleSettings } from "#common/display/DisplayStyleSettings.ts";
import type { Environment } from "#common/display/Environment.ts";
import { RealityDataFormat, RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { type ThematicDisplay, ThematicDisplayMode } from "#common/display/ThematicDisplay.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import { RenderScheduleScript, RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { type RenderPlan, RenderPlanEllipsoid } from "#frontend/render/RenderPlan.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { ContextRealityModelState } from "./ContextRealityModelState.ts";
import { MapDisplayState } from "./MapDisplayState.ts";

export interface OsmBuildingDisplayOptions {
  readonly onOff?: boolean;
  readonly appearanceOverrides?: FeatureAppearance;
}

const osmBuildings: ContextRealityModelProps = {
  tilesetUrl: "",
  name: "OpenStreetMap Buildings",
  rdSourceKey: {
    provider: RealityDataProvider.OrreryIonAsset,
    format: RealityDataFormat.ThreeDTile,
    id: "OSMBuildings",
  },
};

/** How a view draws what it shows. Every change goes into the style's record at once, and is drawn with the next frame. */
export abstract class DisplayStyleState extends MapDisplayState {
  static override readonly className: string = "DisplayStyle";

  /** Raised with each change of the settings, right before it counts. */
  readonly onChanged = new QoEvent();
  /** Raised before another animation counts. */
  readonly onScheduleScriptChanged = new QoEvent<(script: RenderScheduleScript | undefined) => void>();
  abstract override readonly settings: DisplayStyleSettings;
  private scriptReference: RenderScheduleScriptReference | undefined;
  /** Stands for the last script that was asked for. What earlier requests bring doesn't count. */
  private lastRequest = {};
  private isAssigningScript = false;

  /** A style that is made from another one shares its animation. */
  constructor(props: ElementProps, varnix: VarnixConnection, source?: DisplayStyleState) {
    super(props, varnix);
    this.scriptReference = source?.scriptReference;
  }

  abstract clone(varnix?: VarnixConnection): DisplayStyleState;

  /** Called by each class once it has its settings. */
  protected registerSettingsEventListeners(): void {
    const { settings } = this;
    for (const member of [...Object.values(settings), ...Object.values(settings.contextRealityModels)])
      if (member instanceof QoEvent) member.addListener(() => this.onChanged.raiseEvent());
    settings.contextRealityModels.populate();
    settings.onScheduleScriptPropsChanged.addListener((props) => {
      if (!this.isAssigningScript) void this.loadScript(props, settings.renderTimeline);
    });
    settings.onRenderTimelineChanged.addListener((timelineId) => {
      if (!settings.scheduleScriptProps) void this.loadScript(undefined, timelineId);
    });
  }

  /** Whether both draw the same way. */
  equalState(other: DisplayStyleState): boolean {
    return JSON.stringify(this.jsonProperties.styles) === JSON.stringify(other.jsonProperties.styles);
  }

  get viewFlags(): ViewFlags {
    return this.settings.viewFlags;
  }

  set viewFlags(flags: ViewFlags) {
    this.settings.viewFlags = flags;
  }

  get backgroundColor(): ColorDef {
    return this.settings.backgroundColor;
  }

  set backgroundColor(color: ColorDef) {
    this.settings.backgroundColor = color;
  }

  /** `undefined` for one that shows nothing. */
  get analysisStyle(): AnalysisStyle | undefined {
    const { analysisStyle } = this.settings;
    const { displacement, scalar, normalChannelName } = analysisStyle;
    return displacement || scalar || normalChannelName !== undefined ? analysisStyle : undefined;
  }

  get wantShadows(): boolean {
    return this.viewFlags.shadows;
  }

  /** What a target takes over as it is. */
  get renderSettings(): Partial<RenderPlan> {
    const { analysisStyle } = this;
    const { monochromeColor, monochromeMode, whiteOnWhiteReversal, clipStyle } = this.settings;
    return { monoColor: monochromeColor, monochromeMode, whiteOnWhiteReversal, clipStyle, analysisStyle };
  }

  // The animation

  /** Loads the animation, if there is one that isn't loaded yet. */
  async load(): Promise<void> {
    const { scheduleScriptProps, renderTimeline } = this.settings;
    if (this.scriptReference) {
      const { sourceId } = this.scriptReference;
      if (sourceId === (renderTimeline ?? this.id) || (!renderTimeline && !Id64.isValid(this.id))) return;
    }
    await this.loadScript(scheduleScriptProps, renderTimeline);
  }

  get scheduleScriptReference(): RenderScheduleScriptReference | undefined {
    return this.scriptReference;
  }

  get scheduleScript(): RenderScheduleScript | undefined {
    return this.scriptReference?.script;
  }

  /** Keeps a script with the style. Without one, that of the style's timeline counts. */
  set scheduleScript(script: RenderScheduleScript | undefined) {
    this.lastRequest = {};
    if (script === this.scheduleScript) return;
    this.setScriptReference(script && new RenderScheduleScriptReference(this.id, script));
    this.isAssigningScript = true;
    try {
      this.settings.scheduleScriptProps = script?.toJSON();
      if (!script) void this.loadScript(undefined, this.settings.renderTimeline);
    } finally {
      this.isAssigningScript = false;
    }
  }

  private async loadScript(props: RenderScheduleScriptProps | undefined, timelineId?: Id64String): Promise<void> {
    const request = {};
    this.lastRequest = request;
    let reference: RenderScheduleScriptReference | undefined;
    try {
      if (props) reference = this.readScript(this.id, props);
      else if (timelineId !== undefined && Id64.isValid(timelineId)) reference = await this.loadTimeline(timelineId);
    } catch (error) {
      Logger.logError(FrontendLoggerCategory.ViewState, error);
    }
    if (this.lastRequest === request) this.setScriptReference(reference);
  }

  private async loadTimeline(timelineId: Id64String): Promise<RenderScheduleScriptReference | undefined> {
    const timeline: (ElementProps & { readonly script?: string }) | undefined =
      await this.varnix.elements.loadProps(timelineId);
    return timeline?.script ? this.readScript(timelineId, JSON.parse(timeline.script)) : undefined;
  }

  private readScript(
    sourceId: Id64String,
    props: RenderScheduleScriptProps,
  ): RenderScheduleScriptReference | undefined {
    const script = RenderScheduleScript.fromJSON(props);
    return script && new RenderScheduleScriptReference(sourceId, script);
  }

  private setScriptReference(reference: RenderScheduleScriptReference | undefined): void {
    const before = this.scriptReference;
    const isSame =
      before && reference
        ? before.sourceId === reference.sourceId && before.script.equals(reference.script)
        : before === reference;
    if (isSame) return;
    this.onScheduleScriptChanged.raiseEvent(reference?.script);
    this.scriptReference = reference;
    this.onChanged.raiseEvent();
  }

  // Reality models

  /** How the settings create reality models. They do so once the style has its settings. */
  protected readonly realityModelOptions = {
    createContextRealityModel: (props: ContextRealityModelProps) => new ContextRealityModelState(props, this),
    deferContextRealityModels: true,
  } as const;

  /** In the order in which they were attached. */
  get contextRealityModelStates(): readonly ContextRealityModelState[] {
    return this.settings.contextRealityModels.models.filter((model) => model instanceof ContextRealityModelState);
  }

  forEachRealityModel(visit: (model: ContextRealityModelState) => void): void {
    for (const model of this.contextRealityModelStates) visit(model);
  }

  attachRealityModel(props: ContextRealityModelProps): ContextRealityModel {
    return this.settings.contextRealityModels.add(props);
  }

  /** Returns whether the model was attached. */
  detachRealityModel(model: ContextRealityModel): boolean {
    return this.settings.contextRealityModels.delete(model);
  }

  /** The buildings of the whole earth, if the style shows them. */
  getOSMBuildingRealityModel(): ContextRealityModelState | undefined {
    const { OrreryIonAsset } = RealityDataProvider;
    return this.contextRealityModelStates.find(({ rdSourceKey }) => rdSourceKey?.provider === OrreryIonAsset);
  }

  /** Shows the buildings of the whole earth, or takes them away. Without `onOff` it only changes how they look. */
  setOSMBuildingDisplay({ onOff, appearanceOverrides }: OsmBuildingDisplayOptions): void {
    let model: ContextRealityModel | undefined = this.getOSMBuildingRealityModel();
    if (model && onOff === false) this.detachRealityModel(model);
    else if (!model && onOff) model = this.attachRealityModel(osmBuildings);
    if (model && onOff !== false && appearanceOverrides) model.appearanceOverrides = appearanceOverrides;
  }

  protected override get showsEarth(): boolean {
    return this.contextRealityModelStates.some(({ isGlobal, invisible }) => isGlobal && !invisible);
  }

  // Sub-categories and models

  getSubCategoryOverride(subCategoryId: Id64String): SubCategoryOverride | undefined {
    return this.settings.getSubCategoryOverride(subCategoryId);
  }

  /** Changes what a sub-category looks like; an override that changes nothing restores it. */
  overrideSubCategory(subCategoryId: Id64String, override: SubCategoryOverride): void {
    if (Id64.isValid(subCategoryId)) this.settings.overrideSubCategory(subCategoryId, override);
  }

  dropSubCategoryOverride(subCategoryId: Id64String): void {
    this.settings.dropSubCategoryOverride(subCategoryId);
  }

  isSubCategoryVisible(subCategoryId: Id64String): boolean {
    const appearance = this.varnix.subcategories.getSubCategoryAppearance(subCategoryId);
    return appearance !== undefined && !(this.getSubCategoryOverride(subCategoryId)?.invisible ?? appearance.invisible);
  }

  /** Returns whether that changed anything. A sub-category that isn't loaded stays as it is. */
  setSubCategoryVisible(subCategoryId: Id64String, visible: boolean): boolean {
    const appearance = this.varnix.subcategories.getSubCategoryAppearance(subCategoryId);
    if (!appearance || this.isSubCategoryVisible(subCategoryId) === visible) return false;
    const json = this.getSubCategoryOverride(subCategoryId)?.toJSON();
    this.overrideSubCategory(subCategoryId, SubCategoryOverride.fromJSON({ ...json, invisible: !visible }));
    return true;
  }

  /** Shows all sub-categories of categories, as far as they are loaded. Returns whether that changed anything. */
  enableAllLoadedSubCategories(categoryIds: Id64Arg): boolean {
    let anyChanged = false;
    for (const categoryId of Id64.iterable(categoryIds))
      for (const id of this.varnix.subcategories.getSubCategories(categoryId) ?? [])
        if (this.setSubCategoryVisible(id, true)) anyChanged = true;
    return anyChanged;
  }

  overrideModelAppearance(modelId: Id64String, appearance: FeatureAppearance): void {
    this.settings.overrideModelAppearance(modelId, appearance);
  }

  dropModelAppearanceOverride(modelId: Id64String): void {
    this.settings.dropModelAppearanceOverride(modelId);
  }
}

export class DisplayStyle2dState extends DisplayStyleState {
  static override readonly className = "DisplayStyle2d";

  override readonly settings: DisplayStyleSettings;

  constructor(props: ElementProps, varnix: VarnixConnection, source?: DisplayStyle2dState) {
    super(props, varnix, source);
    this.settings = new DisplayStyleSettings(this.jsonProperties, this.realityModelOptions);
    this.registerSettingsEventListeners();
  }

  override clone(varnix: VarnixConnection = this.varnix): DisplayStyle2dState {
    return new DisplayStyle2dState(this.toJSON(), varnix, this);
  }

  override get isGlobeMode3D(): boolean {
    return false;
  }

  override get displayTerrain(): boolean {
    return false;
  }
}

/** Also has lights, a sky and shadows. */
export class DisplayStyle3dState extends DisplayStyleState {
  static override readonly className = "DisplayStyle3d";

  override readonly settings: DisplayStyle3dSettings;

  constructor(props: ElementProps, varnix: VarnixConnection, source?: DisplayStyle3dState) {
    super(props, varnix, source);
    this.settings = new DisplayStyle3dSettings(this.jsonProperties, this.realityModelOptions);
    this.registerSettingsEventListeners();
  }

  override clone(varnix: VarnixConnection = this.varnix): DisplayStyle3dState {
    return new DisplayStyle3dState(this.toJSON(), varnix, this);
  }

  get environment(): Environment {
    return this.settings.environment;
  }

  set environment(environment: Environment) {
    this.settings.environment = environment;
  }

  override get renderSettings(): Partial<RenderPlan> {
    const { lights, hiddenLineSettings, ambientOcclusionSettings, solarShadows, contours } = this.settings;
    const { displayAtmosphere, atmosphere } = this.environment;
    const isOnEarth = displayAtmosphere && this.varnix.isGeoLocated;
    return {
      ...super.renderSettings,
      atmosphere: displayAtmosphere ? atmosphere : undefined,
      ellipsoid: isOnEarth ? RenderPlanEllipsoid.createEarth(this.varnix.getMapEcefToDb(0)) : undefined,
      lights,
      hline: hiddenLineSettings,
      ao: ambientOcclusionSettings,
      shadowColor: solarShadows.color,
      shadowBias: solarShadows.bias,
      thematic: this.thematic,
      contours,
      // People know heights by their distance from the global origin.
      contourBase: this.varnix.globalOrigin.z,
    };
  }

  /** Colours by height go from the bottom to the top of the project, unless the style says otherwise. */
  private get thematic(): ThematicDisplay {
    const { thematic } = this.settings;
    if (thematic.displayMode !== ThematicDisplayMode.Height || !thematic.range.isNull) return thematic;
    const axis = thematic.axis.normalize() ?? Vector3d.unitZ();
    const range = Range1d.createNull();
    for (const corner of this.varnix.projectExtents.corners()) range.extendX(axis.dotProduct(corner));
    return thematic.clone({ range: range.toJSON() });
  }
}
