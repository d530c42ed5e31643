import type { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import type { AtmosphereSettings } from "#common/display/Atmosphere.ts";
import type { ContourDisplay } from "#common/display/ContourDisplay.ts";
import type { ThematicDisplay } from "#common/display/ThematicDisplay.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { FlashSettings } from "./FlashSettings.ts";
import { HiliteSettings } from "./HiliteSettings.ts";
import type { ClipVectorLike } from "./RenderClipVolume.ts";

/** A colour without transparency, each part from 0 to 255. */
export interface RgbProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/** How edges of one kind are drawn. What is absent stays as the geometry has it. */
export interface EdgeStyle {
  readonly color?: ColorDef;
  readonly pattern?: LinePixels;
  /** In pixels. */
  readonly width?: number;
}

/** How a view draws edges. */
export interface EdgeDisplay {
  readonly visible: EdgeStyle;
  readonly hidden: EdgeStyle;
  /** Surfaces at least this transparent, from 0 to 1, don't hide what is behind them in hidden-line views. */
  readonly transThreshold: number;
}

/** How the geometry around a clip is drawn. */
export interface ClipDisplay {
  readonly insideColor?: RgbProps;
  readonly outsideColor?: RgbProps;
  /** Whether surfaces get `intersectionStyle` where the clip cuts them. */
  readonly colorizeIntersection?: boolean;
  readonly intersectionStyle?: { readonly color: RgbProps; readonly width: number };
}

/** The lights of a view. Intensities are factors; 0 switches a light off. */
export interface LightDisplay {
  readonly solar: {
    /** From the sun towards the scene. */
    readonly direction: XYAndZ;
    readonly intensity: number;
    /** False if it only shines where it casts shadows. */
    readonly alwaysEnabled?: boolean;
    /** The time that the direction was computed for. */
    readonly timePoint?: number | undefined;
  };
  readonly ambient: { readonly color: RgbProps; readonly intensity: number };
  /** Comes from behind the eye. */
  readonly portrait: { readonly intensity: number };
  readonly hemisphere?: { readonly upperColor: RgbProps; readonly lowerColor: RgbProps; readonly intensity: number };
  readonly specularIntensity: number;
}

/** Darkens corners and crevices. Absent values take the renderer's own. */
export interface AmbientOcclusionDisplay {
  /** How dark, as a factor. */
  readonly intensity?: number;
  /** How far it looks for what hides a point, in metres. */
  readonly radius?: number;
}

/** The earth's shape and place in the world, for the sky. */
export class RenderPlanEllipsoid {
  readonly ellipsoidCenter: Point3d;
  readonly ellipsoidRotation: Matrix3d;
  readonly ellipsoidRadii: Vector3d;

  constructor(center: Point3d, rotation: Matrix3d, radii: Vector3d) {
    this.ellipsoidCenter = center;
    this.ellipsoidRotation = rotation;
    this.ellipsoidRadii = radii;
  }

  /** The earth of a model. `ecefToWorld`: absent for models without a place on it, which stand at its pole. */
  static createEarth(ecefToWorld?: Transform): RenderPlanEllipsoid {
    const { equator, polar } = Constant.earthRadiusWGS84;
    const { matrix, origin } = ecefToWorld ?? Transform.createTranslationXYZ(0, 0, -polar);
    return new RenderPlanEllipsoid(origin.clone(), matrix.clone(), Vector3d.create(equator, equator, polar));
  }

  /** Takes the ellipsoid to a ball around the origin with the radius 1. */
  get worldToUnitBall(): Transform {
    const { ellipsoidCenter: center, ellipsoidRotation: rotation, ellipsoidRadii: radii } = this;
    const matrix = rotation.transpose().scaleRows(1 / radii.x, 1 / radii.y, 1 / radii.z);
    const origin = matrix.multiplyXYZ(-center.x, -center.y, -center.z);
    return Transform.createOriginAndMatrix(Point3d.createFrom(origin), matrix);
  }

  /** True when centre, rotation and radii all agree within the geometry library's tolerances. */
  equals(other: RenderPlanEllipsoid): boolean {
    return (
      this.ellipsoidCenter.isAlmostEqual(other.ellipsoidCenter) &&
      this.ellipsoidRotation.isAlmostEqual(other.ellipsoidRotation) &&
      this.ellipsoidRadii.isAlmostEqual(other.ellipsoidRadii)
    );
  }
}

/** How a target draws its scene. A viewport makes a new plan whenever its view changes. */
export interface RenderPlan {
  readonly is3d: boolean;
  readonly viewFlags: ViewFlags;
  readonly bgColor: ColorDef;
  readonly monoColor: ColorDef;
  readonly monochromeMode: MonochromeMode;
  readonly hiliteSettings: HiliteSettings;
  readonly emphasisSettings: HiliteSettings;
  readonly flashSettings: FlashSettings;
  readonly clipStyle: ClipDisplay;
  /** What the view's clip volume cuts; used while `viewFlags.clipVolume` is on. */
  readonly clip?: ClipVectorLike;
  readonly hline?: EdgeDisplay;
  readonly lights?: LightDisplay;
  readonly ao?: AmbientOcclusionDisplay;
  /** Which animation channels of meshes are shown. `RenderTarget.analysisFraction` says how far they have come. */
  readonly analysisStyle?: AnalysisStyle;
  /** The colours of surfaces while `viewFlags.thematicDisplay` is on. */
  readonly thematic?: ThematicDisplay;
  /** Lines at even heights on surfaces. */
  readonly contours?: ContourDisplay;
  /** The height in world coordinates that they count from; 0 when absent. */
  readonly contourBase?: number;
  /** The colour of shadows. Surfaces in them get this much darker. */
  readonly shadowColor?: RgbProps;
  /** How far behind a surface its shadow begins, as a part of the width that a shadow map covers. */
  readonly shadowBias?: number;
  /** The volume that the view shows, in world coordinates. */
  readonly frustum: Frustum;
  /** The size of the frustum's front face as a part of its rear face; 1 for parallel views, 0 before there is a view. */
  readonly fraction: number;
  /** Whether elements that are not emphasized fade out. */
  readonly isFadeOutActive: boolean;
  /** From 0 (a plane map) to 1 (a globe). */
  readonly globalViewTransition: number;
  readonly isGlobeMode3D: boolean;
  readonly backgroundMapOn: boolean;
  readonly upVector: Vector3d;
  /** The air around the earth, while it is shown. */
  readonly atmosphere?: AtmosphereSettings;
  /** Where the earth is; below the model when absent. */
  readonly ellipsoid?: RenderPlanEllipsoid;
  /** Whether white lines are drawn black on any background, or only on a white one. */
  readonly whiteOnWhiteReversal: { readonly ignoreBackgroundColor: boolean };
}

/** The plan of a target that has no view yet. */
export function createEmptyRenderPlan(): RenderPlan {
  return {
    is3d: true,
    viewFlags: new ViewFlags(),
    bgColor: ColorDef.white,
    monoColor: ColorDef.white,
    monochromeMode: MonochromeMode.Scaled,
    hiliteSettings: new HiliteSettings(),
    emphasisSettings: new HiliteSettings(),
    flashSettings: new FlashSettings(),
    clipStyle: {},
    frustum: new Frustum(),
    fraction: 0,
    isFadeOutActive: false,
    globalViewTransition: 0,
    isGlobeMode3D: false,
    backgroundMapOn: false,
    upVector: Vector3d.unitZ(),
    whiteOnWhiteReversal: { ignoreBackgroundColor: false },
  };
}
