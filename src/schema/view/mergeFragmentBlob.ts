/*
 * Reads a blob's lists from front to back and appends their records to the builder's tables,
 * translating blob positions and row ids into positions in the builder. Schemas go first, because
 * every item is counted with its owner; enumerations, kinds of quantity, categories and classes
 * follow, then constraints and properties, which refer to them. The maps in the context outlive
 * one merge, so a later fragment can refer to items of an earlier one. The readers in `lists` are
 * shared cursors: each step must take exactly the numbers that belong to it. Nothing is undone
 * when a step throws.
 */
import { Id64 } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import { type NumberReader, readSchemaViewBlob } from "./SchemaViewBlob.ts";
import type { SchemaViewBuilder } from "./SchemaViewBuilder.ts";
import type {
  ClassRecord,
  EnumerationRecord,
  ItemRange,
  PropertyDef,
  RelConstraintRecord,
  SchemaRecord,
} from "./SchemaViewData.ts";
import { ClassType } from "./SchemaViewData.ts";
import type { SchemaViewMergeContext } from "./SchemaViewMergeContext.ts";

/**
 * Adds the schemas of a blob to the tables of a builder, behind all that is there. What they refer to is in the same
 * blob or came before; a class that isn't anywhere counts as none.
 */
export function mergeFragmentBlob(context: SchemaViewMergeContext, blob: Uint8Array): void {
  new FragmentMerger(context, blob).merge();
}

/** The fields of a schema that say which items of a kind it owns. */
type ItemKind = { [K in keyof SchemaRecord]: SchemaRecord[K] extends ItemRange ? K : never }[keyof SchemaRecord];

class FragmentMerger {
  private readonly context: SchemaViewMergeContext;
  private readonly builder: SchemaViewBuilder;
  private readonly lists: ReturnType<typeof readSchemaViewBlob>["lists"];
  /** The position in the builder's strings of each of the blob's. */
  private readonly stringIdxs: Int32Array;
  /** How many schemas there were before. */
  private readonly schemaBase: number;

  /**
   * Must run before anything is added: `schemaBase` separates the schemas of this blob from those
   * of earlier ones.
   */
  constructor(context: SchemaViewMergeContext, blob: Uint8Array) {
    const { lists, strings } = readSchemaViewBlob(blob);
    this.context = context;
    this.builder = context.builder;
    this.lists = lists;
    // Blob position 5 may be position 210 in the builder, so no text number of the blob may be
    // stored untranslated.
    this.stringIdxs = this.builder.internDistinctStrings(strings);
    this.schemaBase = this.builder.schemas.length;
  }

  /** Each step relies on those before it. */
  merge(): void {
    // Constraints and properties come last, but `mergeClasses` has already worked out where they
    // will stand. Nothing else may add to those two tables in between.
    this.mergeSchemas();
    this.mergeEnumerations();
    this.mergeKindsOfQuantity();
    this.mergePropertyCategories();
    this.mergeClasses();
    this.mergeConstraints();
    this.mergeProperties();
  }

  private nextString(list: NumberReader): number {
    return this.stringIdxs[list.next()];
  }

  private mergeSchemas(): void {
    const { builder, context } = this;
    const { lowerStrings, schemas, schemaByName, schemaByAlias } = builder;
    const list = this.lists.schemas;
    while (!list.isAtEnd) {
      const id = list.next();
      const schemaIdx = schemas.length;
      // The fields are evaluated from top to bottom, and each call of `next` moves the reader on.
      // Their order is therefore the format: swapping two lines would swap their values. The same
      // goes for the other records below.
      const schema: SchemaRecord = {
        entoInstanceId: toId(id),
        nameStringIdx: this.nextString(list),
        aliasStringIdx: this.nextString(list),
        labelStringIdx: this.nextString(list),
        descriptionStringIdx: this.nextString(list),
        readVersion: list.next(),
        writeVersion: list.next(),
        minorVersion: list.next(),
        classes: { start: 0, count: 0 },
        enumerations: { start: 0, count: 0 },
        koqs: { start: 0, count: 0 },
        propCategories: { start: 0, count: 0 },
      };
      schemas.push(schema);
      context.schemaEntoIdToIdx.set(id, schemaIdx);
      schemaByName.set(lowerStrings[schema.nameStringIdx], schemaIdx);
      const alias = lowerStrings[schema.aliasStringIdx];
      // For now the first schema with an alias keeps it; `trackItem` gives it to the one that
      // turns out to have classes.
      if (!schemaByAlias.has(alias)) schemaByAlias.set(alias, schemaIdx);
      // Every new schema gets its maps, even if it stays without items, and `enterName` counts on
      // finding them.
      for (const byName of [builder.classByName, builder.enumByName, builder.koqByName, builder.catByName])
        byName.set(schemaIdx, new Map());
    }
  }

  /** Counts an item with the schema that owns it, and returns that schema's position. */
  private trackItem(schemaId: number, itemIdx: number, kind: ItemKind): number {
    // A range is just a start and a count, so the items of one schema must follow each other in
    // the blob. Items at 7, 8 and 9 give start 7 and count 3; an item of another schema in between
    // would fall into the range.
    const schemaIdx = this.context.schemaEntoIdToIdx.get(schemaId);
    if (schemaIdx === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.UnableToLocateSchema,
        `SchemaView blob: unknown schema entoInstanceId ${toId(schemaId)}`,
      );
    // The ranges of earlier schemas are closed: an item added now would stand behind those of
    // other schemas and could not extend them.
    if (schemaIdx < this.schemaBase)
      throw new EntoSchemaError(
        EntoSchemaStatus.UnableToLocateSchema,
        `SchemaView fragment: item references schema entoInstanceId ${toId(schemaId)} not present in this fragment`,
      );
    const { lowerStrings, schemas, schemaByAlias } = this.builder;
    const schema = schemas[schemaIdx];
    const range = schema[kind];
    if (range.count === 0) {
      range.start = itemIdx;
      // If several schemas have one alias, such as those of units, a single one has classes: that is the one that is
      // meant.
      if (kind === "classes") schemaByAlias.set(lowerStrings[schema.aliasStringIdx], schemaIdx);
    }
    range.count++;
    return schemaIdx;
  }

  private enterName(byName: ReadonlyMap<number, Map<string, number>>, item: NamedItem, itemIdx: number): void {
    // Names are entered in lower case, so a lookup has to lower its name as well. A second item of
    // the same name in one schema would replace the first.
    byName.get(item.schemaIdx)?.set(this.builder.lowerStrings[item.nameStringIdx], itemIdx);
  }

  private mergeEnumerations(): void {
    const { builder, context } = this;
    const list = this.lists.enumerations;
    while (!list.isAtEnd) {
      const enumIdx = builder.enumerations.length;
      context.enumRowIdToIdx.set(list.next(), enumIdx);
      // `enumeratorStart` is the length of the table before this enumeration's own enumerators are
      // added, so `mergeEnumerators` has to run afterwards and before the next record.
      const enumeration: EnumerationRecord = {
        schemaIdx: this.trackItem(list.next(), enumIdx, "enumerations"),
        nameStringIdx: this.nextString(list),
        labelStringIdx: this.nextString(list),
        descriptionStringIdx: this.nextString(list),
        type: list.next() as EnumerationRecord["type"],
        isStrict: list.next() === 1,
        enumeratorStart: builder.enumerators.length,
        enumeratorCount: list.next(),
      };
      builder.enumerations.push(enumeration);
      this.enterName(builder.enumByName, enumeration, enumIdx);
      this.mergeEnumerators(enumeration);
    }
  }

  private mergeEnumerators({ type, enumeratorCount }: EnumerationRecord): void {
    const { enumerators, strings } = this.builder;
    const list = this.lists.enumerators;
    // The enumerators of all enumerations share one list without marks between them. Taking one
    // too many or too few would shift those of every enumeration that follows.
    for (let i = 0; i < enumeratorCount; i++) {
      const nameStringIdx = this.nextString(list);
      const labelStringIdx = this.nextString(list);
      const descriptionStringIdx = this.nextString(list);
      const text = strings[this.nextString(list)];
      // Values travel as texts: "12" becomes the number 12 for an integer enumeration and stays
      // "12" for any other.
      const value = type === PrimitiveType.Integer ? Number(text) : text;
      enumerators.push({ nameStringIdx, labelStringIdx, descriptionStringIdx, value });
    }
  }

  private mergeKindsOfQuantity(): void {
    const { builder, context } = this;
    const { koqs, presentations } = this.lists;
    while (!koqs.isAtEnd) {
      const koqIdx = builder.koqs.length;
      context.koqRowIdToIdx.set(koqs.next(), koqIdx);
      // Two readers advance here. `koqs` gives the number of formats, and that many texts are then
      // taken from `presentations`, which holds those of all kinds of quantity in a row.
      const koq = {
        schemaIdx: this.trackItem(koqs.next(), koqIdx, "koqs"),
        nameStringIdx: this.nextString(koqs),
        labelStringIdx: this.nextString(koqs),
        descriptionStringIdx: this.nextString(koqs),
        persistenceUnitStringIdx: this.nextString(koqs),
        relativeError: Number(builder.strings[this.nextString(koqs)]),
        presentationStringIdxs: Array.from({ length: koqs.next() }, () => this.nextString(presentations)),
      };
      builder.koqs.push(koq);
      this.enterName(builder.koqByName, koq, koqIdx);
    }
  }

  private mergePropertyCategories(): void {
    const { builder, context } = this;
    const list = this.lists.propCategories;
    while (!list.isAtEnd) {
      // Read ahead of the record because the id is needed twice, as the key of the map and as the
      // instance id.
      const id = list.next();
      const categoryIdx = builder.propCategories.length;
      context.catRowIdToIdx.set(id, categoryIdx);
      const category = {
        entoInstanceId: toId(id),
        schemaIdx: this.trackItem(list.next(), categoryIdx, "propCategories"),
        nameStringIdx: this.nextString(list),
        labelStringIdx: this.nextString(list),
        descriptionStringIdx: this.nextString(list),
        priority: list.next(),
      };
      builder.propCategories.push(category);
      this.enterName(builder.catByName, category, categoryIdx);
    }
  }

  // Classes

  private mergeClasses(): void {
    // The list `classes` holds neither ids nor names. Its records are matched to these by order
    // alone.
    const names = this.enterClasses();
    const { builder } = this;
    const { classes, mixins } = this.lists;
    // The property references are added only in `mergeProperties`, so their positions are summed
    // up in advance. With 40 references present and classes of 3 and 2 properties, the starts are
    // 40 and 43, and the next class would start at 45.
    let ownPropStart = builder.propertyRefs.length;
    // Counted ahead in the same way, two for each relationship: with 10 constraints present, the
    // first gets 10 and 11, the second 12 and 13.
    let constraintIdx = builder.relConstraints.length;
    for (const { schemaIdx, nameStringIdx } of names) {
      const labelStringIdx = this.nextString(classes);
      const descriptionStringIdx = this.nextString(classes);
      const type = classes.next() as ClassType;
      const isRelationship = type === ClassType.Relationship;
      // `isHidden` is written as -1, 0 or 1; index -1 finds nothing in the array, so a class that
      // doesn't say stays `undefined`.
      const entoClass: ClassRecord = {
        schemaIdx,
        nameStringIdx,
        labelStringIdx,
        descriptionStringIdx,
        type,
        modifier: classes.next() as ClassRecord["modifier"],
        baseClassIdx: this.nextClass(classes),
        mixinStartIdx: builder.classMixins.length,
        mixinCount: classes.next(),
        ownPropStart,
        ownPropCount: classes.next(),
        isHidden: [false, true][classes.next()],
        strength: classes.next() as ClassRecord["strength"],
        strengthDirection: classes.next() as ClassRecord["strengthDirection"],
        sourceConstraintIdx: isRelationship ? constraintIdx++ : -1,
        targetConstraintIdx: isRelationship ? constraintIdx++ : -1,
      };
      builder.classes.push(entoClass);
      ownPropStart += entoClass.ownPropCount;
      // A mixin that isn't found still takes its place as -1, so `mixinStartIdx` and `mixinCount`
      // keep fitting the table.
      for (let i = 0; i < entoClass.mixinCount; i++) builder.classMixins.push(this.nextClass(mixins));
    }
  }

  /** Makes all classes known before any of them is read: they refer to each other freely. */
  private enterClasses(): NamedItem[] {
    const { builder, context } = this;
    const list = this.lists.classNames;
    const names: NamedItem[] = [];
    while (!list.isAtEnd) {
      // The records are pushed later, so the builder's length stands still here. With 100 classes
      // present, the third name gets 100 + 2 = 102.
      const classIdx = builder.classes.length + names.length;
      context.classRowIdToIdx.set(list.next(), classIdx);
      const name = {
        schemaIdx: this.trackItem(list.next(), classIdx, "classes"),
        nameStringIdx: this.nextString(list),
      };
      names.push(name);
      this.enterName(builder.classByName, name, classIdx);
    }
    return names;
  }

  /** The position of a class that is given by the names of its schema and its own. */
  private nextClass(list: NumberReader): number {
    // Both numbers are taken before the first return; otherwise the reader would stop halfway
    // through a reference that names no class.
    const schemaStringIdx = this.nextString(list);
    const nameStringIdx = this.nextString(list);
    if (schemaStringIdx === 0) return -1;
    const { strings, lowerStrings, schemaByName, classByName } = this.builder;
    // Schema positions start at 0, so -1 finds no map, and an unknown schema ends like an unknown
    // class.
    const classes = classByName.get(schemaByName.get(lowerStrings[schemaStringIdx]) ?? -1);
    const classIdx = classes?.get(lowerStrings[nameStringIdx]);
    // Compared with `undefined` because 0 is the position of the first class.
    if (classIdx !== undefined) return classIdx;
    const fullName = `${strings[schemaStringIdx]}:${strings[nameStringIdx]}`;
    Logger.logWarning(SchemaLoggerCategory.View, `The class ${fullName}, which others refer to, is not in the view`);
    return -1;
  }

  private mergeConstraints(): void {
    const { constraintClassRefs, relConstraints } = this.builder;
    const list = this.lists.relConstraints;
    while (!list.isAtEnd) {
      // Source and target arrive in the order in which `mergeClasses` numbered them, which is why
      // the record itself doesn't name its class.
      const constraint: RelConstraintRecord = {
        abstractConstraintIdx: this.nextClass(list),
        polymorphic: list.next() === 1,
        multiplicityLower: list.next(),
        multiplicityUpper: list.next(),
        roleLabelStringIdx: this.nextString(list),
        classRefStart: constraintClassRefs.length,
        classRefCount: list.next(),
      };
      relConstraints.push(constraint);
      for (let i = 0; i < constraint.classRefCount; i++)
        constraintClassRefs.push(this.nextClass(this.lists.constraintClasses));
    }
  }

  // Properties

  private mergeProperties(): void {
    const { builder } = this;
    const { propDefs, propertyRefs } = this.lists;
    const defs: PropertyDef[] = [];
    while (!propDefs.isAtEnd) defs.push(this.nextPropertyDef(propDefs));
    // Gives the builder's position for each definition of the blob, in the blob's order. The
    // references below go through it, since their numbers count definitions within the blob.
    const defIdxs = builder.addDistinctPropertyDefs(defs);
    while (!propertyRefs.isAtEnd)
      builder.propertyRefs.push({
        defIdx: defIdxs[propertyRefs.next()],
        labelStringIdx: this.nextString(propertyRefs),
        priority: propertyRefs.next(),
      });
  }

  /**
   * Enumerations, kinds of quantity, categories and classes are referred to by row id here, not by
   * name as in `nextClass`. Those rows must have been entered by an earlier step or an earlier
   * fragment.
   */
  private nextPropertyDef(list: NumberReader): PropertyDef {
    const { enumRowIdToIdx, koqRowIdToIdx, classRowIdToIdx, catRowIdToIdx } = this.context;
    return {
      nameStringIdx: this.nextString(list),
      kind: list.next() as PropertyDef["kind"],
      primitiveType: list.next() as PropertyDef["primitiveType"],
      extTypeStringIdx: this.nextString(list),
      enumIdx: findItem(enumRowIdToIdx, list.next()),
      koqIdx: findItem(koqRowIdToIdx, list.next()),
      structClassIdx: findItem(classRowIdToIdx, list.next()),
      navRelClassIdx: findItem(classRowIdToIdx, list.next()),
      navDirection: list.next() as PropertyDef["navDirection"],
      categoryIdx: findItem(catRowIdToIdx, list.next()),
      isReadOnly: list.next() === 1,
      isHidden: list.next() === 1,
      arrayMinOccurs: list.next(),
      arrayMaxOccurs: list.next(),
      descriptionStringIdx: this.nextString(list),
    };
  }
}

/**
 * What is known of a class before its record is read, and all that `enterName` needs of any item.
 */
type NamedItem = Pick<ClassRecord, "schemaIdx" | "nameStringIdx">;

function findItem(rowIdToIdx: ReadonlyMap<number, number>, rowId: number): number {
  // An id that isn't known gives -1 like a missing one, without the warning that `nextClass` logs.
  return rowId === 0 ? -1 : (rowIdToIdx.get(rowId) ?? -1);
}

function toId(rowId: number): string {
  // The way back from `encodeId`, which lets no id beyond 31 bits through, so the second half is
  // 0.
  return Id64.fromUint32Pair(rowId, 0);
}
