/*
 * Turns a fragment into flat lists of numbers plus one table of texts, and hands both to
 * `writeSchemaViewBlob`. Texts are replaced by their position in the table, ids by plain numbers,
 * and nested items by a count in the owner's record, while the items themselves go to a list of
 * their own. No start positions are written, so a reader has to walk owners and items in the same
 * order. The lists for mixins, constraints and properties fill up as a side effect of encoding the
 * classes.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { writeSchemaViewBlob } from "./SchemaViewBlob.ts";
import type {
  FragmentClass,
  FragmentClassName,
  FragmentConstraint,
  FragmentProperty,
  SchemaViewFragment,
} from "./SchemaViewFragment.ts";

/** Writes schemas as a blob, which `mergeFragmentBlob` reads: both name the numbers of each record in the same order. */
export function encodeSchemaView(fragment: SchemaViewFragment): Uint8Array {
  // The encoder collects texts and definitions in its fields, so each blob needs a new one.
  return new Encoder().encode(fragment);
}

class Encoder {
  /**
   * The empty text takes position 0 from the start, so a 0 in a text field means that there is
   * none.
   */
  private readonly strings = new Map([["", 0]]);
  private readonly propDefPositions = new Map<string, number>();
  private readonly mixins: number[] = [];
  private readonly relConstraints: number[] = [];
  private readonly constraintClasses: number[] = [];
  private readonly propDefs: number[] = [];
  private readonly propertyRefs: number[] = [];

  encode({ schemas, enumerations, kindsOfQuantity, propertyCategories, classes }: SchemaViewFragment): Uint8Array {
    // These are the arrays themselves, still empty here; `encodeClass` pushes to them while
    // `lists` is built.
    const { mixins, relConstraints, constraintClasses, propDefs, propertyRefs } = this;
    const text = (value: string | undefined) => this.encodeText(value);
    // Ids and names of classes get a list apart from the other class fields, so that a reader can
    // know all classes before it resolves a base class or mixin. Enumerator values and relative
    // errors are written as texts, and the merger turns them back into numbers where needed.
    const lists = {
      schemas: schemas.flatMap(({ id, name, alias, label, description, version }) => [
        encodeId(id),
        text(name),
        text(alias),
        text(label),
        text(description),
        ...version,
      ]),
      enumerations: enumerations.flatMap(({ id, schema, name, label, description, type, isStrict, enumerators }) => [
        encodeId(id),
        encodeId(schema),
        text(name),
        text(label),
        text(description),
        type,
        Number(isStrict),
        enumerators.length,
      ]),
      enumerators: enumerations.flatMap(({ enumerators }) =>
        enumerators.flatMap(({ name, label, description, value }) => [
          text(name),
          text(label),
          text(description),
          text(String(value)),
        ]),
      ),
      koqs: kindsOfQuantity.flatMap((koq) => [
        encodeId(koq.id),
        encodeId(koq.schema),
        text(koq.name),
        text(koq.label),
        text(koq.description),
        text(koq.persistenceUnit),
        text(String(koq.relativeError)),
        koq.presentationUnits?.length ?? 0,
      ]),
      presentations: kindsOfQuantity.flatMap(({ presentationUnits = [] }) => presentationUnits.map(text)),
      propCategories: propertyCategories.flatMap(({ id, schema, name, label, description, priority }) => [
        encodeId(id),
        encodeId(schema),
        text(name),
        text(label),
        text(description),
        priority ?? 0,
      ]),
      classNames: classes.flatMap(({ id, schema, name }) => [encodeId(id), encodeId(schema), text(name)]),
      classes: classes.flatMap((entoClass) => this.encodeClass(entoClass)),
    };
    const rest = { mixins, relConstraints, constraintClasses, propDefs, propertyRefs };
    // The texts are taken last, when every list has added its own. A map keeps the order of
    // insertion, so the keys stand at exactly the positions that were handed out.
    return writeSchemaViewBlob({ ...lists, ...rest }, [...this.strings.keys()]);
  }

  private encodeText(value = ""): number {
    // The default covers `undefined` alone; a null that slips past the types ends here instead of
    // in the table.
    if (typeof value !== "string") throw new TypeError(`A view of schemas has no place for ${value} as a text`);
    const known = this.strings.get(value);
    if (known !== undefined) return known;
    this.strings.set(value, this.strings.size);
    // The size has grown by one: the first text after the empty one is stored with 1, and 2 - 1
    // returns the same.
    return this.strings.size - 1;
  }

  /**
   * Without a name this gives 0 and 0, which `nextClass` in the merger reads as no class.
   */
  private encodeClassName([schemaName, className]: FragmentClassName = ["", ""]): [number, number] {
    return [this.encodeText(schemaName), this.encodeText(className)];
  }

  private encodeClass(entoClass: FragmentClass): number[] {
    const { label, description, type, modifier, baseClass, mixins = [], isHidden, properties } = entoClass;
    const { relationship } = entoClass;
    for (const mixin of mixins) this.mixins.push(...this.encodeClassName(mixin));
    for (const property of properties) this.encodeProperty(property);
    // Source goes before target, as the merger numbers them. It reserves two constraints for a
    // class by its type, so `relationship` must be there exactly when the type says so, or later
    // classes get the wrong ones.
    if (relationship) for (const end of [relationship.source, relationship.target]) this.encodeConstraint(end);
    return [
      this.encodeText(label),
      this.encodeText(description),
      type,
      modifier,
      ...this.encodeClassName(baseClass),
      mixins.length,
      properties.length,
      isHidden === undefined ? -1 : Number(isHidden),
      relationship?.strength ?? 0,
      relationship?.direction ?? 0,
    ];
  }

  private encodeConstraint(constraint: FragmentConstraint): void {
    const { abstractConstraint, polymorphic, multiplicityLower, multiplicityUpper, roleLabel, classes } = constraint;
    for (const name of classes) this.constraintClasses.push(...this.encodeClassName(name));
    this.relConstraints.push(
      ...this.encodeClassName(abstractConstraint),
      Number(polymorphic),
      multiplicityLower,
      multiplicityUpper,
      this.encodeText(roleLabel),
      classes.length,
    );
  }

  /** Properties that differ in label and priority alone share their definition. */
  private encodeProperty(property: FragmentProperty): void {
    const def = [
      this.encodeText(property.name),
      property.kind,
      property.primitiveType ?? 0,
      this.encodeText(property.extendedType),
      encodeId(property.enumeration),
      encodeId(property.kindOfQuantity),
      encodeId(property.structClass),
      encodeId(property.relationship),
      property.direction ?? 0,
      encodeId(property.category),
      Number(property.isReadOnly ?? false),
      Number(property.isHidden ?? false),
      property.minOccurs ?? 0,
      property.maxOccurs ?? 0,
      this.encodeText(property.description),
    ];
    // The parts are all numbers, so the commas keep them apart: 1, 23 and 12, 3 give different
    // keys.
    const key = def.join();
    let position = this.propDefPositions.get(key);
    if (position === undefined) {
      // The position counts definitions, not numbers: the second one has position 1, though its
      // numbers start at 15 in the list.
      position = this.propDefPositions.size;
      this.propDefPositions.set(key, position);
      this.propDefs.push(...def);
    }
    this.propertyRefs.push(position, this.encodeText(property.label), property.priority ?? 0);
  }
}

/** The schema tables count their ids up from 1, so they are small; 0 means none. */
function encodeId(id: Id64String = "0"): number {
  // Hexadecimal ids are understood too: "0x1f" gives 31.
  const value = Number(id);
  // The largest id that passes is 2147483647; a larger one fails here rather than being written as
  // some other number.
  if (value > 0x7fffffff) throw new RangeError(`The id ${id} is too large for a view of schemas`);
  return value;
}
