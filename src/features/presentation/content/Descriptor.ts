/*
 * Holds the description of some content, moves it to and from JSON, and works out which fields are
 * chosen. Reading expands class references through the shared `classesMap` and ties fields to
 * category objects; writing fills a new map and names categories and the sorting field instead.
 * `fieldsSelector` leaves `fields` as it is: `selectedFields` applies it on first use and keeps
 * the result. Including builds new branches around the named fields, while excluding copies only
 * the branches that change.
 */
import {
  type ClassInfo,
  type DescriptorOverrides,
  type DescriptorProps,
  type FieldDescriptor,
  type SelectClassProps,
  SortDirection,
} from "#common/presentation/DescriptorProps.ts";
import { CategoryDescription } from "./CategoryDescription.ts";
import { readClassInfo, type WritableClassesMap, writeClassInfo } from "./classInfos.ts";
import {
  Field,
  getFieldByDescriptor,
  getFieldByName,
  type NestedContentField,
  type PropertiesField,
} from "./fields.ts";

/** A class that content comes from. */
export interface SelectClassInfo extends Omit<SelectClassProps, "selectClassInfo"> {
  readonly selectClassInfo: ClassInfo;
}

export const SelectClassInfo = {
  // `props` comes first in the result, so that the class read from the map replaces the compressed
  // reference.
  fromCompressedJSON: (props: SelectClassProps, classesMap: DescriptorProps["classesMap"]): SelectClassInfo => ({
    ...props,
    selectClassInfo: readClassInfo(props.selectClassInfo, classesMap),
  }),
} as const;

/** What makes a descriptor; a descriptor itself does too: `new Descriptor({ ...descriptor, contentFlags })`. */
export interface DescriptorSource
  extends Pick<
    DescriptorProps,
    "displayType" | "contentFlags" | "sortDirection" | "fieldsFilterExpression" | "instanceFilter" | "ruleset"
  > {
  readonly connectionId?: string;
  readonly inputKeysHash?: string;
  readonly selectClasses: readonly SelectClassInfo[];
  readonly categories: readonly CategoryDescription[];
  readonly fields: readonly Field[];
  readonly sortingField?: PropertiesField;
  readonly fieldsSelector?: DescriptorOverrides["fieldsSelector"];
}

/** How content looks: its fields, where they come from, and how the records are chosen and sorted. */
export class Descriptor implements DescriptorSource {
  readonly displayType?: string;
  /** See `ContentFlags`. */
  readonly contentFlags?: number;
  readonly connectionId?: string;
  readonly inputKeysHash?: string;
  readonly selectClasses: readonly SelectClassInfo[];
  readonly categories: readonly CategoryDescription[];
  readonly fields: readonly Field[];
  readonly sortingField?: PropertiesField;
  readonly sortDirection?: SortDirection;
  readonly fieldsFilterExpression?: string;
  readonly instanceFilter?: DescriptorProps["instanceFilter"];
  /** Gives this content again for the same keys. */
  readonly ruleset?: DescriptorProps["ruleset"];
  /** Chooses some of the fields. */
  readonly fieldsSelector?: DescriptorOverrides["fieldsSelector"];
  /**
   * Filled by the first read of `selectedFields`. A descriptor with another selector has to be a
   * new object, which starts without it.
   */
  private _selectedFields: readonly Field[] | undefined;

  /**
   * Lists and fields are kept by reference, so a descriptor made from another one shares its field
   * objects.
   */
  constructor(source: DescriptorSource) {
    this.displayType = source.displayType;
    this.contentFlags = source.contentFlags;
    this.connectionId = source.connectionId;
    this.inputKeysHash = source.inputKeysHash;
    this.selectClasses = source.selectClasses;
    this.categories = source.categories;
    this.fields = source.fields;
    this.sortingField = source.sortingField;
    this.sortDirection = source.sortDirection;
    this.fieldsFilterExpression = source.fieldsFilterExpression;
    this.instanceFilter = source.instanceFilter;
    this.ruleset = source.ruleset;
    this.fieldsSelector = source.fieldsSelector;
  }

  static fromJSON(props: DescriptorProps | undefined): Descriptor | undefined {
    if (!props) return undefined;
    const { classesMap, selectClasses, connectionId, inputKeysHash, sortingFieldName, ...others } = props;
    // Read before the fields, which get this list so that they can refer to the same category
    // objects.
    const categories = CategoryDescription.listFromJSON(props.categories);
    const fields = props.fields.map((field) => Field.fromCompressedJSON(field, classesMap, categories));
    // Searches nested fields too, since the sorting field may lie within another one.
    const sortingField = getFieldByName(fields, sortingFieldName, true);
    // `others` still holds the raw `categories` and `fields`, so it has to come first for the read
    // ones to replace them. A sorting field that isn't a properties field is dropped, and so are
    // empty ids.
    return new Descriptor({
      ...others,
      categories,
      fields,
      selectClasses: selectClasses.map((info) => SelectClassInfo.fromCompressedJSON(info, classesMap)),
      ...(connectionId && { connectionId }),
      ...(inputKeysHash && { inputKeysHash }),
      ...(sortingField?.isPropertiesField() && { sortingField }),
    });
  }

  /** The chosen fields, within copies of the fields that they are in. */
  get selectedFields(): readonly Field[] {
    this._selectedFields ??= this.selectFields();
    return this._selectedFields;
  }

  getFieldByName(name: string, recurse = false): Field | undefined {
    return getFieldByName(this.fields, name, recurse);
  }

  /** Says in a request that the content should look like this. */
  createDescriptorOverrides(): DescriptorOverrides {
    const { displayType, contentFlags, fieldsFilterExpression, instanceFilter, fieldsSelector } = this;
    // The direction defaults to ascending, but is only sent along with a sorting field.
    const { sortingField, sortDirection = SortDirection.Ascending } = this;
    // Values that are empty or zero are left out, so `contentFlags` of 0 isn't sent here, whereas
    // `toJSON` does write it.
    return {
      ...(displayType && { displayType }),
      ...(contentFlags && { contentFlags }),
      ...(fieldsFilterExpression && { fieldsFilterExpression }),
      ...(instanceFilter && { instanceFilter }),
      ...(sortingField && { sorting: { field: sortingField.getFieldDescriptor(), direction: sortDirection } }),
      ...(fieldsSelector && { fieldsSelector }),
    };
  }

  /** The choice of fields isn't written. */
  toJSON(): DescriptorProps {
    // One map for select classes and fields. The calls below receive it to fill, so both have to
    // run before the result is written out.
    const classesMap: WritableClassesMap = {};
    const selectClasses = this.selectClasses.map((info) => ({
      ...info,
      selectClassInfo: writeClassInfo(info.selectClassInfo, classesMap),
    }));
    const fields = this.fields.map((field) => field.toCompressedJSON(classesMap));
    const { displayType, contentFlags, sortingField, sortDirection } = this;
    const { fieldsFilterExpression, instanceFilter, ruleset } = this;
    return {
      ...(displayType && { displayType }),
      ...(contentFlags !== undefined && { contentFlags }),
      categories: this.categories.map(CategoryDescription.toJSON),
      fields,
      selectClasses,
      classesMap,
      connectionId: this.connectionId ?? "",
      inputKeysHash: this.inputKeysHash ?? "",
      ...(sortingField && { sortingFieldName: sortingField.name }),
      ...(sortDirection && { sortDirection }),
      ...(fieldsFilterExpression && { fieldsFilterExpression }),
      ...(instanceFilter && { instanceFilter }),
      ...(ruleset && { ruleset }),
    };
  }

  private selectFields(): readonly Field[] {
    // Without a selector the result is the very list in `fields`, not a copy.
    if (!this.fieldsSelector) return this.fields;
    const { type, fields } = this.fieldsSelector;
    return type === "include" ? includeFields(this.fields, fields) : excludeFields(this.fields, fields);
  }
}

/** Copies the fields that are named, each within copies of those that it is in. */
function includeFields(fields: readonly Field[], descriptors: readonly FieldDescriptor[]): Field[] {
  const included: Field[] = [];
  // Copies of ancestors by their originals, so that chosen fields with a common ancestor end up in
  // one copy of it. With x and y both in B, and B in A, x creates the copies of B and A; y then
  // finds the copy of B, joins it and stops, which leaves a single A holding B with x and y.
  const copies = new Map<NestedContentField, NestedContentField>();
  for (const descriptor of descriptors) {
    const found = getFieldByDescriptor(fields, descriptor, true);
    // A descriptor that matches no field is passed over without an error.
    if (!found) continue;
    let copy = found.clone();
    let isJoined = false;
    // Climbs from the field outwards, hanging each copy into the copy of the field around it.
    for (const ancestor of found.getAncestors()) {
      let parent = copies.get(ancestor);
      isJoined = parent !== undefined;
      if (!parent) {
        parent = ancestor.clone();
        // Emptied so that only chosen fields get in, not all that the original holds.
        parent.nestedFields = [];
        copies.set(ancestor, parent);
      }
      parent.nestedFields.push(copy);
      copy.rebuildParentship(parent);
      // This ancestor was hung into its own parents, and into the result, when its copy was made.
      if (isJoined) break;
      copy = parent;
    }
    // Reached without joining by fields that have no ancestors and by branches whose outermost
    // copy is new. A joined branch is in the list already.
    if (!isJoined) included.push(copy);
  }
  return included;
}

/** Leaves out the fields that are named, and those that have nothing else in them. */
function excludeFields(fields: readonly Field[], descriptors: readonly FieldDescriptor[]): Field[] {
  return fields.flatMap((field) => {
    // A named field goes with everything in it. The test runs at every level through the recursion
    // below.
    if (descriptors.some((descriptor) => field.matchesDescriptor(descriptor))) return [];
    if (!field.isNestedContentField()) return [field];
    const nestedFields = excludeFields(field.nestedFields, descriptors);
    // Also drops a field that had nothing nested in it to begin with.
    if (nestedFields.length === 0) return [];
    // Compares objects and not just the count, as a change deeper down keeps the count. If A holds
    // B and c, and B loses one of its two fields, A still has two entries, but B is now a copy and
    // A must be copied too.
    const isWhole =
      nestedFields.length === field.nestedFields.length &&
      nestedFields.every((nested, i) => nested === field.nestedFields[i]);
    if (isWhole) return [field];
    const copy = field.clone();
    // Clones the nested fields as well, because the unchanged ones among them are still the
    // objects of the source descriptor, and the next step sets parents anew.
    copy.nestedFields = nestedFields.map((nested) => nested.clone());
    copy.rebuildParentship();
    return [copy];
  });
}
