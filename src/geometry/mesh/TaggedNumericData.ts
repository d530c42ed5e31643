import { NumberArray } from "#geometry/arrays/NumberArray.ts";

/** The tags and control codes with a meaning of their own. */
export const TaggedNumericConstants = {
  /** For `tagA`: what the record is. */
  TaggedNumericTagType: {
    /** The mesh is the control net of a smooth surface; `tagB` is the method, `intData` has the control codes. */
    SubdivisionSurface: -1000,
  },
  SubdivisionMethod: {
    ChooseBasedOnFacets: 0,
    CatmullClark: 1,
    Loop: 2,
    DooSabin: 3,
  },
  SubdivisionControlCode: {
    FixedDepth: -100,
    AbsoluteTolerance: -101,
    FractionOfRangeBoxTolerance: -102,
  },
} as const;

/** Numbers that go with a mesh, with tags that say what they are. The mesh stores them and asks no more. */
export class TaggedNumericData {
  tagA: number;
  /** A variant of what `tagA` says. */
  tagB: number;
  intData?: number[];
  doubleData?: number[];

  constructor(tagA: number = 0, tagB: number = 0, intData?: number[], doubleData?: number[]) {
    this.tagA = tagA;
    this.tagB = tagB;
    this.intData = intData;
    this.doubleData = doubleData;
  }

  clone(): TaggedNumericData {
    return new TaggedNumericData(this.tagA, this.tagB, this.intData?.slice(), this.doubleData?.slice());
  }

  /** Whether both have the same tags and numbers, or both are absent. */
  static areAlmostEqual(dataA?: TaggedNumericData, dataB?: TaggedNumericData): boolean {
    if (!dataA || !dataB) return dataA === dataB;
    return (
      dataA.tagA === dataB.tagA &&
      dataA.tagB === dataB.tagB &&
      NumberArray.isExactEqual(dataA.intData, dataB.intData) &&
      NumberArray.isAlmostEqual(dataA.doubleData, dataB.doubleData)
    );
  }
}
