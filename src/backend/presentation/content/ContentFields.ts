/*
 * Works out which fields, categories and classes describe the content of some classes, and
 * remembers the answer for each schema view. A request comes in through `getContentFields`; when
 * nothing is kept for it, one `DescriptorParts` passes through the making of the classes' own
 * fields and then of the related ones, so both gather their categories and classes in the same
 * place. A related class first has its path resolved into steps, which then give the field its
 * name, its way back to the primary class and the steps of `path`.
 */
import { getRelationshipEnd } from "#backend/presentation/queries/followPath.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import type {
  CategoryProps,
  ClassesMap,
  NestedContentFieldProps,
  SelectClassProps,
} from "#common/presentation/DescriptorProps.ts";
import type { RelationshipStepProps } from "#common/presentation/InstanceFilterDefinition.ts";
import type { RelatedPath, RelatedProperties } from "#common/presentation/Ruleset.ts";
import { LRUMap } from "#core/collections/LRUCache.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { SchemaViewNavigationProperty } from "#schema/view/SchemaViewProperty.ts";
import { createFields, DescriptorParts, type PropertyField, rootPlace } from "./createFields.ts";

/** Related instances of one class, whose properties are shown with those of an instance. */
export interface RelatedClass {
  readonly specification: RelatedProperties;
  /** Full name. */
  readonly className: string;
}

/** A field of the properties of one related class. */
export interface RelatedField {
  readonly props: NestedContentFieldProps;
  readonly related: RelatedClass;
  readonly fields: readonly PropertyField[];
  /** From the record's class to the related one. */
  readonly path: readonly RelationshipStepProps[];
}

/** All fields of some classes, before a request changes them. Shared: never change it. */
export interface ContentFields {
  readonly properties: readonly PropertyField[];
  readonly related: readonly RelatedField[];
  readonly categories: readonly CategoryProps[];
  readonly classesMap: ClassesMap;
  readonly selectClasses: readonly SelectClassProps[];
}

/** How many kinds of selections have their fields remembered. */
const maxKept = 200;
/**
 * Held weakly, so what is remembered goes away together with its schema view, and another view
 * starts with nothing.
 */
const keptFields = new WeakMap<SchemaView, LRUMap<string, ContentFields>>();

export interface FieldsOptions {
  /**
   * Without it `properties` is empty. Related classes are not held back by it, so a caller that
   * wants no fields at all also passes no related classes.
   */
  readonly hasFields: boolean;
  /** Leaves out what only some of the classes have. */
  readonly isMerged: boolean;
}

/**
 * The order of `classNames` and `related` is part of what is remembered: the same classes in
 * another order are built and kept a second time, so callers pass them in a stable order.
 */
export function getContentFields(
  model: QueriedModel,
  classNames: readonly string[],
  related: readonly RelatedClass[],
  options: FieldsOptions,
): ContentFields {
  let kept = keptFields.get(model.schemas);
  if (!kept) {
    kept = new LRUMap(maxKept);
    keptFields.set(model.schemas, kept);
  }
  // Has to cover whatever the result depends on besides the schemas. The entries of `related` are
  // written out with their whole specification, so two paths to one class don't share fields.
  const key = JSON.stringify([classNames, related, options]);
  let fields = kept.get(key);
  if (!fields) {
    fields = createContentFields(model, classNames, related, options);
    kept.set(key, fields);
  }
  return fields;
}

function createContentFields(
  model: QueriedModel,
  classNames: readonly string[],
  related: readonly RelatedClass[],
  { hasFields, isMerged }: FieldsOptions,
): ContentFields {
  const parts = new DescriptorParts(model);
  // Names that the schemas lack are dropped here, and that is why the test for merged fields
  // compares with `classes.length` and not with `classNames.length`.
  const classes = classNames.flatMap((name) => model.schemas.findClass(name) ?? []);
  const selectClasses = classes.map((entoClass) => ({
    selectClassInfo: parts.addClass(entoClass),
    isPolymorphic: false,
  }));
  const all = hasFields ? createFields(parts, classes, rootPlace) : [];
  // With two classes, a field that has properties for both is kept in a merged record, and one
  // with a size of 1 is left out.
  const properties = isMerged ? all.filter((field) => field.properties.size === classes.length) : all;
  return {
    properties,
    related: related.flatMap((entry) => createRelatedField(model, parts, entry) ?? []),
    categories: parts.categories,
    classesMap: parts.classesMap,
    selectClasses,
  };
}

/** `undefined` when nothing of the related class is for people. */
function createRelatedField(
  model: QueriedModel,
  parts: DescriptorParts,
  related: RelatedClass,
): RelatedField | undefined {
  const { path, properties: wanted } = related.specification;
  const relatedClass = model.schemas.findClass(related.className);
  const steps = relatedClass && describeSteps(model.schemas, path, relatedClass);
  if (!steps || relatedClass.isEffectivelyHidden) return undefined;

  // Two ways along one relationship are two fields.
  const names = [
    ...path.map(
      ({ relationship, direction, isRecursive }) =>
        `${relationship}${direction === "Backward" ? ".Backward" : ""}${isRecursive ? ".Recursive" : ""}`,
    ),
    relatedClass.fullName,
  ];
  // In each full name the colon becomes a point, so the remaining colons separate the steps.
  // `A:Owns` followed backward to `A:Part` gives `A.Owns.Backward:A.Part`.
  const name = names.map((fullName) => fullName.replace(":", ".")).join(":");
  const relationships = new Set(steps.map(({ relationship }) => relationship.idx));
  const fields = createFields(parts, [relatedClass], {
    prefix: `${name}:`,
    category: { name, label: relatedClass.label, priority: -1 },
    isReadonly: true,
    isWanted(property) {
      // A list in the specification decides alone, even about properties of the path. An empty
      // list wants nothing, so the class ends up without a field.
      if (wanted) return wanted.includes(property.name);
      // A property of the path leads back to the instance that the record is about.
      const isLink = property instanceof SchemaViewNavigationProperty;
      return !isLink || !property.relationshipClass || !relationships.has(property.relationshipClass.idx);
    },
  });
  if (fields.length === 0) return undefined;
  const nestedFields = fields.map(({ props }) => props);
  const members = nestedFields.map((field) => ({ name: field.name, label: field.label, type: field.type }));
  // `pathToPrimaryClass` runs the other way than the specification: steps from A to B to C become
  // C to B and B to A, each with its ends swapped and its direction turned round.
  const props: NestedContentFieldProps = {
    name,
    label: relatedClass.label,
    type: { valueFormat: "Struct", typeName: relatedClass.name, members },
    // Its fields stand in a category of their own, and not in a struct.
    category: parts.addCategory(rootPlace.category),
    isReadonly: true,
    priority: 0,
    pathToPrimaryClass: steps.toReversed().map(({ source, target, relationship, isForward }) => ({
      sourceClassInfo: parts.addClass(target),
      targetClassInfo: parts.addClass(source),
      relationshipInfo: parts.addClass(relationship),
      isForwardRelationship: !isForward,
    })),
    nestedFields,
    autoExpand: true,
  };
  const stepNames = steps.map(({ source, target, relationship, isForward }) => ({
    sourceClassName: source.fullName,
    targetClassName: target.fullName,
    relationshipName: relationship.fullName,
    isForwardRelationship: isForward,
  }));
  return { props, related, fields, path: stepNames };
}

/**
 * Source and target follow the walk and not the relationship: in a backward step, `source` is the
 * end that the relationship itself calls its target.
 */
interface DescribedStep {
  readonly source: SchemaViewClass;
  readonly target: SchemaViewClass;
  readonly relationship: SchemaViewClass;
  readonly isForward: boolean;
}

/** `undefined` when the model lacks a relationship of the path. */
function describeSteps(
  schemas: SchemaView,
  path: RelatedPath,
  lastClass: SchemaViewClass,
): DescribedStep[] | undefined {
  const steps: DescribedStep[] = [];
  for (const { relationship: name, direction } of path) {
    const relationship = schemas.findClass(name);
    if (!relationship?.isRelationship()) return undefined;
    const isForward = direction === "Forward";
    // A step starts at the class where the one before it ended, so the steps form a chain. The
    // first has none before it and takes the near end of its relationship.
    const source = steps.at(-1)?.target ?? getRelationshipEnd(relationship, !isForward);
    // `steps.length` is still the index of this step, as it is pushed afterwards. Of two steps,
    // the first (0) leads to the end that its relationship declares, the second (1) to the class
    // that was really asked for.
    const target = steps.length === path.length - 1 ? lastClass : getRelationshipEnd(relationship, isForward);
    steps.push({ source, target, relationship, isForward });
  }
  return steps;
}
