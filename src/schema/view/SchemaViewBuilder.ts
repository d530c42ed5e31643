import type {
  ClassRecord,
  EnumerationRecord,
  EnumeratorRecord,
  KindOfQuantityRecord,
  PropertyCategoryRecord,
  PropertyDef,
  PropertyRef,
  RelConstraintRecord,
  SchemaRecord,
  SchemaViewData,
} from "./SchemaViewData.ts";

/** Writes the tables of a view. They only grow, so a view that reads them sees what is merged later. */
export class SchemaViewBuilder implements SchemaViewData {
  readonly strings: string[] = [""];
  readonly lowerStrings: string[] = [""];
  readonly schemas: SchemaRecord[] = [];
  readonly classes: ClassRecord[] = [];
  readonly classMixins: number[] = [];
  readonly propDefs: PropertyDef[] = [];
  readonly propertyRefs: PropertyRef[] = [];
  readonly relConstraints: RelConstraintRecord[] = [];
  readonly constraintClassRefs: number[] = [];
  readonly enumerations: EnumerationRecord[] = [];
  readonly enumerators: EnumeratorRecord[] = [];
  readonly koqs: KindOfQuantityRecord[] = [];
  readonly propCategories: PropertyCategoryRecord[] = [];

  readonly schemaByName = new Map<string, number>();
  readonly schemaByAlias = new Map<string, number>();
  readonly classByName = new Map<number, Map<string, number>>();
  readonly enumByName = new Map<number, Map<string, number>>();
  readonly koqByName = new Map<number, Map<string, number>>();
  readonly catByName = new Map<number, Map<string, number>>();

  private readonly stringIndex = new EntryIndex(this.strings, (text) => text);
  private readonly propDefIndex = new EntryIndex(this.propDefs, (def) => this._propDefSignature(def));

  /** The tables themselves, no copy. */
  assembleData(): SchemaViewData {
    return this;
  }

  /** The position of a text, which is added when it is new; 0 for none and for the empty one. */
  internString(value: string | undefined): number {
    return value ? (this.stringIndex.find(value) ?? this.appendString(value)) : 0;
  }

  /** The positions of texts of which no two are equal: the first ones need no look-up. */
  internDistinctStrings(values: readonly string[]): Int32Array {
    const isFirst = this.strings.length === 1;
    const positions = new Int32Array(values.length);
    for (let i = 0; i < values.length; i++) {
      const value = values[i];
      positions[i] = isFirst && value !== "" ? this.appendString(value) : this.internString(value);
    }
    return positions;
  }

  private appendString(value: string): number {
    this.lowerStrings.push(value.toLowerCase());
    return this.strings.push(value) - 1;
  }

  /** The position of a definition, which is added when there is no equal one. */
  addPropertyDef(def: PropertyDef): number {
    return this.propDefIndex.find(def) ?? this.propDefs.push(def) - 1;
  }

  /** The positions of definitions of which no two are equal: the first ones need no look-up. */
  addDistinctPropertyDefs(defs: readonly PropertyDef[]): Int32Array {
    const isFirst = this.propDefs.length === 0;
    const positions = new Int32Array(defs.length);
    for (let i = 0; i < defs.length; i++)
      positions[i] = isFirst ? this.propDefs.push(defs[i]) - 1 : this.addPropertyDef(defs[i]);
    return positions;
  }

  /** The same text for equal definitions alone. */
  _propDefSignature(def: PropertyDef): string {
    return [
      def.nameStringIdx,
      def.kind,
      def.primitiveType,
      def.extTypeStringIdx,
      def.enumIdx,
      def.koqIdx,
      def.structClassIdx,
      def.navRelClassIdx,
      def.navDirection,
      def.categoryIdx,
      Number(def.isReadOnly),
      Number(def.isHidden),
      def.arrayMinOccurs,
      def.arrayMaxOccurs,
      def.descriptionStringIdx,
    ].join("|");
  }
}

/**
 * Finds the entries of a growing list that equal another. What was pushed to the list since enters at the next look-up:
 * so a list that is filled once and never asked costs nothing.
 */
class EntryIndex<T> {
  private readonly entries: readonly T[];
  private readonly keyOf: (entry: T) => string;
  private readonly positions = new Map<string, number>();
  private indexedCount = 0;

  constructor(entries: readonly T[], keyOf: (entry: T) => string) {
    this.entries = entries;
    this.keyOf = keyOf;
  }

  find(entry: T): number | undefined {
    while (this.indexedCount < this.entries.length)
      this.positions.set(this.keyOf(this.entries[this.indexedCount]), this.indexedCount++);
    return this.positions.get(this.keyOf(entry));
  }
}
