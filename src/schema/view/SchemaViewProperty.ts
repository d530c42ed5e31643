/*
 * Gives read access to the properties of a class, with one concrete class for each shape:
 * primitive, primitive array, struct, struct array and navigation. An object holds just the view,
 * a reference and a class position, and looks the rest up in the view's tables when asked. The
 * path goes from the reference to a definition that several references may share, and from there
 * to a text, an enumeration, a class and so on. Label and priority come from the reference, since
 * they may differ where the definition is the same.
 */
import { EntoName } from "#schema/EntoName.ts";
import type { StrengthDirection } from "#schema/EntoObjects.ts";
import type { SchemaView } from "./SchemaView.ts";
import type { SchemaViewClass } from "./SchemaViewClass.ts";
import type { PropertyDef, PropertyRef } from "./SchemaViewData.ts";
import { SchemaViewEnumeration, SchemaViewKindOfQuantity, SchemaViewPropertyCategory } from "./SchemaViewSchema.ts";

/** A property as one class declares it. */
export abstract class SchemaViewProperty {
  readonly view: SchemaView;
  private readonly ref: PropertyRef;
  private readonly classIdx: number;

  constructor(view: SchemaView, ref: PropertyRef, classIdx: number) {
    this.view = view;
    this.ref = ref;
    this.classIdx = classIdx;
  }

  protected get def(): PropertyDef {
    return this.view.data.propDefs[this.ref.defIdx];
  }

  get kind(): PropertyDef["kind"] {
    return this.def.kind;
  }

  /**
   * The class that declares the property; `undefined` for properties that come from `getProperties` of a view class.
   */
  get class(): SchemaViewClass | undefined {
    return this.view.findClassAt(this.classIdx);
  }

  get name(): string {
    return this.text(this.def.nameStringIdx);
  }

  /** The text to show to people: the name, decoded, where there is no label. */
  get label(): string {
    return this.text(this.ref.labelStringIdx) || EntoName.decode(this.name);
  }

  get description(): string {
    return this.text(this.def.descriptionStringIdx);
  }

  get priority(): number {
    return this.ref.priority;
  }

  get category(): SchemaViewPropertyCategory | undefined {
    const { categoryIdx } = this.def;
    // -1 stands for none. It is tested outright because 0 is a valid position, that of the first
    // category.
    return categoryIdx === -1 ? undefined : new SchemaViewPropertyCategory(this.view, categoryIdx);
  }

  get isReadOnly(): boolean {
    return this.def.isReadOnly;
  }

  get isHidden(): boolean {
    return this.def.isHidden;
  }

  protected text(stringIdx: number): string {
    return this.view.data.strings[stringIdx];
  }
}

abstract class PropertyOfPrimitives extends SchemaViewProperty {
  get primitiveType(): PropertyDef["primitiveType"] {
    return this.def.primitiveType;
  }

  get extendedTypeName(): string | undefined {
    // An empty text counts as no extended type, so callers get `undefined` and never an empty
    // string.
    return this.text(this.def.extTypeStringIdx) || undefined;
  }

  get enumeration(): SchemaViewEnumeration | undefined {
    const { enumIdx } = this.def;
    // The merger also stores -1 for an id it doesn't find, so `undefined` doesn't prove that the
    // property was declared without an enumeration.
    return enumIdx === -1 ? undefined : new SchemaViewEnumeration(this.view, enumIdx);
  }

  get kindOfQuantity(): SchemaViewKindOfQuantity | undefined {
    const { koqIdx } = this.def;
    return koqIdx === -1 ? undefined : new SchemaViewKindOfQuantity(this.view, koqIdx);
  }
}

export class SchemaViewPrimitiveProperty extends PropertyOfPrimitives {}

export class SchemaViewPrimitiveArrayProperty extends PropertyOfPrimitives {
  /**
   * A blob written by `encodeSchemaView` has 0 here where the fragment gave no bound.
   */
  get arrayMinOccurs(): number {
    return this.def.arrayMinOccurs;
  }

  get arrayMaxOccurs(): number {
    return this.def.arrayMaxOccurs;
  }
}

abstract class PropertyOfStructs extends SchemaViewProperty {
  get structClass(): SchemaViewClass | undefined {
    // The position goes on unchecked, -1 included: `findClassAt` deals with a property that has no
    // struct class.
    return this.view.findClassAt(this.def.structClassIdx);
  }
}

export class SchemaViewStructProperty extends PropertyOfStructs {}

export class SchemaViewStructArrayProperty extends PropertyOfStructs {
  get arrayMinOccurs(): number {
    return this.def.arrayMinOccurs;
  }

  get arrayMaxOccurs(): number {
    return this.def.arrayMaxOccurs;
  }
}

export class SchemaViewNavigationProperty extends SchemaViewProperty {
  get relationshipClass(): SchemaViewClass | undefined {
    return this.view.findClassAt(this.def.navRelClassIdx);
  }

  get direction(): StrengthDirection | 0 {
    return this.def.navDirection;
  }
}
