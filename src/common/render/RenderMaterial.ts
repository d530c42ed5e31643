import { compareStrings } from "#core/collections/compare.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TextureMapping } from "./TextureMapping.ts";

/** How a surface reflects light; renderers derive their own. */
export abstract class RenderMaterial {
  /** The id of the material element that it was made from. */
  readonly key: Id64String | undefined;
  readonly textureMapping: TextureMapping | undefined;
  private readonly guid = Guid.createValue();

  protected constructor(params: { readonly key?: Id64String; readonly textureMapping?: TextureMapping }) {
    this.key = params.key;
    this.textureMapping = params.textureMapping;
  }

  get hasTexture(): boolean {
    return this.textureMapping?.texture !== undefined;
  }

  /** An arbitrary order that stays the same. A material equals only itself. */
  compare(other: RenderMaterial): number {
    return compareStrings(this.guid, other.guid);
  }
}
