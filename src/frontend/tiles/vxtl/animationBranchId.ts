/** Names the part of a model that a node of an animation moves, as `animationBranches` of a target does. */
export function formatAnimationBranchId(modelId: string, nodeId: number): string {
  return nodeId < 0 ? modelId : `${modelId}_Node_${nodeId}`;
}
