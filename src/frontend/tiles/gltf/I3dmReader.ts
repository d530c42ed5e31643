/*
 * Turns one model into many instances: `getInstances` combines the transforms a mesh brings with
 * the placements of the tile, and gives each result the feature of its batch. Turning the model
 * upright is part of each instance, so `getTileTransform` leaves it out.
 */
import { InstancePropsBuilder } from "#frontend/render/builder/InstancePropsBuilder.ts";
import type { InstancedGraphicParams } from "#frontend/render/RenderSystem.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type B3dmArgs, B3dmReader } from "./B3dmReader.ts";
import { type GltfMeshData, getInstanceTransforms } from "./GltfMeshData.ts";
import type { GltfReaderProps } from "./GltfReaderProps.ts";
import type { I3dmParts } from "./parseI3dm.ts";

/** Reads the model of an i3dm tile, and shows it wherever the tile has it. Each place belongs to a batch. */
export class I3dmReader extends B3dmReader {
  private readonly parts: I3dmParts;

  constructor(props: GltfReaderProps, parts: I3dmParts, args: B3dmArgs) {
    super(props, parts.batches, args);
    this.parts = parts;
  }

  /** The model is put upright before it is placed. */
  override getTileTransform(transformToRoot?: Transform, bias?: Vector3d): Transform | undefined {
    const move = bias && Transform.createTranslation(bias);
    // The bias stands on the right, so it moves points before `transformToRoot` does.
    return transformToRoot && move ? transformToRoot.multiplyTransformTransform(move) : (transformToRoot ?? move);
  }

  protected override getInstances({ instances }: GltfMeshData): InstancedGraphicParams {
    const { placements, batchIds } = this.parts;
    // Must be the inherited method: the override, called without arguments, returns `undefined`.
    const upright = super.getTileTransform() ?? Transform.createIdentity();
    const builder = new InstancePropsBuilder();
    for (const own of getInstanceTransforms(instances)) {
      const toUpright = own ? upright.multiplyTransformTransform(own) : upright;
      // Two transforms in the mesh and three placements make six instances. `batchIds[i]` goes
      // with `placements[i]`, and points pass through `own`, `upright`, then `placement`.
      for (const [i, placement] of placements.entries()) {
        const feature = this.getBatchFeature(batchIds[i]);
        builder.add({ transform: placement.multiplyTransformTransform(toUpright), feature });
      }
    }
    return builder.finish(this.features);
  }
}
