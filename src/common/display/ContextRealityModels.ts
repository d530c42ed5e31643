import { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { keepOtherMembers } from "./keepOtherMembers.ts";
import { type PlanarClipMaskProps, PlanarClipMaskSettings } from "./PlanarClipMaskSettings.ts";
import type { RealityDataSourceKey } from "./RealityDataSourceKey.ts";
import { type RealityModelDisplayProps, RealityModelDisplaySettings } from "./RealityModelDisplaySettings.ts";
import { repairRecords } from "./repairRecords.ts";
import { type SpatialClassifierProps, SpatialClassifiers } from "./SpatialClassifiers.ts";

/** The JSON form of a `ContextRealityModel`. Members that another version wrote stay in it. */
export interface ContextRealityModelProps {
  tilesetUrl: string;
  name?: string;
  description?: string;
  /** What its service knows it by. */
  realityDataId?: string;
  rdSourceKey?: RealityDataSourceKey;
  classifiers?: SpatialClassifierProps[];
  planarClipMask?: PlanarClipMaskProps;
  appearanceOverrides?: FeatureAppearanceProps;
  displaySettings?: RealityModelDisplayProps;
  invisible?: boolean;
}

export const ContextRealityModelProps = {
  /** A copy that shares nothing. */
  clone: (props: ContextRealityModelProps): ContextRealityModelProps => structuredClone(props),
} as const;

/** A reality model that a display style shows. Changes go into its JSON at once. */
export class ContextRealityModel {
  /** Each is raised with the new value before it counts. */
  readonly onPlanarClipMaskChanged = new QoEvent<(mask: PlanarClipMaskSettings | undefined) => void>();
  readonly onAppearanceOverridesChanged = new QoEvent<(appearance: FeatureAppearance | undefined) => void>();
  readonly onDisplaySettingsChanged = new QoEvent<(settings: RealityModelDisplaySettings) => void>();
  readonly onInvisibleChanged = new QoEvent<(invisible: boolean) => void>();

  readonly name: string;
  readonly description: string;
  /** The address of its tileset. */
  readonly url: string;
  readonly realityDataId: string | undefined;
  readonly rdSourceKey: RealityDataSourceKey | undefined;
  readonly classifiers: SpatialClassifiers;
  protected readonly props: ContextRealityModelProps;
  private mask: PlanarClipMaskSettings | undefined;
  private appearance: FeatureAppearance | undefined;
  private settings: RealityModelDisplaySettings;

  /** Keeps `props` itself, and changes it. */
  constructor(props: ContextRealityModelProps) {
    this.props = props;
    this.name = props.name ?? "";
    this.description = props.description ?? "";
    this.url = props.tilesetUrl;
    this.realityDataId = props.realityDataId;
    this.rdSourceKey = props.rdSourceKey;
    this.classifiers = new SpatialClassifiers(props);
    const mask = PlanarClipMaskSettings.fromJSON(props.planarClipMask);
    this.mask = mask.isValid ? mask : undefined;
    this.appearance = props.appearanceOverrides && FeatureAppearance.fromJSON(props.appearanceOverrides);
    this.settings = RealityModelDisplaySettings.fromJSON(props.displaySettings);
  }

  get planarClipMaskSettings(): PlanarClipMaskSettings | undefined {
    return this.mask;
  }

  set planarClipMaskSettings(mask: PlanarClipMaskSettings | undefined) {
    this.onPlanarClipMaskChanged.raiseEvent(mask);
    this.write("planarClipMask", this.mask?.toJSON(), mask?.toJSON());
    this.mask = mask;
  }

  get appearanceOverrides(): FeatureAppearance | undefined {
    return this.appearance;
  }

  set appearanceOverrides(appearance: FeatureAppearance | undefined) {
    this.onAppearanceOverridesChanged.raiseEvent(appearance);
    this.write("appearanceOverrides", this.appearance?.toJSON(), appearance?.toJSON());
    this.appearance = appearance;
  }

  get displaySettings(): RealityModelDisplaySettings {
    return this.settings;
  }

  set displaySettings(settings: RealityModelDisplaySettings) {
    this.onDisplaySettingsChanged.raiseEvent(settings);
    this.write("displaySettings", this.settings.toJSON(), settings.toJSON());
    this.settings = settings;
  }

  get invisible(): boolean {
    return this.props.invisible === true;
  }

  set invisible(invisible: boolean) {
    if (invisible === this.invisible) return;
    this.onInvisibleChanged.raiseEvent(invisible);
    if (invisible) this.props.invisible = true;
    else delete this.props.invisible;
  }

  /** A copy. */
  toJSON(): ContextRealityModelProps {
    return ContextRealityModelProps.clone(this.props);
  }

  private write<K extends keyof ContextRealityModelProps>(
    key: K,
    previous: ContextRealityModelProps[K] | undefined,
    next: ContextRealityModelProps[K] | undefined,
  ): void {
    if (next === undefined) delete this.props[key];
    else this.props[key] = keepOtherMembers(this.props[key], previous, next);
  }
}

/** The JSON that has the reality models of a display style. */
export interface ContextRealityModelsContainer {
  contextRealityModels?: ContextRealityModelProps[];
}

export type CreateContextRealityModel = (props: ContextRealityModelProps) => ContextRealityModel;

export interface ContextRealityModelsArgs {
  readonly container: ContextRealityModelsContainer;
  readonly createContextRealityModel?: CreateContextRealityModel | undefined;
  /** The caller calls `populate` when it is ready for the first model. */
  readonly deferPopulating?: boolean | undefined;
}

/** The reality models of a display style. Changes go into the style's JSON at once. */
export class ContextRealityModels {
  /** Raised before a model is added, removed or replaced. */
  readonly onChanged = new QoEvent<
    (previous: ContextRealityModel | undefined, next: ContextRealityModel | undefined) => void
  >();
  /** Raised before a model in the list changes. */
  readonly onPlanarClipMaskChanged = new QoEvent<
    (model: ContextRealityModel, mask: PlanarClipMaskSettings | undefined) => void
  >();
  readonly onAppearanceOverridesChanged = new QoEvent<
    (model: ContextRealityModel, appearance: FeatureAppearance | undefined) => void
  >();
  readonly onDisplaySettingsChanged = new QoEvent<
    (model: ContextRealityModel, settings: RealityModelDisplaySettings) => void
  >();
  readonly onInvisibleChanged = new QoEvent<(model: ContextRealityModel, invisible: boolean) => void>();

  private readonly container: ContextRealityModelsContainer;
  private readonly create: CreateContextRealityModel;
  private readonly list: ContextRealityModel[] = [];
  private readonly stopListening = new Map<ContextRealityModel, () => void>();

  constructor(args: ContextRealityModelsArgs);
  constructor(container: ContextRealityModelsContainer, create?: CreateContextRealityModel);
  constructor(first: ContextRealityModelsArgs | ContextRealityModelsContainer, create?: CreateContextRealityModel) {
    const args = "container" in first ? first : { container: first, createContextRealityModel: create };
    this.container = args.container;
    this.create = args.createContextRealityModel ?? ((props) => new ContextRealityModel(props));
    if (args.deferPopulating !== true) this.populate();
  }

  /** In the order in which they were attached. */
  get models(): readonly ContextRealityModel[] {
    return this.list;
  }

  /** Makes the models of the JSON. To be called once, and only when that was deferred. */
  populate(): void {
    if (this.list.length > 0) throw new Error("The reality models have been made already");
    for (const props of repairRecords(this.container, "contextRealityModels")) this.list.push(this.createModel(props));
  }

  /** Attaches a model. It gets a copy of `props`. */
  add(props: ContextRealityModelProps): ContextRealityModel {
    const own = ContextRealityModelProps.clone(props);
    const model = this.createModel(own);
    this.onChanged.raiseEvent(undefined, model);
    this.list.push(model);
    this.container.contextRealityModels ??= [];
    this.container.contextRealityModels.push(own);
    return model;
  }

  /** Returns whether the model was in the list. */
  delete(model: ContextRealityModel): boolean {
    const index = this.list.indexOf(model);
    if (index < 0) return false;
    this.dropEventListeners(model);
    this.onChanged.raiseEvent(model, undefined);
    this.list.splice(index, 1);
    if (this.list.length === 0) delete this.container.contextRealityModels;
    else this.container.contextRealityModels?.splice(index, 1);
    return true;
  }

  clear(): void {
    for (const model of [...this.list]) this.delete(model);
  }

  /** Puts another model in place of one. Throws when that isn't in the list. */
  replace(toReplace: ContextRealityModel, props: ContextRealityModelProps): ContextRealityModel {
    const index = this.list.indexOf(toReplace);
    const stored = this.container.contextRealityModels;
    if (index < 0 || !stored) throw new Error("ContextRealityModel not present in list.");
    const own = ContextRealityModelProps.clone(props);
    const model = this.createModel(own);
    this.onChanged.raiseEvent(toReplace, model);
    this.dropEventListeners(toReplace);
    this.list[index] = model;
    stored[index] = own;
    return model;
  }

  /** Replaces a model by one with other values. A member that is `undefined` is cleared; the address stays then. */
  update(toUpdate: ContextRealityModel, changes: Partial<ContextRealityModelProps>): ContextRealityModel {
    const props = { ...toUpdate.toJSON(), ...changes };
    return this.replace(toUpdate, { ...props, tilesetUrl: props.tilesetUrl || toUpdate.url });
  }

  private createModel(props: ContextRealityModelProps): ContextRealityModel {
    const model = this.create(props);
    const removers = [
      model.onPlanarClipMaskChanged.addListener((mask) => this.onPlanarClipMaskChanged.raiseEvent(model, mask)),
      model.onAppearanceOverridesChanged.addListener((appearance) =>
        this.onAppearanceOverridesChanged.raiseEvent(model, appearance),
      ),
      model.onDisplaySettingsChanged.addListener((settings) =>
        this.onDisplaySettingsChanged.raiseEvent(model, settings),
      ),
      model.onInvisibleChanged.addListener((invisible) => this.onInvisibleChanged.raiseEvent(model, invisible)),
    ];
    this.stopListening.set(model, () => {
      for (const remove of removers) remove();
    });
    return model;
  }

  private dropEventListeners(model: ContextRealityModel): void {
    this.stopListening.get(model)?.();
    this.stopListening.delete(model);
  }
}
