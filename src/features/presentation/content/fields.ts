/*
 * Models the fields of a descriptor as a tree, which is read from compressed JSON, searched,
 * copied and written back. Nested content fields form the branches, and each field knows the one
 * above it through `parent`. Those links aren't in the JSON and constructors don't set them:
 * rebuildParentship does, after a tree is read or cloned. Ancestors, and with them the descriptors
 * of properties, depend on these links. The type guards, such as isNestedContentField, tell
 * callers which kind of field they hold.
 */
import {
  type ClassesMap,
  type FieldDescriptor,
  FieldDescriptorType,
  type FieldProps,
  type NestedContentFieldProps,
  type PropertiesFieldProps,
  PropertyValueFormat,
  type TypeDescription,
} from "#common/presentation/DescriptorProps.ts";
import { assert } from "#core/assert.ts";
import type { CategoryDescription } from "./CategoryDescription.ts";
import { PropertyInfo, RelatedClassInfo, RelationshipPath, type WritableClassesMap } from "./classInfos.ts";

// The fields of a descriptor. Their classes refer to each other, so they share a file.

/** What makes a field; a field itself does too. */
export interface FieldOptions {
  readonly category: CategoryDescription;
  /**
   * Also the key of the field's value and text in a record.
   */
  readonly name: string;
  readonly label: string;
  readonly type: TypeDescription;
  readonly isReadonly: boolean;
  readonly priority: number;
  readonly editor?: FieldProps["editor"];
  readonly renderer?: FieldProps["renderer"];
  /**
   * Passed on to clones, but neither readMembers nor writeMembers handles it, so it doesn't travel
   * in the JSON.
   */
  readonly extendedData?: Readonly<Record<string, unknown>>;
}

/** One value of each record of some content. */
export class Field implements FieldOptions {
  /**
   * Writable, as addFieldHierarchy gives a merged field the category of the hierarchy that it
   * adds.
   */
  category: CategoryDescription;
  name: string;
  label: string;
  type: TypeDescription;
  isReadonly: boolean;
  /** The greatest comes first. */
  priority: number;
  editor?: FieldProps["editor"];
  renderer?: FieldProps["renderer"];
  extendedData?: Readonly<Record<string, unknown>>;
  /** The field whose records this one is in; none at the top. */
  parent: NestedContentField | undefined;

  /**
   * Takes no parent, even when the options are a field that has one. The clone methods rely on
   * this.
   */
  constructor(options: FieldOptions) {
    this.category = options.category;
    this.name = options.name;
    this.label = options.label;
    this.type = options.type;
    this.isReadonly = options.isReadonly;
    this.priority = options.priority;
    if (options.editor) this.editor = options.editor;
    if (options.renderer) this.renderer = options.renderer;
    if (options.extendedData) this.extendedData = options.extendedData;
  }

  /** Reads a field of any kind. The category is one of the list. */
  static fromCompressedJSON(
    props: FieldProps,
    classesMap: ClassesMap,
    categories: readonly CategoryDescription[],
  ): Field {
    // The key alone decides, whatever its value, so an empty list of nested fields still makes a
    // nested content field.
    return "nestedFields" in props
      ? NestedContentField.fromCompressedJSON(props, classesMap, categories)
      : PropertiesField.fromCompressedJSON(props, classesMap, categories);
  }

  isPropertiesField(): this is PropertiesField {
    return false;
  }

  isNestedContentField(): this is NestedContentField {
    return false;
  }

  /** A copy without a parent. */
  clone(): Field {
    return new Field(this);
  }

  /**
   * Must be called again after a field moves to another parent, or getAncestors follows the old
   * way up.
   */
  rebuildParentship(parent?: NestedContentField): void {
    this.parent = parent;
  }

  /**
   * Clears the link of this field alone; fields nested in it still name it as their parent.
   */
  resetParentship(): void {
    this.parent = undefined;
  }

  /** The fields that this one is in, from the nearest. */
  getAncestors(): NestedContentField[] {
    // For a field in B, which lies in A, the result is [B, A]. It is empty until rebuildParentship
    // has set the links.
    const ancestors: NestedContentField[] = [];
    for (let next = this.parent; next; next = next.parent) ancestors.push(next);
    return ancestors;
  }

  /** Whether requests mean this field by the descriptor. */
  matchesDescriptor(_descriptor: FieldDescriptor): boolean {
    // A plain field has no property to compare. Nested content fields inherit this answer, so a
    // search by descriptor finds only fields of properties.
    return false;
  }

  toCompressedJSON(_classesMap: WritableClassesMap): FieldProps {
    // The empty list gives the result the shape of a properties field, and it is read back as one.
    return { ...writeMembers(this), properties: [] };
  }
}

export interface PropertiesFieldOptions extends FieldOptions {
  /** Properties of several classes that look the same make one field. */
  readonly properties: readonly { readonly property: PropertyInfo }[];
}

/** A field whose values are those of a property. */
export class PropertiesField extends Field implements PropertiesFieldOptions {
  /**
   * The first one speaks for the field where a single kind of quantity or enumeration is needed,
   * as in createFieldInfo.
   */
  properties: readonly { readonly property: PropertyInfo }[];

  constructor(options: PropertiesFieldOptions) {
    super(options);
    this.properties = options.properties;
  }

  static override fromCompressedJSON(
    props: PropertiesFieldProps,
    classesMap: ClassesMap,
    categories: readonly CategoryDescription[],
  ): PropertiesField {
    const options = {
      ...readMembers(props, categories),
      properties: props.properties.map(({ property }) => ({
        property: PropertyInfo.fromCompressedJSON(property, classesMap),
      })),
    };
    // Reads inner fields by the same rules, so arrays of structs and structs of arrays come out at
    // any depth.
    const read = (field: PropertiesFieldProps) => PropertiesField.fromCompressedJSON(field, classesMap, categories);
    if (props.itemsField) return new ArrayPropertiesField({ ...options, itemsField: read(props.itemsField) });
    if (props.memberFields)
      return new StructPropertiesField({ ...options, memberFields: props.memberFields.map(read) });
    return new PropertiesField(options);
  }

  override isPropertiesField(): this is PropertiesField {
    return true;
  }

  isArrayPropertiesField(): this is ArrayPropertiesField {
    return false;
  }

  isStructPropertiesField(): this is StructPropertiesField {
    return false;
  }

  override clone(): PropertiesField {
    // The copy shares the list of properties and the category object with this field, so give it
    // new ones instead of changing those in place.
    return new PropertiesField(this);
  }

  /** Names the field whatever the request is. */
  getFieldDescriptor(): FieldDescriptor {
    // Ancestors come nearest first, so their paths join into one way from the property out to the
    // selected class. For a field in B within A, that is B to A, then A to the selected class;
    // reversing it gives the direction that the descriptor needs.
    const pathToSelectClass = this.getAncestors().flatMap(({ pathToPrimaryClass }) => pathToPrimaryClass);
    return {
      type: FieldDescriptorType.Properties,
      pathFromSelectToPropertyClass: RelationshipPath.strip(RelationshipPath.reverse(pathToSelectClass)),
      properties: this.properties.map(({ property }) => ({ class: property.classInfo.name, name: property.name })),
    };
  }

  override matchesDescriptor({ type, properties, pathFromSelectToPropertyClass }: FieldDescriptor): boolean {
    // One property in common is enough, as a field may merge those of several classes. Both the
    // name and the class have to agree.
    const isSameProperty = this.properties.some(({ property }) =>
      properties.some((other) => other.name === property.name && other.class === property.classInfo.name),
    );
    if (type !== FieldDescriptorType.Properties || !isSameProperty) return false;
    // From the property back to the class that was asked for. The descriptor's path may begin further away.
    const wayBack = pathFromSelectToPropertyClass.toReversed();
    // Reversing a path turns its steps round and also their order; the second reversal restores
    // the order alone. The steps then point as those of the descriptor do, but start at the
    // property, like `wayBack`.
    const ownWayBack = this.getAncestors().flatMap(({ pathToPrimaryClass }) =>
      RelationshipPath.reverse(pathToPrimaryClass).toReversed(),
    );
    // Compares only as many steps as this field has. With two of its own and three in the
    // descriptor, the first two decide; with three against two, the length check fails the match.
    // A field at the top has no steps, so there the property alone decides.
    return ownWayBack.every((step, index) => index < wayBack.length && RelatedClassInfo.equals(step, wayBack[index]));
  }

  override toCompressedJSON(classesMap: WritableClassesMap): PropertiesFieldProps {
    return {
      ...writeMembers(this),
      properties: this.properties.map(({ property }) => ({
        property: PropertyInfo.toCompressedJSON(property, classesMap),
      })),
    };
  }
}

export class ArrayPropertiesField extends PropertiesField {
  /** The field of one entry. */
  readonly itemsField: PropertiesField;

  constructor(options: PropertiesFieldOptions & { readonly itemsField: PropertiesField }) {
    super(options);
    this.itemsField = options.itemsField;
  }

  override isArrayPropertiesField(): this is ArrayPropertiesField {
    return true;
  }

  override clone(): ArrayPropertiesField {
    // The clone stands after the spread to replace the original items field, so the two arrays
    // don't share it.
    return new ArrayPropertiesField({ ...this, itemsField: this.itemsField.clone() });
  }

  override toCompressedJSON(classesMap: WritableClassesMap): PropertiesFieldProps {
    // The key `itemsField` is what makes PropertiesField.fromCompressedJSON build an array field
    // again.
    return { ...super.toCompressedJSON(classesMap), itemsField: this.itemsField.toCompressedJSON(classesMap) };
  }
}

export class StructPropertiesField extends PropertiesField {
  readonly memberFields: readonly PropertiesField[];

  constructor(options: PropertiesFieldOptions & { readonly memberFields: readonly PropertiesField[] }) {
    super(options);
    this.memberFields = options.memberFields;
  }

  override isStructPropertiesField(): this is StructPropertiesField {
    return true;
  }

  override clone(): StructPropertiesField {
    // Members are cloned one by one; the spread alone would leave both structs with the same
    // member objects.
    return new StructPropertiesField({ ...this, memberFields: this.memberFields.map((field) => field.clone()) });
  }

  override toCompressedJSON(classesMap: WritableClassesMap): PropertiesFieldProps {
    const memberFields = this.memberFields.map((field) => field.toCompressedJSON(classesMap));
    return { ...super.toCompressedJSON(classesMap), memberFields };
  }
}

export interface NestedContentFieldOptions extends FieldOptions {
  /** From the class of the related records to that of the record that they belong to. */
  readonly pathToPrimaryClass: RelationshipPath;
  readonly nestedFields: readonly Field[];
  /** Whether it shows what is in it from the start. */
  readonly autoExpand?: boolean;
}

/** A field whose values are records of related instances. */
export class NestedContentField extends Field implements NestedContentFieldOptions {
  pathToPrimaryClass: RelationshipPath;
  /**
   * A list of its own, copied by the constructor, so adding a field here leaves the list in the
   * options as it was. The fields in it are the same objects.
   */
  nestedFields: Field[];
  autoExpand: boolean;

  constructor(options: NestedContentFieldOptions) {
    super(options);
    this.pathToPrimaryClass = options.pathToPrimaryClass;
    this.nestedFields = [...options.nestedFields];
    this.autoExpand = options.autoExpand ?? false;
  }

  static override fromCompressedJSON(
    props: NestedContentFieldProps,
    classesMap: ClassesMap,
    categories: readonly CategoryDescription[],
  ): NestedContentField {
    const field = new NestedContentField({
      ...readMembers(props, categories),
      pathToPrimaryClass: RelationshipPath.fromCompressedJSON(props.pathToPrimaryClass, classesMap),
      nestedFields: props.nestedFields.map((nested) => Field.fromCompressedJSON(nested, classesMap, categories)),
      autoExpand: props.autoExpand,
    });
    // Runs once the nested fields exist. It leaves this field without a parent; if it is nested
    // itself, the call for the enclosing field sets that link.
    field.rebuildParentship();
    return field;
  }

  override isNestedContentField(): this is NestedContentField {
    return true;
  }

  override clone(): NestedContentField {
    const copy = new NestedContentField({ ...this, nestedFields: this.nestedFields.map((field) => field.clone()) });
    // The cloned nested fields have no parent yet, and would have no ancestors without this call.
    copy.rebuildParentship();
    return copy;
  }

  override rebuildParentship(parent?: NestedContentField): void {
    super.rebuildParentship(parent);
    // Goes down the whole tree, as nested content fields among these do the same for their own.
    for (const field of this.nestedFields) field.rebuildParentship(this);
  }

  override toCompressedJSON(classesMap: WritableClassesMap): NestedContentFieldProps {
    return {
      ...writeMembers(this),
      pathToPrimaryClass: RelationshipPath.toCompressedJSON(this.pathToPrimaryClass, classesMap),
      nestedFields: this.nestedFields.map((field) => field.toCompressedJSON(classesMap)),
      autoExpand: this.autoExpand,
    };
  }
}

function readMembers(
  { name, label, type, category: categoryName, isReadonly, priority, editor, renderer }: FieldProps,
  categories: readonly CategoryDescription[],
): FieldOptions {
  // Fields of one category get the same object from the list. createFieldHierarchies depends on
  // that, since it compares categories by identity.
  const category = categories.find((other) => other.name === categoryName);
  assert(category, `The field ${name} is in the category ${categoryName}, which the descriptor doesn't have`);
  return { category, name, label, type, isReadonly, priority, editor, renderer };
}

/**
 * The counterpart of readMembers: the category is reduced to its name, by which it is found again.
 * The parent is left out, as nesting in the JSON implies it.
 */
function writeMembers(field: Field) {
  const { name, label, type, category, isReadonly, priority, editor, renderer } = field;
  return {
    name,
    label,
    type,
    category: category.name,
    isReadonly,
    priority,
    ...(renderer && { renderer }),
    ...(editor && { editor }),
  };
}

/** Whether a field holds one plain value. */
export function isPrimitiveField({ type }: Field): boolean {
  return type.valueFormat === PropertyValueFormat.Primitive;
}

/** Finds the first field of a name, also within nested ones if `recurse` says so. */
export function getFieldByName(fields: readonly Field[], name: string | undefined, recurse = false): Field | undefined {
  // An empty name finds nothing, just like `undefined`, without a search.
  return name ? findField(fields, (field) => field.name === name, recurse) : undefined;
}

/** Finds the first field that requests mean by a descriptor. */
export function getFieldByDescriptor(
  fields: readonly Field[],
  descriptor: FieldDescriptor,
  recurse = false,
): Field | undefined {
  return findField(fields, (field) => field.matchesDescriptor(descriptor), recurse);
}

/**
 * Tests a field before those nested in it, and these before its next sibling: with A holding B,
 * followed by C, the order is A, B, C. Items and members of array and struct fields aren't
 * visited.
 */
function findField(fields: readonly Field[], isWanted: (field: Field) => boolean, recurse: boolean): Field | undefined {
  for (const field of fields) {
    if (isWanted(field)) return field;
    // May be `false` as well as `undefined`; both mean that the search goes on with the next
    // field.
    const nested = recurse && field.isNestedContentField() && findField(field.nestedFields, isWanted, true);
    if (nested) return nested;
  }
  return undefined;
}
