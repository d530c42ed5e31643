import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import type { LoopData } from "#geometry/topology/loopsFromCoordinates.ts";
import type { ClassifiedFaces } from "./classifyFaces.ts";
import { joinNestedComponents } from "./joinNestedComponents.ts";
import { type LoopSet, listLoops } from "./listLoops.ts";
import { RegionBooleanContext, type SelectFace } from "./RegionBooleanContext.ts";
import type { RegionGroup } from "./RegionGroup.ts";
import { type RegionBinaryOpType, RegionGroupOpType } from "./RegionOpTypes.ts";
import type { AnyRegion } from "./uniteRegions.ts";

/** A member of an operand: a region, one loop of points, or several, whose inside is what lies in an odd number of them. */
export type RegionInput = AnyRegion | LoopSet;

export interface ClassifiedGraph extends ClassifiedFaces {
  readonly graph: HalfEdgeGraph;
}

/** Boolean operations up to a graph in which the faces outside the result are `EXTERIOR`. */
export const RegionOpsFaceToFaceSearch = {
  /** Combines two sets of loops. The inside of each is what lies in an odd number of its loops. */
  doPolygonBoolean(
    loopsA: LoopSet,
    loopsB: LoopSet,
    faceSelectFunction: SelectFace,
    graphCheckPoint?: (name: string, graph: HalfEdgeGraph) => void,
  ): HalfEdgeGraph | undefined {
    const context = new RegionBooleanContext(RegionGroupOpType.Union, RegionGroupOpType.Union);
    context.groupA.addMember(listLoops(loopsA));
    context.groupB.addMember(listLoops(loopsB));
    context.annotateAndMergeCurvesInGraph();
    const { graph } = context;
    graphCheckPoint?.("merged", graph);
    if (graph.countNodes() === 0) return undefined;
    joinNestedComponents(graph, context.runClassificationSweep(faceSelectFunction).nestedComponents);
    graphCheckPoint?.("classified", graph);
    return graph;
  },

  /** Combines two groups of regions. `undefined` when they have no edge at all. */
  doBinaryBooleanBetweenMultiLoopInputs(
    inputA: readonly RegionInput[],
    groupOpA: RegionGroupOpType,
    binaryOp: RegionBinaryOpType,
    inputB: readonly RegionInput[],
    groupOpB: RegionGroupOpType,
  ): ClassifiedGraph | undefined {
    const context = new RegionBooleanContext(groupOpA, groupOpB);
    for (const input of inputA) addMembers(context.groupA, input);
    for (const input of inputB) addMembers(context.groupB, input);
    context.annotateAndMergeCurvesInGraph();
    const { graph } = context;
    return graph.countNodes() > 0 ? { graph, ...context.runClassificationSweep(binaryOp) } : undefined;
  },
};

function addMembers(group: RegionGroup, input: RegionInput): void {
  // The parts of a union may overlap, so each is a member.
  if (input instanceof UnionRegion && group.operation === RegionGroupOpType.Union) {
    for (const child of input.children) group.addMember(child);
  } else if (input instanceof CurveCollection || input instanceof CurvePrimitive) {
    group.addMember(input);
  } else {
    group.addMember(listLoops(input) as readonly LoopData[]);
  }
}
