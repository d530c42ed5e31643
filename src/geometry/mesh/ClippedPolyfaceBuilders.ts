import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";

/** Where the parts of a mesh go that a clipper cuts. */
export class ClippedPolyfaceBuilders {
  /** Gets what is inside. */
  readonly builderA: PolyfaceBuilderBase | undefined;
  /** Gets what is outside. */
  readonly builderB: PolyfaceBuilderBase | undefined;
  /** Whether parts of closed meshes are closed where they were cut. */
  readonly buildClosureFaces: boolean;

  constructor(builderA?: PolyfaceBuilderBase, builderB?: PolyfaceBuilderBase, buildClosureFaces: boolean = false) {
    this.builderA = builderA;
    this.builderB = builderB;
    this.buildClosureFaces = buildClosureFaces;
  }

  static create(
    keepInside: boolean = true,
    keepOutside: boolean = false,
    buildClosureFaces: boolean = false,
  ): ClippedPolyfaceBuilders {
    const createBuilder = (isWanted: boolean) => (isWanted ? PolyfaceBuilderBase.create() : undefined);
    return new ClippedPolyfaceBuilders(createBuilder(keepInside), createBuilder(keepOutside), buildClosureFaces);
  }

  /**
   * Hands over one of the meshes; `undefined` when it wasn't asked for.
   * @param selector 0 for what is inside, 1 for what is outside
   * @param compress have facets share points that are the same
   */
  claimPolyface(selector: 0 | 1, compress: boolean = true): IndexedPolyface | undefined {
    return (selector === 0 ? this.builderA : this.builderB)?.claimPolyface(compress);
  }
}
