/*
 * Keeps a viewport's picture in step with its inputs while drawing as little as it can. The
 * setters and change methods replace an input, drop the commands that were built from it and raise
 * a staleness level. The next frame rebuilds what was dropped, then draws either the scene and the
 * output or just the output over the kept scene. Picks use the same commands and frame data, but
 * have a buffer of their own, which is invalidated apart from the staleness. A subclass says where
 * the finished picture goes.
 */
import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { PackedFeature } from "#common/render/PackedFeatureTable.ts";
import { RenderMode, ViewFlags } from "#common/render/ViewFlags.ts";
import { withoutCutFaceFlag } from "#common/symbology/GeometryClass.ts";
import { Id64, type Id64String, type Uint32Pair } from "#core/ids/Id64.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import { PrimitiveVisibility, type RenderTargetDebugControl } from "#frontend/render/DebugControls.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { type PixelBuffer, PixelSelector, type ReadPixelsArgs } from "#frontend/render/Pixel.ts";
import type { GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { createEmptyRenderPlan, type RenderPlan } from "#frontend/render/RenderPlan.ts";
import {
  type AnimationBranchStates,
  type HiliteSet,
  type ReadImageArgs,
  RenderTarget,
  type SceneFeature,
  type TargetImage,
} from "#frontend/render/RenderTarget.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { BranchState, identityTransform } from "./draw/BranchState.ts";
import { Camera } from "./draw/Camera.ts";
import { ClipVolume } from "./draw/ClipVolume.ts";
import { type FeatureSource, findAppearance } from "./draw/FeatureLookup.ts";
import { PlanColors } from "./draw/PlanColors.ts";
import { RenderPass } from "./draw/RenderPass.ts";
import { ViewLights } from "./draw/ViewLights.ts";
import { CommandDrawer } from "./frame/CommandDrawer.ts";
import { PickBuffer, type PixelRect } from "./frame/PickBuffer.ts";
import { type MovedPixels, PixelOrigins } from "./frame/PixelOrigins.ts";
import { type BaseFrame, SceneCompositor } from "./frame/SceneCompositor.ts";
import { RenderType } from "./gl/Capabilities.ts";
import { type Batch, type BatchTarget, findGraphic } from "./graphics/Graphic.ts";
import { isSameList } from "./graphics/isSameList.ts";
import { type BatchUse, RenderCommands } from "./graphics/RenderCommands.ts";
import type { System } from "./System.ts";

/** Members of a plan that only decide how elements stand out. */
const outputKeys = new Set(["hiliteSettings", "emphasisSettings", "flashSettings"]);
/**
 * Shared by all targets. Flashing an element replaces a target's reference to this pair and leaves
 * the pair itself as it is.
 */
const noFeature: Uint32Pair = { lower: 0, upper: 0 };
const decorationOverrides = new FeatureOverrides();
// These stand in for the view's own overrides wherever decorations are drawn. All targets share
// them, so nothing of a single view may be written here.
decorationOverrides.ignoreSubCategory = true;

/** What has to be drawn again. The later ones include what an earlier one draws. */
const Staleness = { None: 0, Output: 1, Scene: 2 } as const;
type Staleness = (typeof Staleness)[keyof typeof Staleness];

/** "empty": the view waits for the first part of what it will show. */
export type SceneProgress = "empty" | "partial" | "complete";

/**
 * Draws a viewport. It keeps the scene's picture, its commands and what was read of its pixels until something changes
 * that they depend on.
 */
export abstract class Target extends RenderTarget implements FeatureSource, BatchTarget {
  protected readonly system: System;
  /**
   * The size of the view in device pixels, which the buffers are made with. Rectangles from
   * callers are in view coordinates and are multiplied by the device pixel ratio first.
   */
  protected readonly rect = new ViewRect();
  private readonly drawer: CommandDrawer;
  /**
   * Made by the first frame that needs it, and given up when the view's size changes. Without it
   * there is no picture to read.
   */
  private compositor: SceneCompositor | undefined;
  /**
   * Has its own validity: a target with no staleness left may still have to draw its picks, and
   * the other way round.
   */
  private pickBuffer: PickBuffer | undefined;
  /** Changes when all picks have to be drawn again. */
  private pickKey = "";
  private pixelOrigins: PixelOrigins | undefined;
  protected plan: RenderPlan = createEmptyRenderPlan();
  /**
   * Derived from the plan's frustum and the width of the view, so a change of either has to clear
   * it. The lights are computed from the camera and are cleared along with it.
   */
  private camera: Camera | undefined;
  private lights: ViewLights | undefined;
  private viewClip: ClipVolume | undefined;
  private readonly colors: PlanColors;
  private scene = new Scene();
  /**
   * `undefined` when they have to be built again. They hold the branch state of their time, with
   * flags, clip and overrides, so changing one of those takes new commands and not just a new
   * drawing.
   */
  private sceneCommands: RenderCommands | undefined;
  private volumeClassifier: SpatialClassifier | undefined;
  private decorations = new Decorations();
  private foregroundDynamics: GraphicList = [];
  private overlayDynamics: GraphicList = [];
  /**
   * Besides the decorations these hold the dynamics and the scene's overlay, so all three can
   * change without the scene being drawn again.
   */
  private decorationCommands: RenderCommands | undefined;
  private animations: AnimationBranchStates | undefined;
  private effects: readonly string[] = [];
  private fraction = 0;
  /** `undefined` for as many as the render system's options say. */
  private chosenSamples: number | undefined;
  private flashIntensity = 0;
  private staleness: Staleness = Staleness.Scene;
  /** The generation of the context that the pictures belong to. */
  private generation = 0;
  private isDisposed = false;

  overrides: FeatureOverrides | undefined;
  /**
   * Counts calls and not differences: setting the same overrides object again raises it too, which
   * covers an object that was changed in place.
   */
  overridesVersion = 0;
  hilites: HiliteSet | undefined;
  hiliteVersion = 0;
  flashed: Uint32Pair = noFeature;
  /**
   * Stays in force after a pick, so that the next one can tell whether the pick buffer was drawn
   * with elements left out.
   */
  pickExclusions: Uint32Set | undefined;
  pickExclusionsVersion = 0;
  /**
   * On a reset each of these batches is told to forget this target.
   */
  readonly usedBatches = new Set<Batch>();

  private readonly debugSwitches: RenderTargetDebugControl;

  constructor(system: System) {
    super();
    this.debugSwitches = this.createDebugSwitches();
    this.system = system;
    this.drawer = new CommandDrawer(system.context, system.techniques, this);
    this.colors = new PlanColors(system.context);
  }

  override get debugControl(): RenderTargetDebugControl {
    return this.debugSwitches;
  }

  /** How much of its scene is there. */
  get sceneProgress(): SceneProgress {
    // A target whose scene arrives in parts has to override this.
    return "complete";
  }

  /** Each change of a switch has everything drawn again. */
  private createDebugSwitches(): RenderTargetDebugControl {
    // An arrow function, because `this` inside the getter below would be the record of switches
    // and not the target. Plan and compositor are looked up at the time of reading, so the
    // switches can be made before either is of use.
    const getShadowFrustum = () => (this.plan.viewFlags.shadows ? this.compositor?.shadowFrustum : undefined);
    const switches = {
      primitiveVisibility: PrimitiveVisibility.All,
      drawForReadPixels: false,
      displayNormalMaps: true,
      get shadowFrustum() {
        return getShadowFrustum();
      },
    };
    // Setting a switch drops the scene's commands because they take in the primitive visibility
    // when they are built. Assigning to `shadowFrustum`, which has a getter and no setter, makes
    // `Reflect.set` return false, and that throws in a module.
    return new Proxy<RenderTargetDebugControl>(switches, {
      set: (target, name, value) => {
        this.dropSceneCommands();
        return Reflect.set(target, name, value);
      },
    });
  }

  get lineCodes() {
    return this.system.lineCodes;
  }

  override get renderSystem(): System {
    return this.system;
  }

  override get viewRect(): ViewRect {
    return this.rect;
  }

  override get screenSpaceEffects(): readonly string[] {
    return this.effects;
  }

  override set screenSpaceEffects(names: readonly string[]) {
    // A copy, so that a caller who changes the array later doesn't change the effects without a
    // new drawing. Effects work on the finished output, so the scene's picture can stay.
    this.effects = [...names];
    this.markStale(Staleness.Output);
  }

  override get analysisFraction(): number {
    return this.fraction;
  }

  override set analysisFraction(fraction: number) {
    this.fraction = fraction;
    // The fraction is handed over with each frame and isn't part of the commands, so these can
    // stay while the picture is drawn again.
    this.markStale(Staleness.Scene);
  }

  override get animationBranches(): AnimationBranchStates | undefined {
    return this.animations;
  }

  override set animationBranches(branches: AnimationBranchStates | undefined) {
    this.animations = branches;
    // The commands take the states in when they are built: drawing the old ones again would show
    // the old states.
    this.dropSceneCommands();
  }

  override adjustPixelSizeForLOD(pixelSize: number): number {
    // With a ratio of 2, a size of 0.5 becomes 1 unless the system is aware of the resolution.
    // Detail is then chosen as if the screen had no finer pixels.
    return !this.system.dpiAwareLOD ? pixelSize * this.devicePixelRatio : pixelSize;
  }

  override reset(realityMapLayerChanged = true): void {
    const scene = new Scene();
    if (!realityMapLayerChanged) {
      // Classifiers of map layers, known by their id in upper or lower case, move to the empty
      // scene. Being part of it, they survive the disposal below.
      for (const [id, classifier] of this.scene.planarClassifiers)
        if (/maplayer/i.test(id)) scene.planarClassifiers.set(id, classifier);
    }
    // Has to run before the scene is replaced, because it compares the next scene with the one
    // still held here.
    this.disposeClassifiers(scene);
    this.scene = scene;
    this.volumeClassifier = undefined;
    // Passing no lists disposes of all dynamics. The empty decorations below do the same for the
    // present ones.
    this.changeDynamics(undefined, undefined);
    this.changeDecorations(new Decorations());
    for (const batch of this.usedBatches) batch.forgetTarget(this);
    this.dropSceneCommands();
  }

  override changeScene(scene: Scene): void {
    // Set before the early return, because the comparison there needs the new classifier against
    // the one that the commands were built with.
    this.volumeClassifier = scene.volumeClassifier?.classifier;
    const isSame =
      isSameList(this.scene.foreground, scene.foreground) &&
      isSameList(this.scene.background, scene.background) &&
      isSameList(this.scene.overlay, scene.overlay);
    // Commands point to the graphics of their own scene: an equal one draws the same picture.
    if (isSame && this.sceneCommands?.volumeClassifier === this.volumeClassifier) return;
    // Overlays are drawn with the decorations.
    if (scene.overlay.length + this.scene.overlay.length > 0) this.dropDecorationCommands();
    this.disposeClassifiers(scene);
    this.scene = scene;
    this.dropSceneCommands();
  }

  /** Disposes of what the present scene is classified by and draped with, unless the next one has it too. */
  private disposeClassifiers(next: Scene): void {
    // Compared by identity, and both kinds share one set: an object that is a classifier in one
    // scene and a drape in the next is kept.
    const kept = new Set<object>([...next.planarClassifiers.values(), ...next.textureDrapes.values()]);
    const { planarClassifiers, textureDrapes } = this.scene;
    for (const classifier of [...planarClassifiers.values(), ...textureDrapes.values()])
      if (!kept.has(classifier)) classifier.dispose();
  }

  override changeDynamics(foreground: GraphicList | undefined, overlay?: GraphicList): void {
    // Clearing what is empty already must not cause a new drawing.
    if (!foreground && !overlay && this.foregroundDynamics.length + this.overlayDynamics.length === 0) return;
    const old = [...this.foregroundDynamics, ...this.overlayDynamics];
    this.foregroundDynamics = foreground ?? [];
    this.overlayDynamics = overlay ?? [];
    // The target owns its dynamics. A graphic that is passed in again, or that moves between
    // foreground and overlay, is still in use and must not be disposed of.
    const kept = new Set([...this.foregroundDynamics, ...this.overlayDynamics]);
    for (const graphic of old) if (!kept.has(graphic)) graphic.dispose();
    this.dropDecorationCommands();
  }

  override changeDecorations(decorations: Decorations): void {
    // Without this, passing in the present decorations again would dispose of them below while
    // they are still shown.
    if (decorations === this.decorations) return;
    const old = this.decorations;
    this.decorations = decorations;
    // The background and the sky are part of the scene's picture.
    const isBehindSame =
      isSameList(toList(old.viewBackground), toList(decorations.viewBackground)) &&
      isSameList(toList(old.skyBox), toList(decorations.skyBox));
    if (!isBehindSame) this.dropSceneCommands();
    // Tools change their decorations with each move of the mouse, and pick what lies below it.
    this.dropDecorationCommands(hasPickableGraphics(old) || hasPickableGraphics(decorations));
    // Comes last, since the comparisons above still look into the old graphics.
    old.dispose();
  }

  override changeRenderPlan(plan: RenderPlan): void {
    const old = this.plan;
    this.plan = plan;
    const isChanged = (key: keyof RenderPlan) => !isSameValue(old[key], plan[key]);
    // Takes the keys of both plans, so that a setting which just one of them has is noticed. A key
    // that is missing and one that is `undefined` count as the same.
    const changed = new Set(
      [...new Set([...Object.keys(old), ...Object.keys(plan)])].filter((key) => isChanged(key as keyof RenderPlan)),
    );
    if (changed.size === 0) return;
    // How things stand out is put over the scene's picture.
    if (![...changed].every((key) => outputKeys.has(key))) this.markStale(Staleness.Scene);
    // Leaves the staleness at the scene's level if the line above has raised it, because marking
    // takes the higher of the two.
    this.markStale(Staleness.Output);
    // Camera and lights are made again when the next frame or pick asks for them. The commands
    // don't depend on the frustum, so moving the view keeps them.
    if (changed.has("frustum") || changed.has("lights") || changed.has("upVector")) {
      this.camera = undefined;
      this.lights = undefined;
    }
    // The lights depend on whether there are shadows.
    if (changed.has("viewFlags")) this.lights = undefined;
    // A plan without a clip leaves `undefined` here, which removes the former clip.
    if (changed.has("clip")) this.viewClip = plan.clip && ClipVolume.create(plan.clip);
    // These four go into the branch states that the commands are built under, so neither set of
    // commands can be used any longer.
    if (changed.has("clip") || changed.has("viewFlags") || changed.has("hline") || changed.has("is3d")) {
      this.dropSceneCommands();
      this.dropDecorationCommands();
    }
  }

  override overrideFeatureSymbology(overrides: FeatureOverrides): void {
    this.overrides = overrides;
    this.overridesVersion++;
    // The overrides are part of the state at the root of the commands, which would otherwise go on
    // with the former ones.
    this.dropSceneCommands();
    this.dropDecorationCommands();
  }

  override setHiliteSet(hilited: HiliteSet): void {
    this.hilites = hilited;
    this.hiliteVersion++;
    // The commands can stay: the lookups of their batches are brought up to date before each
    // drawing.
    this.markStale(Staleness.Output);
  }

  override setFlashed(elementId: Id64String, intensity: number): void {
    const flashed = Id64.getUint32Pair(elementId);
    // Compared by value, because each call makes a new pair from the id.
    const isSame = flashed.lower === this.flashed.lower && flashed.upper === this.flashed.upper;
    // Limited before it is compared: going from 1.4 to 2 is 1 both times and draws nothing.
    const strength = Math.min(1, Math.max(0, intensity));
    if (isSame && strength === this.flashIntensity) return;
    if (!isSame) this.flashed = flashed;
    this.flashIntensity = strength;
    this.markStale(Staleness.Output);
  }

  override drawFrame(sceneMilSecElapsed = 0): void {
    const { context } = this.system;
    // Leaves the staleness untouched, so what was requested is drawn as soon as the view has a
    // size and a context again.
    if (this.isDisposed || this.rect.isNull || context.isLost) return;
    const buffers = this.compositor?.output;
    // A size that is only temporary leaves them as they are, until something is drawn in it.
    if (buffers && (buffers.width !== this.rect.width || buffers.height !== this.rect.height)) this.releaseBuffers();
    // Pictures of an earlier context are gone. Picks need no notice here, since the generation is
    // part of their key.
    if (this.generation !== context.generation) this.staleness = Staleness.Scene;
    // Must come before the check below, because changed classifiers can make a finished scene
    // stale again.
    this.dropStaleClassifiers();
    if (this.staleness === Staleness.None) {
      if (!this.performanceMetrics) return;
      // Frames that are timed are drawn, also when they look like the ones before.
      this.staleness = Staleness.Scene;
    }
    this.performanceMetrics?.beginFrame(sceneMilSecElapsed);
    this.system.gpuTimer.beginFrame();
    const scene = this.getSceneCommands();
    const decorations = this.getDecorationCommands();
    // The lookups have to be current before anything is drawn, as hilites and flashing change
    // without new commands.
    this.updateFeatures(scene);
    this.updateFeatures(decorations);
    const compositor = this.getCompositor();
    const frame = this.getFrame();
    if (this.staleness === Staleness.Scene) {
      // A hasty scene is drawn with one sample, whatever number was chosen.
      const isHasty = this.isHasty(scene);
      compositor.drawScene(scene, frame, isHasty ? 1 : this.antialiasSamples, isHasty);
    }
    // Runs at either level of staleness. When only the output is stale, it works with the scene's
    // picture from an earlier frame.
    compositor.drawOutput(scene, decorations, frame, this.flashIntensity);
    // The effects are applied one after another in the order they are found, each replacing the
    // output.
    for (const { program } of this.system.screenSpaceEffects.find(this.effects, frame)) {
      compositor.changeOutput((picture) => program.use({ picture, context: frame }));
    }
    if (this.debugControl.drawForReadPixels) {
      const picks = this.getPicks(false);
      const { texture } = picks.buffer.prepare(picks.scene, picks.decorations, picks.frame);
      compositor.showPicks(texture);
    }
    // A context that was lost on the way leaves half a picture: the next frame starts again.
    if (context.isLost) return;
    this.present(compositor);
    this.system.gpuTimer.endFrame();
    if (this.performanceMetrics?.gatherGlFinish) compositor.waitUntilDone();
    this.performanceMetrics?.completeFrameTimings();
    // Set at the end of a whole frame, so reading an image can tell by it whether there is a
    // picture that belongs to the present context.
    this.generation = context.generation;
    this.staleness = Staleness.None;
  }

  /**
   * An arrow function in a field, since the compositor gets it as a plain callback and `this` has
   * to stay the target. It looks the metrics up with each step, so they can come and go between
   * frames.
   */
  private readonly runStep = (name: string, draw: () => void): void => {
    this.performanceMetrics?.beginOperation(name);
    this.system.gpuTimer.time(name, draw);
    this.performanceMetrics?.endOperation();
  };

  override get antialiasSamples(): number {
    return this.chosenSamples ?? this.system.options.antialiasSamples ?? 4;
  }

  override set antialiasSamples(samples: number) {
    // At least one sample: 0 or less counts as 1.
    this.chosenSamples = Math.max(1, samples);
    this.redrawScene();
  }

  /** Whether the scene has to be drawn fast rather than well. */
  protected isHasty(_scene: RenderCommands): boolean {
    return false;
  }

  /** Requests that the scene is drawn again with the next frame. */
  protected redrawScene(): void {
    this.markStale(Staleness.Scene);
  }

  /** Shows the finished picture where the target draws to. */
  protected abstract present(compositor: SceneCompositor): void;

  override readPixels(args: ReadPixelsArgs): void {
    // The receiver is called before this method returns, and gets `undefined` when nothing can be
    // read.
    const picks = this.preparePick(args);
    const pixels = picks?.buffer.read(picks.pixels, picks.scene, picks.decorations, picks.frame);
    args.receiver(pixels && picks?.moved ? picks.moved.toShown(pixels) : pixels);
  }

  override async readPixelsLater(args: Omit<ReadPixelsArgs, "receiver">): Promise<PixelBuffer | undefined> {
    // Runs before the first wait, so the pick is set up from the state of the target at the time
    // of the call.
    const picks = this.preparePick(args);
    const pixels = await picks?.buffer.readLater(picks.pixels, picks.scene, picks.decorations, picks.frame);
    return pixels && picks?.moved ? picks.moved.toShown(pixels) : pixels;
  }

  /** `undefined` when nothing can be read. */
  private preparePick({ rect, selector, excludeNonLocatable, excludedElements }: Omit<ReadPixelsArgs, "receiver">) {
    if (selector === PixelSelector.None || this.isDisposed || this.rect.isNull || this.system.context.isLost)
      return undefined;
    const exclusions = excludedElements ? new Uint32Set(excludedElements) : undefined;
    // Without exclusions now or before, the version stays and picks go on sharing one drawing. A
    // list with elements counts as new each time, even if it equals the last one. The first pick
    // without a list after that raises the version once more, to bring the left out elements back.
    if (exclusions?.isEmpty === false || this.pickExclusions) {
      this.pickExclusions = exclusions?.isEmpty ? undefined : exclusions;
      this.pickExclusionsVersion++;
    }
    const ratio = this.devicePixelRatio;
    // View coordinates become device pixels without being rounded: at a ratio of 1.25, a left edge
    // of 10 becomes 12.5.
    const pixels: PixelRect = {
      left: rect.left * ratio,
      top: rect.top * ratio,
      right: rect.right * ratio,
      bottom: rect.bottom * ratio,
      selector,
    };
    const moved = this.findMovedPixels(pixels);
    // When effects move pixels, the area to read is the one that the shown pixels come from. The
    // result is mapped back by the caller with `moved`.
    return { pixels: moved?.source ?? pixels, moved, ...this.getPicks(excludeNonLocatable === true) };
  }

  /** `undefined` while no effect moves pixels. */
  private findMovedPixels(pixels: PixelRect): MovedPixels | undefined {
    const { context, screenPrograms, screenSpaceEffects } = this.system;
    // The origins of pixels are worked out just where the context can render to float textures.
    // Elsewhere picks read the pixels where they were drawn, before any effect.
    if (this.effects.length === 0 || context.capabilities.maxRenderType !== RenderType.TextureFloat) return undefined;
    const frame = this.getFrame();
    const effects = screenSpaceEffects.find(this.effects, frame).filter(({ movesPixels }) => movesPixels);
    if (effects.length === 0) return undefined;
    this.pixelOrigins ??= new PixelOrigins(context, screenPrograms, this.rect.width, this.rect.height);
    return this.pixelOrigins.find(pixels, effects, frame);
  }

  /** Draws all that picks need, so that later picks don't wait. */
  protected preparePicks(): void {
    if (this.isDisposed || this.rect.isNull || this.system.context.isLost) return;
    // Prepares the form that includes what can't be located. A pick that has to leave such
    // elements out has another key and draws again.
    const { buffer, scene, decorations, frame } = this.getPicks(false);
    buffer.prepare(scene, decorations, frame);
  }

  private getPicks(excludesNonLocatable: boolean) {
    const { context } = this.system;
    // The same steps as for a frame, because a pick may come after a change and before the frame
    // that shows it.
    this.dropStaleClassifiers();
    const scene = this.getSceneCommands();
    const decorations = this.getDecorationCommands();
    // Has to precede the search for non-locatable features below, which asks these lookups.
    this.updateFeatures(scene);
    this.updateFeatures(decorations);
    // Mostly there is nothing to leave out, and all picks can share what is drawn.
    const isNonLocatable = ({ batch, look }: BatchUse) => batch.getLookup(this, look).anyNonLocatable;
    const excludeNonLocatable =
      excludesNonLocatable &&
      (scene.batches.values().some(isNonLocatable) || decorations.batches.values().some(isNonLocatable));
    // Holds what the buffer's content depends on besides the scene, for example "false 3 1". A key
    // that differs from the last pick's has everything drawn again.
    const key = `${excludeNonLocatable} ${this.pickExclusionsVersion} ${context.generation}`;
    let buffer = this.pickBuffer;
    // A new buffer has nothing to invalidate, so the key is compared only when the old buffer can
    // be used further.
    if (!buffer || buffer.width !== this.rect.width || buffer.height !== this.rect.height) {
      buffer?.dispose();
      buffer = new PickBuffer(context, this.drawer, this.rect.width, this.rect.height);
      this.pickBuffer = buffer;
    } else if (this.pickKey !== key) buffer.invalidate();
    this.pickKey = key;
    const hasPickExclusions = this.pickExclusions !== undefined;
    // The two flags replace those of the common frame, where both are false since they concern
    // picks alone.
    return { buffer, scene, decorations, frame: { ...this.getFrame(), excludeNonLocatable, hasPickExclusions } };
  }

  override *getSceneFeatures(includeNonLocatable: boolean): Iterable<SceneFeature> {
    // One record is filled again for each feature to save memory. What is yielded holds ids made
    // from it, so callers may keep the results.
    const feature = PackedFeature.create();
    for (const { batch, branch } of this.getSceneCommands().batches) {
      const { features } = batch;
      for (let i = 0; i < features.numFeatures; i++) {
        const appearance = findAppearance(features.getPackedFeature(i, feature), features.type, branch);
        // No appearance means that the feature isn't shown. A feature that occurs in several
        // batches is yielded once for each of them.
        if (!appearance || (appearance.nonLocatable && !includeNonLocatable)) continue;
        yield {
          elementId: Id64.fromUint32PairObject(feature.elementId),
          subCategoryId: Id64.fromUint32PairObject(feature.subCategoryId),
          geometryClass: withoutCutFaceFlag(feature.geometryClass),
          modelId: Id64.fromUint32PairObject(feature.modelId),
          varnix: branch.origin?.varnix,
        };
      }
    }
  }

  override readImage(args: ReadImageArgs = {}): TargetImage | undefined {
    const { context } = this.system;
    // Without a frame finished in the present context there is nothing to read.
    if (!this.compositor || context.isLost || this.generation !== context.generation) return undefined;
    const ratio = this.devicePixelRatio;
    const { width: fullWidth, height: fullHeight } = this.compositor.output;
    // Rounded outwards and limited to the picture: at a ratio of 1.5, a rectangle from 3 to 5
    // covers 4.5 to 7.5 and is read from 4 to 8.
    const left = Math.max(0, Math.floor((args.rect?.left ?? 0) * ratio));
    const top = Math.max(0, Math.floor((args.rect?.top ?? 0) * ratio));
    const right = args.rect ? Math.min(fullWidth, Math.ceil(args.rect.right * ratio)) : fullWidth;
    const bottom = args.rect ? Math.min(fullHeight, Math.ceil(args.rect.bottom * ratio)) : fullHeight;
    const width = right - left;
    const height = bottom - top;
    // Happens for a rectangle that is empty or lies outside the view.
    if (width <= 0 || height <= 0) return undefined;
    const { gl } = context;
    const rows = new Uint8Array(width * height * 4);
    this.compositor.output.bind();
    // WebGL counts rows from the bottom: in a picture 100 high, an area that ends at 30 from the
    // top starts at row 70.
    gl.readPixels(left, fullHeight - bottom, width, height, gl.RGBA, gl.UNSIGNED_BYTE, rows);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    // WebGL's first row is the bottom one.
    const data = new Uint8Array(rows.length);
    // Of three rows, row 0 goes to place 2, row 1 stays and row 2 goes to place 0.
    for (let y = 0; y < height; y++) {
      data.set(rows.subarray(y * width * 4, (y + 1) * width * 4), (height - 1 - y) * width * 4);
    }
    return { data, width, height };
  }

  override readImageToCanvas(): HTMLCanvasElement {
    const canvas = document.createElement("canvas");
    const image = this.readImage();
    // A caller without a picture gets a canvas of the default size with nothing on it.
    if (!image) return canvas;
    // Over an opaque background the step is left out, which saves a pass over all pixels.
    if (!this.plan.bgColor.isOpaque) unmultiplyAlpha(image.data);
    // Setting the size clears a canvas and resets its transform, so it has to come before the
    // pixels and the scale.
    canvas.width = image.width;
    canvas.height = image.height;
    // Uses the same memory without a copy. This works because the image's bytes fill their whole
    // buffer from its start.
    const pixels = new ImageData(new Uint8ClampedArray(image.data.buffer), image.width, image.height);
    const context2d = canvas.getContext("2d");
    context2d?.putImageData(pixels, 0, 0);
    // So that what is drawn on it goes by view coordinates.
    context2d?.scale(this.devicePixelRatio, this.devicePixelRatio);
    return canvas;
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    this.compositor?.collectStatistics(statistics);
    if (this.pickBuffer) statistics.addTextureAttachment(this.pickBuffer.bytesUsed);
    this.colors.collectStatistics(statistics);
    // Counts what exists at the moment: commands that were dropped aren't built for the sake of
    // statistics.
    for (const { batch, look } of this.sceneCommands?.batches ?? [])
      statistics.addFeatureOverrides(batch.getLookup(this, look).bytesUsed);
  }

  override dispose(): void {
    if (this.isDisposed) return;
    // Comes before the drawer is disposed of, since dropping commands still makes the drawer
    // release its clips.
    this.reset();
    this.releaseBuffers();
    this.drawer.dispose();
    this.colors.dispose();
    this.isDisposed = true;
    this.system.forgetTarget(this);
  }

  /** Frees what depends on the size of the view. */
  protected releaseBuffers(): void {
    this.compositor?.dispose();
    this.compositor = undefined;
    this.pickBuffer?.dispose();
    this.pickBuffer = undefined;
    this.pixelOrigins?.dispose();
    this.pixelOrigins = undefined;
    // The camera was made for the old width, and the lights for that camera.
    this.camera = undefined;
    this.lights = undefined;
    this.staleness = Staleness.Scene;
  }

  private markStale(staleness: Staleness): void {
    // Never lowers the level: an output request (1) after a scene request (2) leaves 2. A finished
    // frame sets it back.
    this.staleness = Math.max(this.staleness, staleness) as Staleness;
    // A stale output leaves the picks valid, because hilites, flashing and effects don't change
    // what was drawn for them.
    if (staleness === Staleness.Scene) this.pickBuffer?.invalidate();
  }

  /** Requests a new scene when its classifiers have changed. */
  private dropStaleClassifiers(): void {
    // Compared with `false`, because without commands the result is `undefined` and there is
    // nothing to drop.
    if (this.sceneCommands?.areClassifiersCurrent === false) this.dropSceneCommands();
  }

  private dropSceneCommands(): void {
    this.sceneCommands = undefined;
    this.drawer.releaseClips();
    this.markStale(Staleness.Scene);
  }

  /**
   * Pass false when neither the old nor the new decorations can be picked. The pick buffer then
   * stays valid, which spares drawing it again with each move of the mouse.
   */
  private dropDecorationCommands(changesPicks = true): void {
    this.decorationCommands = undefined;
    this.drawer.releaseClips();
    this.markStale(Staleness.Output);
    if (changesPicks) this.pickBuffer?.invalidate();
  }

  private getCompositor(): SceneCompositor {
    const { context, screenPrograms } = this.system;
    const { width, height } = this.rect;
    // Takes the size of the moment. A frame releases a compositor of another size before it gets
    // here.
    this.compositor ??= new SceneCompositor(context, this.drawer, screenPrograms, width, height, this.runStep);
    return this.compositor;
  }

  private getFrame(): BaseFrame {
    const { context, lineCodeTexture } = this.system;
    const { width, height } = this.rect;
    // Camera and lights are kept between calls, while the record returned below is a new one each
    // time. The camera has to exist first, as the lights are computed with its transform to the
    // eye.
    this.camera ??= new Camera(this.plan.frustum, width, context.capabilities.clipControl !== undefined);
    this.lights ??= new ViewLights(this.plan, this.camera.worldToEye);
    return {
      camera: this.camera,
      plan: this.plan,
      width,
      height,
      pixelRatio: this.devicePixelRatio,
      lights: this.lights,
      lineCodes: lineCodeTexture,
      thematic: this.colors.getThematic(this.plan, this.camera),
      contours: this.colors.getContours(this.plan, this.camera),
      analysisColors: this.colors.getAnalysis(this.plan, this.camera),
      analysisFraction: this.fraction,
      displayNormalMaps: this.debugSwitches.displayNormalMaps,
      excludeNonLocatable: false,
      hasPickExclusions: false,
    };
  }

  private createBranchState(viewFlags: ViewFlags, isViewCoords = false, overrides = this.overrides): BranchState {
    // The view's clip lies in the world, so it isn't applied to graphics that are given in view
    // coordinates.
    const hasClip = this.viewClip !== undefined && viewFlags.clipVolume && !isViewCoords;
    return new BranchState({
      viewFlags,
      transform: identityTransform,
      overrides,
      edges: this.plan.hline,
      clips: hasClip && this.viewClip ? [this.viewClip] : [],
      viewClip: hasClip ? this.viewClip : undefined,
      isViewCoords,
    });
  }

  /** Decorations look the same whatever the view's settings are, and whichever elements it shows. */
  private createDecorationState(isViewCoords = false): BranchState {
    // Lighting is the one setting here that follows the plan: it is on in 3d views and off in
    // others. Without the clip volume flag, decorations in the world stay whole where the view's
    // clip cuts elements.
    const viewFlags = new ViewFlags({
      renderMode: RenderMode.SmoothShade,
      clipVolume: false,
      whiteOnWhiteReversal: false,
      lighting: this.plan.is3d,
      visibleEdges: true,
    });
    return this.createBranchState(viewFlags, isViewCoords, decorationOverrides);
  }

  private getSceneCommands(): RenderCommands {
    if (this.sceneCommands) return this.sceneCommands;
    const commands = new RenderCommands(
      this.createBranchState(this.plan.viewFlags),
      this.animations,
      this.volumeClassifier,
    );
    commands.primitiveVisibility = this.debugControl.primitiveVisibility;
    commands.addGraphics(this.scene.background, RenderPass.BackgroundMap);
    commands.addGraphics(this.scene.foreground);
    commands.addSceneDecorations(this.decorations, this.createDecorationState(true));
    commands.finish();
    // Stored after it is finished, so an error on the way doesn't leave half of the commands to be
    // used by the next frame.
    this.sceneCommands = commands;
    return commands;
  }

  private getDecorationCommands(): RenderCommands {
    if (this.decorationCommands) return this.decorationCommands;
    const { decorations } = this;
    // Normal decorations, dynamics and the scene's overlay follow the view's own flags and
    // overrides, unlike those added under a decoration state below. No volume classifier is
    // passed, so nothing here is classified by it.
    const commands = new RenderCommands(this.createBranchState(this.plan.viewFlags), this.animations);
    commands.addGraphics(decorations.normal, RenderPass.WorldDecoration);
    commands.addGraphics(this.foregroundDynamics, RenderPass.WorldDecoration);
    commands.addGraphics(this.scene.overlay, RenderPass.WorldOverlay);
    commands.addGraphics(this.overlayDynamics, RenderPass.WorldOverlay);
    const world = this.createDecorationState();
    commands.addUnderState(world, decorations.world, RenderPass.WorldDecoration);
    commands.addUnderState(world, decorations.worldOverlay, RenderPass.WorldOverlay);
    const view = this.createDecorationState(true);
    commands.addUnderState(view, decorations.viewOverlay, RenderPass.ViewOverlay);
    commands.finish();
    this.decorationCommands = commands;
    return commands;
  }

  /** Brings the lookups of all batches in step with overrides, hilites and the flashed element. */
  private updateFeatures(commands: RenderCommands): void {
    // Runs before each frame and pick, which is why hilites and flashing need no new commands.
    for (const { batch, branch, look } of commands.batches) batch.getLookup(this, look).update(this, branch);
  }
}

/** Makes colours that are premultiplied by their alpha ones that aren't, as images of a page have them. */
function unmultiplyAlpha(pixels: Uint8Array): void {
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3];
    // Full alpha changes nothing, and an alpha of 0 would mean dividing by zero.
    if (alpha === 0 || alpha === 255) continue;
    // At an alpha of 128, a value of 64 becomes 127.5 and is rounded to 128. A value of 130 would
    // give 259, which a byte array would store as 3, so the result is limited to 255.
    for (let i = at; i < at + 3; i++) pixels[i] = Math.min(255, Math.round((pixels[i] * 255) / alpha));
  }
}

/**
 * Leaves out the background and the sky, because a change of those drops the scene's commands and
 * the picks with them.
 */
function hasPickableGraphics({ normal, world, worldOverlay, viewOverlay }: Decorations): boolean {
  return [normal, world, worldOverlay, viewOverlay].some((list) =>
    list?.some((graphic) => findGraphic(graphic)?.isPickable),
  );
}

/**
 * Lets a single graphic that may be missing be compared with the same function as whole lists.
 */
function toList(graphic: RenderGraphic | undefined): GraphicList {
  return graphic ? [graphic] : [];
}

/** Returns whether two values of a plan mean the same. Views make new records of the same settings with each plan. */
function isSameValue(a: unknown, b: unknown): boolean {
  // Covers equal primitives and the same object. Unlike `===`, it finds NaN equal to itself, so
  // such a value doesn't cause a new drawing with each plan.
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
  if (a instanceof Frustum && b instanceof Frustum) return a.isSame(b);
  const prototype = Object.getPrototypeOf(a);
  if (prototype !== Object.getPrototypeOf(b)) return false;
  // The entries of a set aren't own keys, so the comparison below would find any two sets equal.
  // With equal sizes, being a subset means having the same entries.
  if (a instanceof Set && b instanceof Set) return a.size === b.size && a.isSubsetOf(b);
  // Clips may be large, and change as a whole.
  if ("fetchClipPlanesRef" in a || "clips" in a) return false;
  // Goes down into nested records and arrays, whose indexes are keys too. Settings must not refer
  // back to themselves, or this wouldn't end.
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => isSameValue(a[key as keyof typeof a], b[key as keyof typeof b]))
  );
}
