import type { AttributeReader } from "./AttributeReader.ts";
import type { PointAttribute } from "./PointAttribute.ts";

/** Which attributes a read delivers. */
export class AttributeMask {
  readonly readers: readonly AttributeReader[] | undefined;
  /** In the order of the readers. */
  readonly attributes: readonly PointAttribute[] | undefined;

  constructor(readers?: readonly AttributeReader[]) {
    this.readers = readers;
    this.attributes = readers?.map((reader) => reader.getAttribute());
  }

  /** Returns a mask of all attributes that a file has. */
  static readAllEmbedded(fileReader: { getStaticAttributeReaders(): readonly AttributeReader[] }): AttributeMask {
    return new AttributeMask(fileReader.getStaticAttributeReaders());
  }
}
