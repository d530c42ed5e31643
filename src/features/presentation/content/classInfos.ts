/*
 * Turns relationship paths and property infos from a compact form, where classes are given by id
 * and kept once in a shared map, into a form that holds the classes themselves, and back. Reading
 * looks ids up in a map that must already have them. Writing puts ids in place of classes and
 * fills a map that the caller passes in, so that map is complete only when all parts have been
 * written. Steps of a path can also be reduced to names, which is how two of them are compared.
 */
import type {
  ClassesMap,
  ClassInfo,
  PropertyInfoProps,
  RelatedClassInfoProps,
} from "#common/presentation/DescriptorProps.ts";
import type { RelationshipStepProps } from "#common/presentation/InstanceFilterDefinition.ts";
import { assert } from "#core/assert.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Finds a class that a record names by its id. */
export function readClassInfo(id: Id64String, classesMap: ClassesMap): ClassInfo {
  // Only own keys count, so a name inherited from Object.prototype doesn't pass for a class.
  // Without the check, spreading undefined would give an info that has nothing but an id.
  assert(Object.hasOwn(classesMap, id), `The descriptor has no class ${id}`);
  return { id, ...classesMap[id] };
}

/** The classes of a descriptor that is being written. */
export type WritableClassesMap = Record<Id64String, Omit<ClassInfo, "id">>;

/** Notes a class in the map, and returns its id. */
export function writeClassInfo({ id, ...others }: ClassInfo, classesMap: WritableClassesMap): Id64String {
  // A class that is met again overwrites its entry, so it stands in the map once however many
  // steps and properties refer to it.
  classesMap[id] = others;
  return id;
}

/** A step from one class to a related one. */
export interface RelatedClassInfo {
  readonly sourceClassInfo: ClassInfo;
  readonly targetClassInfo: ClassInfo;
  readonly relationshipInfo: ClassInfo;
  readonly isForwardRelationship: boolean;
}

export const RelatedClassInfo = {
  /** Compares the classes by their names. */
  equals(a: RelatedClassInfo | RelationshipStepProps, b: RelatedClassInfo | RelationshipStepProps): boolean {
    // Both sides are brought to names first, so a step with full classes can be compared with one
    // that has names alone. Ids and labels don't count.
    const [stepA, stepB] = [toNames(a), toNames(b)];
    return (
      stepA.sourceClassName === stepB.sourceClassName &&
      stepA.targetClassName === stepB.targetClassName &&
      stepA.relationshipName === stepB.relationshipName &&
      stepA.isForwardRelationship === stepB.isForwardRelationship
    );
  },
} as const;

export type RelationshipPath = readonly RelatedClassInfo[];

export const RelationshipPath = {
  // The step is spread first, so that the infos replace the ids under the same keys while the
  // direction goes through unchanged.
  fromCompressedJSON: (path: readonly RelatedClassInfoProps[], classesMap: ClassesMap): RelationshipPath =>
    path.map((step) => ({
      ...step,
      sourceClassInfo: readClassInfo(step.sourceClassInfo, classesMap),
      targetClassInfo: readClassInfo(step.targetClassInfo, classesMap),
      relationshipInfo: readClassInfo(step.relationshipInfo, classesMap),
    })),

  toCompressedJSON: (path: RelationshipPath, classesMap: WritableClassesMap): RelatedClassInfoProps[] =>
    path.map((step) => ({
      ...step,
      sourceClassInfo: writeClassInfo(step.sourceClassInfo, classesMap),
      targetClassInfo: writeClassInfo(step.targetClassInfo, classesMap),
      relationshipInfo: writeClassInfo(step.relationshipInfo, classesMap),
    })),

  /** The way back. */
  reverse: (path: RelationshipPath): RelationshipPath =>
    path.toReversed().map((step) => ({
      ...step,
      sourceClassInfo: step.targetClassInfo,
      targetClassInfo: step.sourceClassInfo,
      isForwardRelationship: !step.isForwardRelationship,
    })),

  /** Leaves the names alone, as requests have them. */
  strip: (path: RelationshipPath): RelationshipStepProps[] => path.map(toNames),
} as const;

function toNames(step: RelatedClassInfo | RelationshipStepProps): RelationshipStepProps {
  // The key relationshipName tells the two forms apart. A step that already consists of names is
  // returned itself, not as a copy.
  if ("relationshipName" in step) return step;
  return {
    sourceClassName: step.sourceClassInfo.name,
    relationshipName: step.relationshipInfo.name,
    targetClassName: step.targetClassInfo.name,
    isForwardRelationship: step.isForwardRelationship,
  };
}

export interface NavigationPropertyInfo {
  /** The relationship. */
  readonly classInfo: ClassInfo;
  readonly isForwardRelationship: boolean;
  readonly targetClassInfo: ClassInfo;
  /** Whether classes that derive from the target count too. */
  readonly isTargetPolymorphic: boolean;
}

/** What is known of a property, with the class that declares it. */
export interface PropertyInfo extends Omit<PropertyInfoProps, "classInfo" | "navigationPropertyInfo"> {
  readonly classInfo: ClassInfo;
  readonly navigationPropertyInfo?: NavigationPropertyInfo;
}

export const PropertyInfo = {
  fromCompressedJSON(props: PropertyInfoProps, classesMap: ClassesMap): PropertyInfo {
    // Both keys are taken out, so `others` can be spread without bringing ids back. Spreading an
    // undefined navigation adds nothing, so the result has that key only when the props had a
    // value for it.
    const { classInfo, navigationPropertyInfo: navigation, ...others } = props;
    return {
      ...others,
      classInfo: readClassInfo(classInfo, classesMap),
      ...(navigation && {
        navigationPropertyInfo: {
          ...navigation,
          classInfo: readClassInfo(navigation.classInfo, classesMap),
          targetClassInfo: readClassInfo(navigation.targetClassInfo, classesMap),
        },
      }),
    };
  },

  // Adds the declaring class to the map and, for a navigation property, the relationship and the
  // target as well.
  toCompressedJSON(info: PropertyInfo, classesMap: WritableClassesMap): PropertyInfoProps {
    const { classInfo, navigationPropertyInfo: navigation, ...others } = info;
    return {
      ...others,
      classInfo: writeClassInfo(classInfo, classesMap),
      ...(navigation && {
        navigationPropertyInfo: {
          ...navigation,
          classInfo: writeClassInfo(navigation.classInfo, classesMap),
          targetClassInfo: writeClassInfo(navigation.targetClassInfo, classesMap),
        },
      }),
    };
  },
} as const;
