/*
 * Replaces the graphics card in tests with plain objects that remember what they were made from.
 * The render system wraps meshes, lists, batches and branches in test graphics, which form a tree
 * that tests can walk to read meshes, transforms and options. Disposal and statistics pass down
 * that tree, and batches also enter themselves in a shared set until they are disposed of.
 */
import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { MeshParams } from "#common/render/table/MeshParams.ts";
import type { GraphicBranch, GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import { NullTarget } from "#frontend/render/NullTarget.ts";
import { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { type InstancedGraphicParams, type RenderGeometry, RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** A mesh that was handed to the render system. */
interface TestGeometry extends RenderGeometry {
  /**
   * Absent for polylines and point strings, whose graphics therefore have no `mesh`.
   */
  readonly params?: MeshParams;
}

/** Stands for a graphic on a card of unlimited speed. Keeps what it was made of. */
export class TestGraphic extends RenderGraphic {
  readonly graphics: readonly RenderGraphic[];
  readonly mesh: MeshParams | undefined;
  readonly instances: InstancedGraphicParams | undefined;
  readonly transform: Transform | undefined;
  readonly options: GraphicBranchOptions | undefined;

  constructor(
    graphics: readonly RenderGraphic[] = [],
    made: {
      mesh?: MeshParams;
      instances?: InstancedGraphicParams;
      transform?: Transform;
      options?: GraphicBranchOptions;
    } = {},
  ) {
    super();
    this.graphics = graphics;
    this.mesh = made.mesh;
    this.instances = made.instances;
    this.transform = made.transform;
    this.options = made.options;
  }

  override dispose(): void {
    for (const graphic of this.graphics) graphic.dispose();
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    // A graphic without others in it counts as a fixed 1000, so that tiles have a size. Containers
    // add nothing of their own: a list of two such graphics comes to 2000.
    if (this.graphics.length === 0) statistics.addVertexTable(1000);
    for (const graphic of this.graphics) graphic.collectStatistics(statistics);
  }

  override unionRange(): void {}
}

/** The graphics of one tile. */
export class TestBatch extends TestGraphic {
  /**
   * Shared by all render systems of a test run's module. Whatever is left in it was made but not
   * disposed of.
   */
  static readonly alive = new Set<TestBatch>();
  readonly features: PackedFeatureTable;

  constructor(graphic: RenderGraphic, features: PackedFeatureTable) {
    super([graphic]);
    this.features = features;
    TestBatch.alive.add(this);
  }

  override dispose(): void {
    super.dispose();
    // `delete` returns false if the batch has already left the set, which turns a second disposal
    // into an error.
    if (!TestBatch.alive.delete(this)) throw new Error("Disposed of twice");
  }
}

/** Makes graphics where there is no graphics card. */
export class TestRenderSystem extends RenderSystem {
  override isValid = true;

  override get maxTextureSize(): number {
    return 2048;
  }

  override createTarget = () => new NullTarget();
  override createOffscreenTarget = () => new NullTarget();
  override createGraphic = () => undefined;
  /**
   * Keeps the parameters, so that `createRenderGraphic` can pass them on as the `mesh` of the
   * graphic.
   */
  override createMeshGeometry = (params: MeshParams): TestGeometry =>
    ({ params, collectStatistics: () => {}, dispose: () => {} }) as unknown as TestGeometry;
  override createPolylineGeometry = () => ({}) as TestGeometry;
  override createPointStringGeometry = () => ({}) as TestGeometry;
  override createRenderGraphic = ({ params: mesh }: TestGeometry, instances?: InstancedGraphicParams) =>
    new TestGraphic([], { mesh, instances });
  override createGraphicList = (graphics: RenderGraphic[]) => new TestGraphic(graphics);
  override createBatch = (graphic: RenderGraphic, features: PackedFeatureTable) => new TestBatch(graphic, features);
  /**
   * The transform and options stay readable on the graphic, which is how tests learn where a
   * branch was moved and how it was clipped.
   */
  override createGraphicBranch = (branch: GraphicBranch, transform: Transform, options?: GraphicBranchOptions) =>
    new TestGraphic(branch.entries, { transform, options });
  override dispose(): void {}
}
