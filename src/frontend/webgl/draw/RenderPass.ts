/** The steps in which a frame is drawn. The numbers index the lists of `RenderCommands`. */
export const RenderPass = {
  /** In view coordinates, behind everything. */
  Background: 0,
  SkyBox: 1,
  /** Behind the model, whatever its depth. */
  BackgroundMap: 2,
  /** Plans, in the order of their layers. */
  Layers: 3,
  Opaque: 4,
  /** Edges and lines, after the surfaces that they lie on. */
  Linear: 5,
  /** Edges behind surfaces. */
  HiddenEdge: 6,
  Translucent: 7,
  /** Decorations that surfaces hide. */
  WorldDecoration: 8,
  /** Over the scene, in world coordinates. */
  WorldOverlay: 9,
  /** Over everything, in view coordinates. */
  ViewOverlay: 10,
  /** Measured points. */
  PointCloud: 11,
  /** Bodies that aren't seen themselves, but colour what they hold. */
  VolumeClassifier: 12,
  /** The edges of all triangles, which can't be located. */
  Wiremesh: 13,
} as const;
export type RenderPass = (typeof RenderPass)[keyof typeof RenderPass];

export const numRenderPasses = 14;
