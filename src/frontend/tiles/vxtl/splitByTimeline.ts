/*
 * Regroups the primitives of a parsed document by the animation nodes of a timeline. Each feature
 * is first given its node, then every primitive is divided by the nodes of its features, and the
 * parts of one node are gathered again. Groups stay as they are, with the split nodes inside. The
 * given document isn't changed: the result has new nodes and a new feature table around the same
 * data.
 */
import { PackedFeatureTable, populateAnimationNodeIds } from "#common/render/PackedFeatureTable.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { formatAnimationBranchId } from "./animationBranchId.ts";
import { splitPrimitive } from "./splitPrimitive.ts";
import type { VxtlDocument, VxtlNode, VxtlPrimitivesNode } from "./VxtlDocument.ts";

/**
 * Names the animation node of each feature, and gives what moves or is cut a node of its own, so that it can be drawn
 * elsewhere than the rest.
 */
export function splitByTimeline(document: VxtlDocument, timeline: ModelTimeline, maxTableSize: number): VxtlDocument {
  const { featureTable, nodes } = document;
  const features = new PackedFeatureTable(featureTable.data, timeline.modelId, featureTable.numFeatures);
  // The highest number that can occur, or 0 for a timeline without elements.
  const maxNodeId = timeline.elementTimelines.reduce((max, { batchId }) => Math.max(max, batchId), 0);
  const animationNodeIds = populateAnimationNodeIds(
    features,
    (feature) => timeline.getBatchIdForFeature(feature),
    maxNodeId,
  );
  // Without node ids there is nothing to split, so the document itself is returned.
  if (!animationNodeIds) return document;
  const { discreteBatchIds } = timeline;
  // Only discrete nodes are drawn apart. Features of other nodes stay with the rest under 0,
  // though the feature table still names their real node.
  const getNodeId = (feature: number) => {
    const nodeId = animationNodeIds[feature] ?? 0;
    return discreteBatchIds.has(nodeId) ? nodeId : 0;
  };
  const split = (node: VxtlPrimitivesNode) => splitNode(node, getNodeId, timeline.modelId, maxTableSize);
  return {
    ...document,
    featureTable: { ...featureTable, animationNodeIds },
    nodes: nodes.flatMap((node): VxtlNode[] =>
      "groupId" in node ? [{ ...node, nodes: node.nodes.flatMap(split) }] : split(node),
    ),
  };
}

function splitNode(
  node: VxtlPrimitivesNode,
  getNodeId: (feature: number) => number,
  modelId: string,
  maxTableSize: number,
): VxtlPrimitivesNode[] {
  // Parts of several primitives may belong to one node, so they are collected before any node is
  // made. A node without primitives gives no nodes at all.
  const byNode = new Map<number, VxtlPrimitivesNode["primitives"][number][]>();
  const add = (nodeId: number, primitive: VxtlPrimitivesNode["primitives"][number]) => {
    const primitives = byNode.get(nodeId);
    if (primitives) primitives.push(primitive);
    else byNode.set(nodeId, [primitive]);
  };
  for (const primitive of node.primitives) {
    // A pattern isn't divided: it goes as a whole to the node of its one feature, or of feature 0
    // if it names none.
    if (primitive.type === "pattern") add(getNodeId(primitive.params.featureIndex ?? 0), primitive);
    else for (const [nodeId, part] of splitPrimitive(primitive, getNodeId, maxTableSize)) add(nodeId, part);
  }
  // What isn't moved keeps the properties of the original node; the others also get the number and
  // the branch id that is made from the model and that number.
  return [...byNode].map(([nodeId, primitives]) =>
    nodeId === 0
      ? { ...node, primitives }
      : {
          ...node,
          primitives,
          animationNodeId: nodeId,
          animationId: formatAnimationBranchId(modelId, nodeId),
        },
  );
}
