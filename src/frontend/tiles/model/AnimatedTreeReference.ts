/*
 * Narrows a model's tree to the part that a single transform node moves, and places that part by
 * the schedule script. The node id goes to the base class and also selects the node's range in
 * `createDrawArgs` and its movement in `computeTransform`. Both are looked up anew at each call,
 * so a new time or script takes effect without a new reference.
 */
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";
import { formatAnimationBranchId } from "#frontend/tiles/vxtl/animationBranchId.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { ModelTreeView, TreeModel } from "./ModelTreeView.ts";
import { PrimaryTreeReference } from "./PrimaryTreeReference.ts";

/** Draws what one node of the view's animation moves, where it is at the time that the view shows. */
export class AnimatedTreeReference extends PrimaryTreeReference {
  readonly branchId: string;
  private readonly nodeId: number;

  constructor(view: ModelTreeView, model: TreeModel & { readonly varnix: VarnixConnection }, transformNodeId: number) {
    super(view, model, { transformNodeId });
    this.nodeId = transformNodeId;
    this.branchId = formatAnimationBranchId(model.id, transformNodeId);
  }

  override createDrawArgs(context: SceneContext): TileDrawArgs | undefined {
    // Tested first, so that nothing is prepared for a branch that the target leaves out.
    if (context.viewport.target?.animationBranches?.get(this.branchId)?.omit) return undefined;
    const args = super.createDrawArgs(context);
    // The box of this node's content only, not of the whole tree. It is undefined as long as the
    // tree isn't there.
    if (args) args.boundingRange = this.treeOwner.tileTree?.getTransformNodeRange(this.nodeId);
    return args;
  }

  protected override computeTransform(tree: TileTree): Transform {
    const transform = super.computeTransform(tree);
    const script = this.view.displayStyle.scheduleScriptReference?.script;
    if (!script) return transform;
    // A view without a time shows the start of the script.
    const time = this.view.displayStyle.settings.timePoint ?? script.duration.low;
    const animation = script.getTransform(this.model.id, this.nodeId, time);
    // The tree's own transform applies first and the animation to its result; the other order
    // would turn the node about a different place.
    return animation ? animation.multiplyTransformTransform(transform) : transform;
  }
}
