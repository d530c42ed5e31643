import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeCountChain } from "./StrokeCountChain.ts";
import type { StrokeCountMap } from "./StrokeCountMap.ts";
import {
  type StrokeCountMapMultipassVisitor,
  StrokeCountMapVisitorApplyMaxCurveLength,
} from "./StrokeCountMapMultipassVisitor.ts";
import type { StrokeOptions } from "./StrokeOptions.ts";

/**
 * The stroke counts of all chains of a section through a body. The strokes of two sections can be joined by facets when
 * the sections have the same structure and corresponding curves the same counts.
 */
export class StrokeCountSection {
  readonly chains: StrokeCountChain[];
  readonly parent: AnyCurve;

  private constructor(parent: AnyCurve, chains: StrokeCountChain[]) {
    this.parent = parent;
    this.chains = chains;
  }

  /** One chain for each path or loop, in order; none for what is neither a chain nor a region. */
  static create(parent: AnyCurve, options?: StrokeOptions): StrokeCountSection {
    return new StrokeCountSection(
      parent,
      collectChains(parent).map((chain) => StrokeCountChain.create(chain, options)),
    );
  }

  /** @param enforceCounts whether corresponding curves must also have the same stroke counts */
  static areSectionsCompatible(sections: readonly StrokeCountSection[], enforceCounts: boolean): boolean {
    const first = sections[0]?.chains ?? [];
    return sections.every(
      ({ chains }) =>
        chains.length === first.length &&
        chains.every(
          ({ maps }, j) =>
            maps.length === first[j].maps.length &&
            maps.every((map, k) => first[j].maps[k].isCompatibleComponentStructure(map, enforceCounts)),
        ),
    );
  }

  /** Lets a visitor go over one map of each section. False when it stops. The sections have the same structure. */
  static applyMultipassVisitorCallback(
    sections: readonly StrokeCountSection[],
    chainIndex: number,
    primitiveIndex: number,
    componentIndex: number | undefined,
    callback: StrokeCountMapMultipassVisitor,
  ): boolean {
    if (!callback.startSweeps(chainIndex, primitiveIndex, componentIndex)) return false;
    for (let pass = 0; callback.startPass(pass); pass++) {
      for (const { chains } of sections) {
        const map = chains[chainIndex].maps[primitiveIndex];
        const component = componentIndex === undefined ? undefined : map.componentData?.[componentIndex];
        if (!callback.visit(pass, component ?? map)) return false;
      }
      if (!callback.endPass(pass)) return false;
    }
    return callback.endSweeps(chainIndex, primitiveIndex, componentIndex);
  }

  /**
   * Like `applyMultipassVisitorCallback`, for all curves and their parts. False also when the sections differ in structure.
   */
  static runMultiPassVisitorAtCorrespondingPrimitives(
    sections: readonly StrokeCountSection[],
    visitor: StrokeCountMapMultipassVisitor,
  ): boolean {
    if (!StrokeCountSection.areSectionsCompatible(sections, false)) return false;
    const visit = (chain: number, primitive: number, component?: number) =>
      StrokeCountSection.applyMultipassVisitorCallback(sections, chain, primitive, component, visitor);
    for (const [i, { maps }] of (sections[0]?.chains ?? []).entries()) {
      for (const [j, { componentData }] of maps.entries()) {
        if (!visit(i, j)) return false;
        if (!componentData) continue;
        for (let k = 0; k < componentData.length; k++) if (!visit(i, j, k)) return false;
        for (const { chains } of sections) sumComponentCounts(chains[i].maps[j]);
      }
    }
    return true;
  }

  /** Gives corresponding curves of all sections the same distance interval along their chains. */
  static enforceCompatibleDistanceSums(sections: readonly StrokeCountSection[]): boolean {
    if (sections.length < 2) return true;
    const visitor = new StrokeCountMapVisitorApplyMaxCurveLength();
    if (!StrokeCountSection.runMultiPassVisitorAtCorrespondingPrimitives(sections, visitor)) return false;
    StrokeCountSection.remapa0a1WithinEachChain(sections);
    return true;
  }

  /** Moves the distance intervals of each chain so that each starts where the one before it ends. */
  static remapa0a1WithinEachChain(sections: readonly StrokeCountSection[]): void {
    for (const { chains } of sections) {
      for (const { maps } of chains) joinIntervals(maps, 0);
    }
  }

  /** The line string of a single chain, or a region with a loop for each chain. */
  getStrokes(): LineString3d | ParityRegion {
    if (this.chains.length === 1) return this.chains[0].getStrokes();
    return ParityRegion.createLoops(this.chains.map((chain) => Loop.create(chain.getStrokes())));
  }
}

function collectChains(parent: AnyCurve): CurveChain[] {
  if (parent instanceof CurveChain) return [parent];
  if (parent instanceof ParityRegion) return parent.children;
  return parent instanceof UnionRegion ? parent.children.flatMap(collectChains) : [];
}

function joinIntervals(maps: readonly StrokeCountMap[], start: number): void {
  let distance = start;
  for (const map of maps) {
    const length = map.a1 - map.a0;
    map.a0 = distance;
    distance += length;
    map.a1 = distance;
    if (map.componentData) joinIntervals(map.componentData, map.a0);
  }
}

function sumComponentCounts(map: StrokeCountMap): void {
  if (map.componentData) map.numStroke = map.componentData.reduce((sum, { numStroke }) => sum + numStroke, 0);
}
