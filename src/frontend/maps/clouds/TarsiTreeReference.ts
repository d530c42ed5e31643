/*
 * Ties a reality model of a view to the tile tree of its point cloud. The constructor settles the
 * model id first, because that id is part of the tree id under which the supplier looks up the
 * owner.
 */
import type { RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import { RealityReference } from "#frontend/maps/reality/RealityReference.ts";
import type { RealityModelReferenceProps } from "#frontend/view/mapServices.ts";
import type { TarsiTileTree } from "./TarsiTileTree.ts";
import { type TarsiTreeId, tarsiTreeSupplier } from "./TarsiTreeSupplier.ts";

/** How one view draws a point cloud. */
export class TarsiTreeReference extends RealityReference {
  override readonly modelId: Id64String;
  override readonly treeOwner: TileTreeOwner<TarsiTileTree, TarsiTreeId>;

  constructor(props: RealityModelReferenceProps, rdSourceKey: RealityDataSourceKey) {
    super(props);
    const { displayStyle, varnix } = props;
    // Taking over a compatible id makes the tree ids equal, so a tree is shared; a new transient
    // id leads to another tree.
    this.modelId =
      props.modelId ??
      tarsiTreeSupplier.findCompatibleContextRealityModelId(rdSourceKey, displayStyle) ??
      varnix.transientIds.getNext();
    this.treeOwner = tarsiTreeSupplier.getOwner({ rdSourceKey, modelId: this.modelId }, varnix);
  }
}
