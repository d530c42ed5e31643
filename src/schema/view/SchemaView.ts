import { PropertyKind } from "#schema/PropertyKind.ts";
import { SchemaViewClass, SchemaViewRelationshipClass, SchemaViewRelConstraint } from "./SchemaViewClass.ts";
import {
  type ClassRecord,
  ClassType,
  type ItemsByName,
  type PropertyRef,
  type SchemaViewData,
} from "./SchemaViewData.ts";
import { SchemaViewMergeContext } from "./SchemaViewMergeContext.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  SchemaViewProperty,
  SchemaViewStructArrayProperty,
  SchemaViewStructProperty,
} from "./SchemaViewProperty.ts";
import {
  SchemaViewEnumeration,
  SchemaViewEnumerator,
  SchemaViewKindOfQuantity,
  SchemaViewPropertyCategory,
  SchemaViewSchema,
} from "./SchemaViewSchema.ts";

/** A property as a class has it: the declaration that counts, and the class that made it; -1 for a view class. */
export interface ResolvedProperty {
  readonly ref: PropertyRef;
  readonly classIdx: number;
}

/**
 * The schemas of a model, compact and for reading only: which classes there are, what they derive from, what properties
 * they have. Nothing is loaded later. Names are "Schema:Item" or "Schema.Item" with the schema's name or alias, in any
 * case. Look-ups return `undefined` for what doesn't exist.
 */
export class SchemaView {
  static readonly Schema = SchemaViewSchema;
  static readonly Class = SchemaViewClass;
  static readonly RelationshipClass = SchemaViewRelationshipClass;
  static readonly RelConstraint = SchemaViewRelConstraint;
  static readonly Property = SchemaViewProperty;
  static readonly PrimitiveProperty = SchemaViewPrimitiveProperty;
  static readonly PrimitiveArrayProperty = SchemaViewPrimitiveArrayProperty;
  static readonly StructProperty = SchemaViewStructProperty;
  static readonly StructArrayProperty = SchemaViewStructArrayProperty;
  static readonly NavigationProperty = SchemaViewNavigationProperty;
  static readonly Enumeration = SchemaViewEnumeration;
  static readonly Enumerator = SchemaViewEnumerator;
  static readonly KindOfQuantity = SchemaViewKindOfQuantity;
  static readonly PropertyCategory = SchemaViewPropertyCategory;

  /** Names the state of the model's schemas that the view shows. */
  readonly schemaToken: string;
  /** The tables that the view's objects read. */
  readonly data: SchemaViewData;
  private readonly mergeContext: SchemaViewMergeContext | undefined;
  private readonly transitiveBaseCache = new Map<number, ReadonlySet<number>>();
  private derivedClassMap: ReadonlyMap<number, readonly number[]> | undefined;
  private hasNewerSchemas = false;

  constructor(data: SchemaViewData, schemaToken: string, mergeContext?: SchemaViewMergeContext) {
    this.data = data;
    this.schemaToken = schemaToken;
    this.mergeContext = mergeContext;
  }

  // Growing

  /** An empty view, for `mergeFragment` to fill. */
  static createMergeable(schemaToken: string): SchemaView {
    const context = new SchemaViewMergeContext();
    return new SchemaView(context.builder.assembleData(), schemaToken, context);
  }

  /** Adds the schemas of a blob, which refer to each other and to those that are there. All that was read stays right. */
  mergeFragment(blob: Uint8Array): void {
    if (this.mergeContext === undefined)
      throw new Error("SchemaView is not mergeable: create it via SchemaView.createMergeable to merge fragments.");
    this.mergeContext.mergeBlob(blob);
    // A new class may derive from an old one, but never the other way round.
    this.derivedClassMap = undefined;
  }

  /** Whether the model may have other schemas by now. The view still works, for the schemas as they were. */
  get isOutdated(): boolean {
    return this.hasNewerSchemas;
  }

  markOutdated(): void {
    this.hasNewerSchemas = true;
  }

  // Look-ups

  get schemas(): SchemaViewSchema[] {
    return this.data.schemas.map((_, idx) => new SchemaViewSchema(this, idx));
  }

  /** Finds a schema by its name or alias. */
  findSchema(name: string): SchemaViewSchema | undefined {
    const idx = this.resolveSchemaIdx(name.toLowerCase());
    return idx === undefined ? undefined : new SchemaViewSchema(this, idx);
  }

  findClass(name: string): SchemaViewClass | undefined {
    return this.findClassAt(this.resolveClassIdx(name));
  }

  findEnumeration(name: string): SchemaViewEnumeration | undefined {
    const idx = this._resolveSchemaItemIdx(name, this.data.enumByName);
    return idx === undefined ? undefined : new SchemaViewEnumeration(this, idx);
  }

  findKindOfQuantity(name: string): SchemaViewKindOfQuantity | undefined {
    const idx = this._resolveSchemaItemIdx(name, this.data.koqByName);
    return idx === undefined ? undefined : new SchemaViewKindOfQuantity(this, idx);
  }

  findPropertyCategory(name: string): SchemaViewPropertyCategory | undefined {
    const idx = this._resolveSchemaItemIdx(name, this.data.catByName);
    return idx === undefined ? undefined : new SchemaViewPropertyCategory(this, idx);
  }

  /** The position of a class; -1 when there is none. */
  resolveClassIdx(qualifiedName: string): number {
    return this._resolveSchemaItemIdx(qualifiedName, this.data.classByName) ?? -1;
  }

  _resolveSchemaItemIdx(qualifiedName: string, itemByName: ItemsByName): number | undefined {
    const colon = qualifiedName.indexOf(":");
    const split = colon < 0 ? qualifiedName.indexOf(".") : colon;
    if (split < 0) return undefined;
    const schemaIdx = this.resolveSchemaIdx(qualifiedName.slice(0, split).toLowerCase());
    if (schemaIdx === undefined) return undefined;
    return itemByName.get(schemaIdx)?.get(qualifiedName.slice(split + 1).toLowerCase());
  }

  private resolveSchemaIdx(lowerName: string): number | undefined {
    return this.data.schemaByName.get(lowerName) ?? this.data.schemaByAlias.get(lowerName);
  }

  // Objects by position

  createClass(classIdx: number): SchemaViewClass {
    return this.data.classes[classIdx].type === ClassType.Relationship
      ? new SchemaViewRelationshipClass(this, classIdx)
      : new SchemaViewClass(this, classIdx);
  }

  /** `undefined` for a class whose schema was left out. */
  findClassAt(classIdx: number): SchemaViewClass | undefined {
    return this.data.classes[classIdx] === undefined ? undefined : this.createClass(classIdx);
  }

  createProperty(ref: PropertyRef, classIdx: number): SchemaViewProperty {
    const { kind, nameStringIdx } = this.data.propDefs[ref.defIdx];
    switch (kind) {
      case PropertyKind.Primitive:
        return new SchemaViewPrimitiveProperty(this, ref, classIdx);
      case PropertyKind.PrimitiveArray:
        return new SchemaViewPrimitiveArrayProperty(this, ref, classIdx);
      case PropertyKind.Struct:
        return new SchemaViewStructProperty(this, ref, classIdx);
      case PropertyKind.StructArray:
        return new SchemaViewStructArrayProperty(this, ref, classIdx);
      case PropertyKind.Navigation:
        return new SchemaViewNavigationProperty(this, ref, classIdx);
      default:
        throw new Error(`Unknown PropertyKind ${kind} for property "${this.data.strings[nameStringIdx]}"`);
    }
  }

  // Inheritance

  /** All that a class derives from: the base class and its ancestors, then each mixin with its own. Don't change it. */
  getTransitiveBases(classIdx: number): ReadonlySet<number> {
    let bases = this.transitiveBaseCache.get(classIdx);
    if (bases === undefined) {
      const found = new Set<number>();
      this.collectBases(classIdx, found);
      this.transitiveBaseCache.set(classIdx, found);
      bases = found;
    }
    return bases;
  }

  private collectBases(classIdx: number, found: Set<number>): void {
    const record = this.data.classes[classIdx];
    if (record === undefined) return;
    for (const baseIdx of [record.baseClassIdx, ...this.getMixinIdxs(record)]) {
      if (baseIdx === -1 || found.has(baseIdx)) continue;
      found.add(baseIdx);
      this.collectBases(baseIdx, found);
    }
  }

  /** The mixins that a class itself applies, without those whose schema was left out. */
  getMixinIdxs({ mixinStartIdx, mixinCount }: ClassRecord): readonly number[] {
    if (mixinCount === 0) return [];
    const { classes, classMixins } = this.data;
    return classMixins.slice(mixinStartIdx, mixinStartIdx + mixinCount).filter((idx) => classes[idx] !== undefined);
  }

  /** The classes that derive from a class directly, by the class's position. Mixins don't count. */
  buildDerivedClassMap(): ReadonlyMap<number, readonly number[]> {
    if (this.derivedClassMap === undefined) {
      const map = new Map<number, number[]>();
      for (const [classIdx, { baseClassIdx }] of this.data.classes.entries()) {
        if (baseClassIdx === -1) continue;
        const derived = map.get(baseClassIdx);
        if (derived === undefined) map.set(baseClassIdx, [classIdx]);
        else derived.push(classIdx);
      }
      this.derivedClassMap = map;
    }
    return this.derivedClassMap;
  }

  /**
   * The properties of a class, each where its name first came up: base classes before mixins before what the class adds.
   * The class's own declaration counts before an inherited one, that of a base class before that of a mixin, and that of
   * an earlier mixin before that of a later one.
   */
  resolveAllProperties(classIdx: number): ResolvedProperty[] {
    const record = this.data.classes[classIdx];
    if (record?.type === ClassType.View) return this.getOwnPropertyRefs(record).map((ref) => ({ ref, classIdx: -1 }));
    const found = new Map<string, ResolvedProperty>();
    this.collectProperties(classIdx, found, false);
    return [...found.values()];
  }

  private collectProperties(classIdx: number, found: Map<string, ResolvedProperty>, isMixin: boolean): void {
    const { classes, lowerStrings, propDefs } = this.data;
    const record = classes[classIdx];
    if (record === undefined) return;
    this.collectProperties(record.baseClassIdx, found, isMixin);
    for (const mixinIdx of this.getMixinIdxs(record)) this.collectProperties(mixinIdx, found, true);
    for (const ref of this.getOwnPropertyRefs(record)) {
      const name = lowerStrings[propDefs[ref.defIdx].nameStringIdx];
      if (!isMixin || !found.has(name)) found.set(name, { ref, classIdx });
    }
  }

  getOwnPropertyRefs({ ownPropStart, ownPropCount }: ClassRecord): readonly PropertyRef[] {
    return this.data.propertyRefs.slice(ownPropStart, ownPropStart + ownPropCount);
  }
}
