import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { compareNumbers, compareStrings } from "#core/collections/compare.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** What drawn geometry belongs to. Features are hidden, coloured, hilited and picked one by one. Immutable. */
export class Feature {
  readonly elementId: Id64String;
  readonly subCategoryId: Id64String;
  readonly geometryClass: GeometryClass;

  constructor(
    elementId: Id64String = Id64.invalid,
    subCategoryId: Id64String = Id64.invalid,
    geometryClass: GeometryClass = GeometryClass.Primary,
  ) {
    this.elementId = elementId;
    this.subCategoryId = subCategoryId;
    this.geometryClass = geometryClass;
  }

  /** Whether it says anything about the geometry. */
  get isDefined(): boolean {
    return (
      !Id64.isInvalid(this.elementId) ||
      !Id64.isInvalid(this.subCategoryId) ||
      this.geometryClass !== GeometryClass.Primary
    );
  }

  get isUndefined(): boolean {
    return !this.isDefined;
  }

  equals(other: Feature): boolean {
    return this.compare(other) === 0;
  }

  /** Orders by class, then by the texts of the ids. */
  compare(rhs: Feature): number {
    if (this === rhs) return 0;
    return (
      compareNumbers(this.geometryClass, rhs.geometryClass) ||
      compareStrings(this.elementId, rhs.elementId) ||
      compareStrings(this.subCategoryId, rhs.subCategoryId)
    );
  }
}
