/*
 * Parses the stored JSON of a display style once, in the constructor, into typed values that the
 * getters return; plain values such as the time point are read from the JSON each time. Setters
 * raise their event, then update the JSON and the parsed value together, so the two never drift
 * apart. Overrides by id, excluded elements and reality models are left to helper objects that are
 * given the same `styles` object. `toOverrides` gathers what another style can take over, and
 * `applyOverrides` sends it through the same setters and helpers, so the single events are raised
 * before the closing `onOverridesApplied`.
 */
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AnalysisStyle } from "./AnalysisStyle.ts";
import { BackgroundMapSettings } from "./BackgroundMapSettings.ts";
import { ClipStyle } from "./ClipStyle.ts";
import { ContextRealityModels, type CreateContextRealityModel } from "./ContextRealityModels.ts";
import type {
  DisplayStyle3dSettingsProps,
  DisplayStyleJsonProperties,
  DisplayStyleOverridesOptions,
  DisplayStyleSettingsProps,
} from "./DisplayStyleSettingsProps.ts";
import { ExcludedElements } from "./ExcludedElements.ts";
import { keepOtherMembers } from "./keepOtherMembers.ts";
import { MapImagerySettings } from "./MapImagerySettings.ts";
import { PlanarClipMaskSettings } from "./PlanarClipMaskSettings.ts";
import { StoredOverrides } from "./StoredOverrides.ts";
import { WhiteOnWhiteReversalSettings } from "./WhiteOnWhiteReversalSettings.ts";

export interface DisplayStyleSettingsOptions {
  /**
   * Passed on unchanged to `ContextRealityModels`; nothing else here uses it.
   */
  readonly createContextRealityModel?: CreateContextRealityModel | undefined;
  /** The caller calls `contextRealityModels.populate` when it is ready for the first model. */
  readonly deferContextRealityModels?: boolean | undefined;
}

type Changed<T> = (value: T) => void;

/**
 * How a display style draws. Every change goes at once into the style's JSON, which is given to the constructor; what
 * other versions of the system wrote there stays. Each change first raises its event, with the new value, while the
 * settings still have the old one.
 */
export class DisplayStyleSettings {
  /**
   * The events are field initialisers, so they exist before the constructor body runs and can be
   * handed to the helpers there.
   */
  readonly onViewFlagsChanged = new QoEvent<Changed<ViewFlags>>();
  readonly onBackgroundColorChanged = new QoEvent<Changed<ColorDef>>();
  readonly onMonochromeColorChanged = new QoEvent<Changed<ColorDef>>();
  readonly onMonochromeModeChanged = new QoEvent<Changed<MonochromeMode>>();
  readonly onWhiteOnWhiteReversalChanged = new QoEvent<Changed<WhiteOnWhiteReversalSettings>>();
  readonly onBackgroundMapChanged = new QoEvent<Changed<BackgroundMapSettings>>();
  readonly onMapImageryChanged = new QoEvent<Changed<MapImagerySettings>>();
  readonly onClipStyleChanged = new QoEvent<Changed<ClipStyle>>();
  readonly onAnalysisStyleChanged = new QoEvent<Changed<AnalysisStyle>>();
  readonly onAnalysisFractionChanged = new QoEvent<Changed<number>>();
  readonly onTimePointChanged = new QoEvent<Changed<number | undefined>>();
  readonly onRenderTimelineChanged = new QoEvent<Changed<Id64String | undefined>>();
  readonly onScheduleScriptPropsChanged = new QoEvent<Changed<RenderScheduleScriptProps | undefined>>();
  /**
   * Handed to `subCategoryOverrides` in the constructor. This class doesn't raise it itself, and
   * the same goes for the two events that follow.
   */
  readonly onSubCategoryOverridesChanged = new QoEvent<
    (subCategoryId: Id64String, override: SubCategoryOverride | undefined) => void
  >();
  readonly onModelAppearanceOverrideChanged = new QoEvent<
    (modelId: Id64String, appearance: FeatureAppearance | undefined) => void
  >();
  readonly onPlanarClipMaskChanged = new QoEvent<
    (modelId: Id64String, mask: PlanarClipMaskSettings | undefined) => void
  >();
  /**
   * Differs from the others: it is raised after the change and carries no value, so a listener
   * reads the new ids from `excludedElementIds`.
   */
  readonly onExcludedElementsChanged = new QoEvent();
  /**
   * Raised once, after all members are applied, with the object the caller passed in and not the
   * copy that was stored.
   */
  readonly onOverridesApplied = new QoEvent<Changed<DisplayStyle3dSettingsProps>>();

  /** What sub-categories look like, by their ids. */
  readonly subCategoryOverrides: StoredOverrides<SubCategoryOverride, "subCategory">;
  /** What models look like, by their ids. */
  readonly modelAppearanceOverrides: StoredOverrides<FeatureAppearance, "modelId">;
  /** What cuts holes into reality models, by their ids. */
  readonly planarClipMasks: StoredOverrides<PlanarClipMaskSettings, "modelId">;
  readonly contextRealityModels: ContextRealityModels;
  /** The JSON that everything is stored in. */
  protected readonly styles: DisplayStyle3dSettingsProps;
  /**
   * Works on the same `styles` object. Changes go through `changeExcludedElements`, as otherwise
   * no event would be raised.
   */
  private readonly excluded: ExcludedElements;
  /**
   * This and the fields after it are the parsed forms of members of `styles`. Whoever changes one
   * must change the other too, since the getters don't look at the JSON again.
   */
  private _viewFlags: ViewFlags;
  private _backgroundColor: ColorDef;
  private _monochromeColor: ColorDef;
  private _monochromeMode: MonochromeMode;
  private _whiteOnWhiteReversal: WhiteOnWhiteReversalSettings;
  private _backgroundMap: BackgroundMapSettings;
  private _mapImagery: MapImagerySettings;
  private _clipStyle: ClipStyle;
  private _analysisStyle: AnalysisStyle;

  /** Takes the JSON properties of a display style element, and changes them. */
  constructor(jsonProperties: DisplayStyleJsonProperties, options: DisplayStyleSettingsOptions = {}) {
    // A missing `styles` is created inside the caller's object, so that later changes end up in
    // the properties that the caller saves.
    jsonProperties.styles ??= {};
    const { styles } = jsonProperties;
    // The reference is kept, not a copy. If someone later put another object into
    // `jsonProperties.styles`, these settings would go on writing to the old one.
    this.styles = styles;
    this._viewFlags = ViewFlags.fromJSON(styles.viewflags);
    this._backgroundColor = ColorDef.fromJSON(styles.backgroundColor);
    // Read by a helper because a missing colour means white here; `applyMembers` uses the same
    // helper.
    this._monochromeColor = readMonochromeColor(styles);
    this._monochromeMode = readMonochromeMode(styles);
    this._whiteOnWhiteReversal = WhiteOnWhiteReversalSettings.fromJSON(styles.whiteOnWhiteReversal);
    this._backgroundMap = BackgroundMapSettings.fromPersistentJSON(styles.backgroundMap);
    // Imagery is read from two members, its own and the stored background map. The `mapImagery`
    // setter reads its previous value from the same pair.
    this._mapImagery = MapImagerySettings.fromJSON(styles.mapImagery, styles.backgroundMap);
    this._clipStyle = ClipStyle.fromJSON(styles.clipStyle);
    this._analysisStyle = AnalysisStyle.fromJSON(styles.analysisStyle);
    this.excluded = new ExcludedElements(styles);
    // A stored entry that overrides nothing is read as `undefined`, which matches
    // `overrideSubCategory`, where such an override isn't stored either.
    this.subCategoryOverrides = new StoredOverrides(
      { container: styles, key: "subCategoryOvr", idKey: "subCategory" },
      (json) => {
        const override = SubCategoryOverride.fromJSON(json);
        return override.anyOverridden ? override : undefined;
      },
      this.onSubCategoryOverridesChanged,
    );
    // `fromJSON` is passed as a bare function here and for the clip masks, so neither of them may
    // rely on `this` being its class.
    this.modelAppearanceOverrides = new StoredOverrides(
      { container: styles, key: "modelOvr", idKey: "modelId" },
      FeatureAppearance.fromJSON,
      this.onModelAppearanceOverrideChanged,
    );
    this.planarClipMasks = new StoredOverrides(
      { container: styles, key: "planarClipOvr", idKey: "modelId" },
      PlanarClipMaskSettings.fromJSON,
      this.onPlanarClipMaskChanged,
    );
    this.contextRealityModels = new ContextRealityModels({
      container: styles,
      createContextRealityModel: options.createContextRealityModel,
      deferPopulating: options.deferContextRealityModels,
    });
  }

  get viewFlags(): ViewFlags {
    return this._viewFlags;
  }

  set viewFlags(flags: ViewFlags) {
    if (flags.equals(this._viewFlags)) return;
    this.onViewFlagsChanged.raiseEvent(flags);
    // The field is assigned last because `write` needs the JSON of the old flags to tell our own
    // members from foreign ones. Assigning first would make both arguments the same.
    this.write("viewflags", this._viewFlags.toJSON(), flags.toJSON());
    this._viewFlags = flags;
  }

  get backgroundColor(): ColorDef {
    return this._backgroundColor;
  }

  set backgroundColor(color: ColorDef) {
    if (color.equals(this._backgroundColor)) return;
    this.onBackgroundColorChanged.raiseEvent(color);
    this._backgroundColor = color;
    // A colour is one value without members of others in it, so it is stored directly and not
    // merged by `write`.
    this.styles.backgroundColor = color.toJSON();
  }

  /** The colour of all surfaces while the view's flag `monochrome` is on. */
  get monochromeColor(): ColorDef {
    return this._monochromeColor;
  }

  set monochromeColor(color: ColorDef) {
    if (color.equals(this._monochromeColor)) return;
    this.onMonochromeColorChanged.raiseEvent(color);
    this._monochromeColor = color;
    this.styles.monochromeColor = color.toJSON();
  }

  get monochromeMode(): MonochromeMode {
    return this._monochromeMode;
  }

  set monochromeMode(mode: MonochromeMode) {
    if (mode === this._monochromeMode) return;
    this.onMonochromeModeChanged.raiseEvent(mode);
    this._monochromeMode = mode;
    this.styles.monochromeMode = mode;
  }

  get whiteOnWhiteReversal(): WhiteOnWhiteReversalSettings {
    return this._whiteOnWhiteReversal;
  }

  set whiteOnWhiteReversal(settings: WhiteOnWhiteReversalSettings) {
    if (settings.equals(this._whiteOnWhiteReversal)) return;
    this.onWhiteOnWhiteReversalChanged.raiseEvent(settings);
    // Merged like the view flags, so here too the old settings must still be in the field.
    this.write("whiteOnWhiteReversal", this._whiteOnWhiteReversal.toJSON(), settings.toJSON());
    this._whiteOnWhiteReversal = settings;
  }

  /** How the map of the earth is shown, while the view's flag `backgroundMap` is on. */
  get backgroundMap(): BackgroundMapSettings {
    return this._backgroundMap;
  }

  set backgroundMap(settings: BackgroundMapSettings) {
    if (settings.equals(this._backgroundMap)) return;
    this.onBackgroundMapChanged.raiseEvent(settings);
    // Both sides use the persistent form, the one the constructor reads with `fromPersistentJSON`.
    this.write("backgroundMap", this._backgroundMap.toPersistentJSON(), settings.toPersistentJSON());
    this._backgroundMap = settings;
  }

  /** What the map shows. After changing its lists, assign it again. */
  get mapImagery(): MapImagerySettings {
    return this._mapImagery;
  }

  set mapImagery(settings: MapImagerySettings) {
    // There is no check for equality, because the same object may come back with changed lists. In
    // that case listeners already see the new lists in `mapImagery` while the event is raised.
    this.onMapImageryChanged.raiseEvent(settings);
    // The previous value is read again from the JSON and not taken from the field: after a change
    // in place the field holds the changed object, and its JSON would be equal to the new one.
    const previous = MapImagerySettings.fromJSON(this.styles.mapImagery, this.styles.backgroundMap);
    this.write("mapImagery", previous.toJSON(), settings.toJSON());
    this._mapImagery = settings;
  }

  get clipStyle(): ClipStyle {
    return this._clipStyle;
  }

  set clipStyle(style: ClipStyle) {
    if (style.equals(this._clipStyle)) return;
    this.onClipStyleChanged.raiseEvent(style);
    this.write("clipStyle", this._clipStyle.toJSON(), style.toJSON());
    this._clipStyle = style;
  }

  get analysisStyle(): AnalysisStyle {
    return this._analysisStyle;
  }

  set analysisStyle(style: AnalysisStyle) {
    if (style.equals(this._analysisStyle)) return;
    this.onAnalysisStyleChanged.raiseEvent(style);
    // Written as a whole: what is left of an older form would be read again.
    this.styles.analysisStyle = style.toJSON();
    this._analysisStyle = style;
  }

  /** How far the analysis has got, from 0 to 1. */
  get analysisFraction(): number {
    // The stored number may be out of range, so it is limited on reading too: a stored 1.5 reads
    // as 1, a missing one as 0.
    return clampFraction(this.styles.analysisFraction ?? 0);
  }

  set analysisFraction(fraction: number) {
    // Limited before the comparison, so that assigning 1.5 while the fraction is 1 gives 1 again
    // and raises no event. Listeners get the limited value as well.
    const clamped = clampFraction(fraction);
    if (clamped === this.analysisFraction) return;
    this.onAnalysisFractionChanged.raiseEvent(clamped);
    this.styles.analysisFraction = clamped;
  }

  /** The time of the schedule script that is shown, in seconds since 1970 (UTC); its start when `undefined`. */
  get timePoint(): number | undefined {
    return this.styles.timePoint;
  }

  set timePoint(time: number | undefined) {
    if (time === this.timePoint) return;
    this.onTimePointChanged.raiseEvent(time);
    // The member is deleted and not set to `undefined`, so the JSON looks the same as if no time
    // had ever been stored.
    if (time === undefined) delete this.styles.timePoint;
    else this.styles.timePoint = time;
  }

  /** The element that has the schedule script. */
  get renderTimeline(): Id64String | undefined {
    return this.styles.renderTimeline;
  }

  set renderTimeline(id: Id64String | undefined) {
    if (id === this.renderTimeline) return;
    this.onRenderTimelineChanged.raiseEvent(id);
    if (id === undefined) delete this.styles.renderTimeline;
    else this.styles.renderTimeline = id;
  }

  /** A schedule script of the style itself, which counts before that of `renderTimeline`. */
  get scheduleScriptProps(): RenderScheduleScriptProps | undefined {
    return this.styles.scheduleScript;
  }

  set scheduleScriptProps(props: RenderScheduleScriptProps | undefined) {
    // Compared by identity. A script that was changed in place and is assigned again counts as
    // unchanged, whereas an equal copy counts as a change. The object itself is stored, so the
    // caller still shares it afterwards.
    if (props === this.scheduleScriptProps) return;
    this.onScheduleScriptPropsChanged.raiseEvent(props);
    if (props === undefined) delete this.styles.scheduleScript;
    else this.styles.scheduleScript = props;
  }

  getSubCategoryOverride(subCategoryId: Id64String): SubCategoryOverride | undefined {
    return this.subCategoryOverrides.get(subCategoryId);
  }

  /** An override that changes nothing removes the one that was there. */
  overrideSubCategory(subCategoryId: Id64String, override: SubCategoryOverride): void {
    if (override.anyOverridden) this.subCategoryOverrides.set(subCategoryId, override);
    else this.subCategoryOverrides.delete(subCategoryId);
  }

  dropSubCategoryOverride(subCategoryId: Id64String): void {
    this.subCategoryOverrides.delete(subCategoryId);
  }

  getModelAppearanceOverride(modelId: Id64String): FeatureAppearance | undefined {
    return this.modelAppearanceOverrides.get(modelId);
  }

  /**
   * Passes the appearance on as it is. Unlike `overrideSubCategory`, it doesn't look at whether
   * anything is overridden; to remove an entry, call `dropModelAppearanceOverride`.
   */
  overrideModelAppearance(modelId: Id64String, appearance: FeatureAppearance): void {
    this.modelAppearanceOverrides.set(modelId, appearance);
  }

  dropModelAppearanceOverride(modelId: Id64String): void {
    this.modelAppearanceOverrides.delete(modelId);
  }

  /** The elements that are never drawn. Read only: change them with `addExcludedElements` and the like. */
  get excludedElementIds(): Iterable<Id64String> {
    return this.excluded;
  }

  get compressedExcludedElementIds(): CompressedId64Set {
    return this.excluded.ids;
  }

  addExcludedElements(ids: Iterable<Id64String>): void {
    // A string is iterable too, by its characters, so spreading one would tear the ids apart. It
    // is therefore passed on whole, and only other iterables become arrays.
    this.changeExcludedElements(() => this.excluded.add(typeof ids === "string" ? ids : [...ids]));
  }

  dropExcludedElements(ids: Iterable<Id64String>): void {
    // The copy is finished before anything is deleted. This matters because `excludedElementIds`
    // returns the live set: dropping exactly those ids would otherwise iterate over a set while it
    // shrinks.
    this.changeExcludedElements(() => this.excluded.delete(typeof ids === "string" ? ids : [...ids]));
  }

  clearExcludedElements(): void {
    this.changeExcludedElements(() => this.excluded.reset());
  }

  /** What is to be taken along to another style, by `applyOverrides` or as text. */
  toOverrides(options: DisplayStyleOverridesOptions = {}): DisplayStyle3dSettingsProps {
    // Starts from a copy of all that is stored, including top-level members unknown to this class,
    // and puts the full form of the parsed settings over it. Those members are replaced as a
    // whole, not merged.
    if (options.includeAll) return { ...structuredClone(this.styles), ...this.toFullJSON() };
    const full = this.toFullJSON();
    // Fully defined, so that a flag that is off is there as `false` and can turn off the same flag
    // in the other style. It is a copy because flags are deleted from it further down.
    const flags: Record<string, boolean | number> = { ...this._viewFlags.toFullyDefinedJSON() };
    const overrides: DisplayStyle3dSettingsProps = {
      viewflags: flags,
      backgroundColor: full.backgroundColor,
      monochromeColor: full.monochromeColor,
      monochromeMode: full.monochromeMode,
      whiteOnWhiteReversal: full.whiteOnWhiteReversal,
      clipStyle: full.clipStyle,
    };
    // Copies members into the result. The full form comes first, and the stored JSON serves for
    // members without one, such as `timePoint`. What neither has is left out, so applying the
    // result won't touch it. Cloning keeps the result apart from the stored JSON.
    const take = (...keys: readonly (keyof DisplayStyleSettingsProps)[]): void => {
      for (const key of keys) {
        const value = full[key] ?? this.styles[key];
        if (value !== undefined) Object.assign(overrides, { [key]: structuredClone(value) });
      }
    };
    // Without the map its flag goes too. A deleted flag isn't the same as `false`: `applyMembers`
    // then keeps the flag of the target, so a map shown there stays shown.
    if (options.includeBackgroundMap) take("backgroundMap", "mapImagery");
    else delete flags.backgroundMap;
    if (!options.includeDrawingAids) {
      delete flags.acs;
      delete flags.grid;
    }
    // The second option includes what the first one does: `includeVarnixSpecific` alone also
    // brings the time point and the reality models.
    if (options.includeDaxelSpecific || options.includeVarnixSpecific) take("timePoint", "contextRealityModels");
    if (options.includeVarnixSpecific) {
      take("analysisStyle", "analysisFraction", "renderTimeline", "scheduleScript");
      take("subCategoryOvr", "modelOvr", "planarClipOvr", "excludedElements");
    }
    return overrides;
  }

  /** Takes over what another style had. What the overrides leave out stays as it is. */
  applyOverrides(overrides: DisplayStyle3dSettingsProps): void {
    // Works on a copy, because some setters store what they are given; `scheduleScriptProps`, for
    // one, would otherwise share its object with the caller or with another style.
    this.applyMembers(structuredClone(overrides));
    this.onOverridesApplied.raiseEvent(overrides);
  }

  /** Takes over the members that are there. */
  protected applyMembers(overrides: DisplayStyle3dSettingsProps): void {
    const { viewflags, backgroundColor, clipStyle, backgroundMap, mapImagery, analysisStyle } = overrides;
    // Laid over the current flags, so only those that are named change. With `grid` on here,
    // overrides without `grid` leave it on, and `grid: false` turns it off.
    if (viewflags) this.viewFlags = ViewFlags.fromJSON({ ...this._viewFlags.toFullyDefinedJSON(), ...viewflags });
    if (backgroundColor !== undefined) this.backgroundColor = ColorDef.fromJSON(backgroundColor);
    if (overrides.monochromeColor !== undefined) this.monochromeColor = readMonochromeColor(overrides);
    if (overrides.monochromeMode !== undefined) this.monochromeMode = readMonochromeMode(overrides);
    if (overrides.whiteOnWhiteReversal) {
      this.whiteOnWhiteReversal = WhiteOnWhiteReversalSettings.fromJSON(overrides.whiteOnWhiteReversal);
    }
    if (clipStyle) this.clipStyle = ClipStyle.fromJSON(clipStyle);
    if (backgroundMap) this.backgroundMap = BackgroundMapSettings.fromPersistentJSON(backgroundMap);
    if (mapImagery) this.mapImagery = MapImagerySettings.fromJSON(mapImagery);
    if (analysisStyle) this.analysisStyle = AnalysisStyle.fromJSON(analysisStyle);
    // Compared with `undefined` and not tested for truth, because 0 is a real value: a fraction of
    // 0 must replace one of 0.5. The same holds for the time point.
    if (overrides.analysisFraction !== undefined) this.analysisFraction = overrides.analysisFraction;
    if (overrides.timePoint !== undefined) this.timePoint = overrides.timePoint;
    if (overrides.renderTimeline !== undefined) this.renderTimeline = overrides.renderTimeline;
    if (overrides.scheduleScript) this.scheduleScriptProps = overrides.scheduleScript;
    // An empty array is truthy, so it reaches `reset` as well; a list that is missing leaves the
    // overrides here as they are.
    if (overrides.subCategoryOvr) this.subCategoryOverrides.reset(overrides.subCategoryOvr);
    if (overrides.modelOvr) this.modelAppearanceOverrides.reset(overrides.modelOvr);
    if (overrides.planarClipOvr) this.planarClipMasks.reset(overrides.planarClipOvr);
    if (overrides.excludedElements) {
      // The overrides may hold an array of ids or a compressed set. A temporary `ExcludedElements`
      // with its own small container reads either, and its `ids` are then taken over without
      // touching our JSON.
      const { ids } = new ExcludedElements({ excludedElements: overrides.excludedElements });
      this.changeExcludedElements(() => this.excluded.reset(ids));
    }
    if (overrides.contextRealityModels) {
      // Cleared first, so the list replaces the models that were there and doesn't add to them. An
      // empty list leaves none.
      this.contextRealityModels.clear();
      for (const props of overrides.contextRealityModels) this.contextRealityModels.add(props);
    }
  }

  /** All settings that have a JSON form of their own, also where they are as by default. */
  protected toFullJSON(): DisplayStyle3dSettingsProps {
    // Built from the parsed fields, not from the JSON. Settings without such a field, like
    // `timePoint` or the overrides by id, aren't in it, which is why `toOverrides` also looks into
    // `styles`.
    return {
      viewflags: this._viewFlags.toFullyDefinedJSON(),
      backgroundColor: this._backgroundColor.toJSON(),
      monochromeColor: this._monochromeColor.toJSON(),
      monochromeMode: this._monochromeMode,
      whiteOnWhiteReversal: { ignoreBackgroundColor: this._whiteOnWhiteReversal.ignoreBackgroundColor },
      backgroundMap: this._backgroundMap.toPersistentJSON(),
      mapImagery: this._mapImagery.toJSON(),
      clipStyle: this._clipStyle.toJSON(),
      analysisStyle: this._analysisStyle.toJSON(),
    };
  }

  /** Stores a member, and keeps what of it isn't ours. `previous` is what we make of the stored one. */
  protected write<K extends keyof DisplayStyle3dSettingsProps>(
    key: K,
    previous: DisplayStyle3dSettingsProps[K] | undefined,
    next: DisplayStyle3dSettingsProps[K] | undefined,
  ): void {
    const merged = keepOtherMembers(this.styles[key], previous, next);
    // When nothing remains to be stored the key is removed, so no member with the value
    // `undefined` stays behind.
    if (merged === undefined) delete this.styles[key];
    else this.styles[key] = merged;
  }

  private changeExcludedElements(change: () => void): void {
    // The ids before and after are compared, so the event depends on the result and not on which
    // method was called.
    const before = this.excluded.ids;
    try {
      change();
    } finally {
      // Done in `finally`, so that when `change` throws halfway, listeners still hear of what was
      // changed by then. The error goes on to the caller afterwards.
      if (this.excluded.ids !== before) this.onExcludedElementsChanged.raiseEvent();
    }
  }
}

function readMonochromeColor({ monochromeColor }: DisplayStyleSettingsProps): ColorDef {
  return monochromeColor === undefined ? ColorDef.white : ColorDef.fromJSON(monochromeColor);
}

/**
 * A missing or unknown value counts as `Scaled`; only an exact `Flat` gives `Flat`.
 */
function readMonochromeMode({ monochromeMode }: DisplayStyleSettingsProps): MonochromeMode {
  return monochromeMode === MonochromeMode.Flat ? MonochromeMode.Flat : MonochromeMode.Scaled;
}

/**
 * Limits to the range from 0 to 1, both included: -0.2 becomes 0, 0.4 stays, 1.5 becomes 1.
 */
function clampFraction(fraction: number): number {
  return Math.min(Math.max(fraction, 0), 1);
}
