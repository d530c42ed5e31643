import type { BackgroundMapProps } from "#common/display/BackgroundMapSettings.ts";
import type { DisplayStyle3dSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { FlashSettings } from "#frontend/render/FlashSettings.ts";
import { HiliteSettings, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
import { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import { MutableChangeFlags } from "./ChangeFlags.ts";
import { Flash, type OnFlashedIdChangedArgs } from "./Flash.ts";
import type { Viewport } from "./Viewport.ts";
import { ViewportSpace } from "./ViewportSpace.ts";

/** Changes how a viewport draws features, after its view has had its say. */
export interface FeatureOverrideProvider {
  addFeatureOverrides(overrides: FeatureOverrides, viewport: Viewport): void;
}

const allOverrides = { includeAll: true };

/** The part of a viewport that decides how everything is drawn, beyond what its view says. */
export abstract class ViewportAppearance extends ViewportSpace {
  protected readonly changeFlags = new MutableChangeFlags();
  protected readonly flash = new Flash((args) => this.onFlashChanged(args));
  protected readonly featureOverrideProviders: FeatureOverrideProvider[] = [];
  private _hilite = new HiliteSettings();
  private _emphasis = new HiliteSettings({ visibleRatio: 0, hiddenRatio: 0, silhouette: HiliteSilhouette.Thick });
  private _isFadeOutActive = false;
  private _tileSizeModifier: number | undefined;
  private _debugBoundingBoxes: TileBoundingBoxes = TileBoundingBoxes.None;
  private _wantViewAttachmentBoundaries = false;
  private _wantViewAttachmentClipShapes = false;
  private _continuousRendering = false;

  abstract get isDisposed(): boolean;
  /** Has the tiles chosen anew with the next frame. */
  abstract invalidateScene(): void;
  abstract invalidateRenderPlan(): void;
  /** Has the view set up anew with the next frame. */
  abstract invalidateController(): void;
  protected abstract onFlashChanged(args: OnFlashedIdChangedArgs): void;

  /** For changes of what features look like, which may decide whether a model is drawn at all. */
  maybeInvalidateScene(): void {
    this.invalidateScene();
  }

  get varnix(): VarnixConnection {
    return this.view.varnix;
  }

  get displayStyle(): DisplayStyleState {
    return this.view.displayStyle;
  }

  /** Has the view take over how another style draws. */
  set displayStyle(style: DisplayStyleState) {
    if (style !== this.displayStyle)
      this.displayStyle.settings.applyOverrides(style.settings.toOverrides(allOverrides));
    this.changeFlags.setDisplayStyle();
    this.invalidateController();
  }

  /** Changes those settings of the style that are given. */
  overrideDisplayStyle(overrides: DisplayStyle3dSettingsProps): void {
    this.displayStyle.settings.applyOverrides(overrides);
  }

  overrideModelAppearance(modelId: Id64String, appearance: FeatureAppearance): void {
    this.displayStyle.overrideModelAppearance(modelId, appearance);
  }

  dropModelAppearanceOverride(modelId: Id64String): void {
    this.displayStyle.dropModelAppearanceOverride(modelId);
  }

  changeBackgroundMapProps(props: BackgroundMapProps): void {
    this.displayStyle.changeBackgroundMapProps(props);
  }

  get viewFlags(): ViewFlags {
    return this.displayStyle.viewFlags;
  }

  set viewFlags(flags: ViewFlags) {
    this.displayStyle.viewFlags = flags;
  }

  /** Adds a provider, once. Returns whether it was new. */
  addFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean {
    if (this.featureOverrideProviders.includes(provider)) return false;
    this.featureOverrideProviders.push(provider);
    this.setFeatureOverrideProviderChanged();
    return true;
  }

  dropFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean {
    const index = this.featureOverrideProviders.indexOf(provider);
    if (index < 0) return false;
    this.featureOverrideProviders.splice(index, 1);
    this.setFeatureOverrideProviderChanged();
    return true;
  }

  findFeatureOverrideProvider(
    predicate: (provider: FeatureOverrideProvider) => boolean,
  ): FeatureOverrideProvider | undefined {
    return this.featureOverrideProviders.find(predicate);
  }

  findFeatureOverrideProviderOfType<T extends FeatureOverrideProvider>(
    type: abstract new (...args: never[]) => T,
  ): T | undefined {
    return this.featureOverrideProviders.find((provider) => provider instanceof type) as T | undefined;
  }

  /** Called by providers that would answer otherwise now. */
  setFeatureOverrideProviderChanged(): void {
    this.changeFlags.setFeatureOverrideProvider();
    this.maybeInvalidateScene();
  }

  /** How selected elements stand out. */
  get hilite(): HiliteSettings {
    return this._hilite;
  }

  set hilite(settings: HiliteSettings) {
    this._hilite = settings;
    this.invalidateRenderPlan();
  }

  /** How emphasized elements stand out. */
  get emphasisSettings(): HiliteSettings {
    return this._emphasis;
  }

  set emphasisSettings(settings: HiliteSettings) {
    this._emphasis = settings;
    this.invalidateRenderPlan();
  }

  get flashSettings(): FlashSettings {
    return this.flash.settings;
  }

  set flashSettings(settings: FlashSettings) {
    this.flash.settings = settings;
    this.invalidateRenderPlan();
  }

  /** The element or decoration that is flashed. */
  get flashedId(): Id64String | undefined {
    return this.flash.flashedId;
  }

  set flashedId(id: Id64String | undefined) {
    this.flash.flashedId = id;
  }

  /** From 0 to 1. */
  get flashIntensity(): number {
    return this.flash.intensity;
  }

  /** Whether elements that aren't emphasized fade out. */
  get isFadeOutActive(): boolean {
    return this._isFadeOutActive;
  }

  set isFadeOutActive(isActive: boolean) {
    if (isActive === this._isFadeOutActive) return;
    this._isFadeOutActive = isActive;
    this.invalidateRenderPlan();
  }

  /** Returns black or white, whichever stands out from the background. */
  getContrastToBackgroundColor(): ColorDef {
    const { r, g, b } = this.view.backgroundColor.colors;
    return 0.3 * r + 0.59 * g + 0.11 * b < 128 ? ColorDef.white : ColorDef.black;
  }

  get isGridOn(): boolean {
    return this.viewFlags.grid;
  }

  /** Whether the view shows the earth as a globe, from so far that the model is hardly to be seen. */
  get viewingGlobe(): boolean {
    return this.view.isGlobeMode3D && !this.view.getIsViewingProject();
  }

  /** How far animated meshes have come, from 0 to 1. */
  get analysisFraction(): number {
    return this.displayStyle.settings.analysisFraction;
  }

  set analysisFraction(fraction: number) {
    this.displayStyle.settings.analysisFraction = Math.min(1, Math.max(0, fraction));
  }

  /** Has a new frame drawn as soon as the last one is done, to measure how long they take. */
  get continuousRendering(): boolean {
    return this._continuousRendering;
  }

  set continuousRendering(isContinuous: boolean) {
    this._continuousRendering = isContinuous;
    this.invalidateRenderPlan();
  }

  /** The names of the effects that are drawn over the finished scene, in this order. */
  get screenSpaceEffects(): readonly string[] {
    return this.target.screenSpaceEffects;
  }

  set screenSpaceEffects(names: readonly string[]) {
    this.target.screenSpaceEffects = names;
    this.invalidateRenderPlan();
  }

  addScreenSpaceEffect(name: string): void {
    this.screenSpaceEffects = [...this.screenSpaceEffects, name];
  }

  removeScreenSpaceEffects(): void {
    this.screenSpaceEffects = [];
  }

  /** How many times coarser than usual tiles may be. */
  get tileSizeModifier(): number {
    return this._tileSizeModifier ?? AppServices.tileAdmin.defaultTileSizeModifier;
  }

  /** Without a modifier the viewport goes by the default one. */
  setTileSizeModifier(modifier?: number): void {
    if (modifier !== undefined && !(modifier > 0 && Number.isFinite(modifier))) return;
    this._tileSizeModifier = modifier;
    this.invalidateScene();
  }

  get debugBoundingBoxes(): TileBoundingBoxes {
    return this._debugBoundingBoxes;
  }

  set debugBoundingBoxes(boxes: TileBoundingBoxes) {
    this._debugBoundingBoxes = boxes;
    this.invalidateScene();
  }

  /** Whether sheets show the outlines of the views that are placed on them. */
  get wantViewAttachmentBoundaries(): boolean {
    return this._wantViewAttachmentBoundaries;
  }

  set wantViewAttachmentBoundaries(want: boolean) {
    this._wantViewAttachmentBoundaries = want;
    this.invalidateScene();
  }

  /** Whether sheets show how those views are clipped. */
  get wantViewAttachmentClipShapes(): boolean {
    return this._wantViewAttachmentClipShapes;
  }

  set wantViewAttachmentClipShapes(want: boolean) {
    this._wantViewAttachmentClipShapes = want;
    this.invalidateScene();
  }
}
