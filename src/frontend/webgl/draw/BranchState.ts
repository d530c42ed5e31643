import type { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { GraphicBranch, GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import type { EdgeDisplay, LightDisplay } from "#frontend/render/RenderPlan.ts";
import { LayeredClassifier } from "#frontend/webgl/graphics/LayeredClassifier.ts";
import { PlanarClassifier } from "#frontend/webgl/graphics/PlanarClassifier.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Camera } from "./Camera.ts";
import type { ClipVolume } from "./ClipVolume.ts";
import { writeTransform } from "./matrices.ts";
import { ViewLights } from "./ViewLights.ts";

/** What a branch says about its place on a sheet. Picked pixels carry it. */
export type BranchOrigin = Pick<GraphicBranchOptions, "viewAttachmentId" | "inSectionDrawingAttachment" | "varnix">;

export interface BranchStateProps {
  readonly viewFlags: ViewFlags;
  /** From the graphics to the world, or to view coordinates. */
  readonly transform: Transform;
  readonly overrides: FeatureOverrides | undefined;
  readonly appearanceProvider?: FeatureAppearanceProvider;
  readonly edges?: EdgeDisplay;
  /** All clips that apply; a point must be kept by each. */
  readonly clips: readonly ClipVolume[];
  /** The one of `clips` that is the view's. Branches without the flag `clipVolume` do without it. */
  readonly viewClip?: ClipVolume;
  readonly isClipStyleDisabled?: boolean;
  readonly classifier?: PlanarClassifier;
  readonly reality?: RealityModelDisplaySettings;
  readonly isViewCoords?: boolean;
  readonly origin?: BranchOrigin;
  readonly placedLights?: PlacedLights;
}

/** The lights of a view that is placed in the one that is drawn. */
interface PlacedLights {
  readonly lights: LightDisplay;
  /** From the world of that view. */
  readonly transform: Transform;
  readonly viewFlags: ViewFlags;
}

/** What holds for the graphics of a branch, taken together from all branches around it. */
export class BranchState {
  readonly viewFlags: ViewFlags;
  readonly transform: Transform;
  readonly overrides: FeatureOverrides | undefined;
  readonly appearanceProvider: FeatureAppearanceProvider | undefined;
  readonly edges: EdgeDisplay | undefined;
  readonly clips: readonly ClipVolume[];
  readonly viewClip: ClipVolume | undefined;
  readonly isClipStyleDisabled: boolean;
  /** What is laid over surfaces from above. */
  readonly classifier: PlanarClassifier | undefined;
  /** How measured points and photographed surfaces are drawn. */
  readonly reality: RealityModelDisplaySettings | undefined;
  readonly isViewCoords: boolean;
  readonly origin: BranchOrigin | undefined;
  readonly placedLights: PlacedLights | undefined;
  private lights: ViewLights | undefined;
  private lightsCamera?: Camera;
  /** Whether the transform turns left into right. */
  readonly isMirrored: boolean;
  private readonly modelView = new Float32Array(16);
  private modelViewCamera?: Camera;

  constructor(props: BranchStateProps) {
    this.viewFlags = props.viewFlags;
    this.transform = props.transform;
    this.overrides = props.overrides;
    this.appearanceProvider = props.appearanceProvider;
    this.edges = props.edges;
    this.clips = props.clips;
    this.viewClip = props.viewClip;
    this.isClipStyleDisabled = props.isClipStyleDisabled ?? false;
    this.classifier = props.classifier;
    this.reality = props.reality;
    this.isViewCoords = props.isViewCoords ?? false;
    this.origin = props.origin;
    this.placedLights = props.placedLights;
    this.isMirrored = props.transform.matrix.determinant() < 0;
  }

  /** Returns the state within a branch of this one. */
  derive(branch: GraphicBranch, transform: Transform, options: GraphicBranchOptions, clips: readonly ClipVolume[]) {
    const viewFlags = branch.getViewFlags(this.viewFlags);
    const { viewClip } = this;
    const placedClip = clips.find((clip) => clip === options.viewClip);
    const dropsViewClip = viewClip !== undefined && (placedClip !== undefined || !viewFlags.clipVolume);
    const outerClips = dropsViewClip ? this.clips.filter((clip) => clip !== viewClip) : this.clips;
    const { classifierOrDrape, secondaryClassifiers } = options;
    const secondary = [...(secondaryClassifiers ?? [])].sort(([a], [b]) => a - b).map(([, classifier]) => classifier);
    const classifiers = [classifierOrDrape, ...secondary].filter(
      (classifier) => classifier instanceof PlanarClassifier,
    );
    const whole = transform.isIdentity ? this.transform : this.transform.multiplyTransformTransform(transform);
    const isAttached = options.viewAttachmentId !== undefined || options.varnix !== undefined;
    return new BranchState({
      viewFlags,
      transform: whole,
      overrides: branch.symbologyOverrides ?? this.overrides,
      appearanceProvider: options.appearanceProvider ?? this.appearanceProvider,
      edges: options.hline ?? this.edges,
      clips: clips.length > 0 ? [...outerClips, ...clips] : outerClips,
      viewClip: placedClip ?? (dropsViewClip ? undefined : viewClip),
      isClipStyleDisabled: this.isClipStyleDisabled || options.disableClipStyle === true,
      classifier: LayeredClassifier.find(classifiers) ?? this.classifier,
      reality: branch.realityModelDisplaySettings ?? this.reality,
      isViewCoords: this.isViewCoords,
      origin: isAttached || options.inSectionDrawingAttachment ? { ...this.origin, ...options } : this.origin,
      placedLights: options.lights ? { lights: options.lights, transform: whole, viewFlags } : this.placedLights,
    });
  }

  /** Returns the same state in another place. */
  moveBy(transform: Transform): BranchState {
    return new BranchState({ ...this, transform: transform.multiplyTransformTransform(this.transform) });
  }

  /** Returns the lights of a view that is placed in the one that is drawn; `undefined` where that has its own. */
  getLights(camera: Camera): ViewLights | undefined {
    if (!this.placedLights || this.lightsCamera === camera) return this.lights;
    this.lightsCamera = camera;
    const { transform, ...plan } = this.placedLights;
    const toEye = camera.worldToEye.multiplyTransformTransform(transform);
    this.lights = new ViewLights({ ...plan, upVector: Vector3d.unitZ() }, toEye);
    return this.lights;
  }

  /** Returns the matrix that takes the graphics to eye coordinates. Computed once for each camera. */
  getModelView(camera: Camera): Float32Array {
    if (this.modelViewCamera === camera) return this.modelView;
    this.modelViewCamera = camera;
    // In 64 bits, as both may hold the model's distance from the world's origin; in the product it cancels out.
    const toEye = this.isViewCoords ? this.transform : camera.worldToEye.multiplyTransformTransform(this.transform);
    writeTransform(toEye, this.modelView);
    return this.modelView;
  }
}

export const identityTransform: Transform = Transform.createIdentity();
