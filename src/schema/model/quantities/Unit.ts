import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { UnitItemProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { Phenomenon } from "./Phenomenon.ts";
import { UnitSystem } from "./UnitSystem.ts";

/**
 * A unit of measure. One of it is `definition` times `numerator` / `denominator`, with its zero `offset` away.
 * A unit that is defined by its own name is a base unit.
 */
export class Unit extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.Unit {
    return SchemaItemType.Unit;
  }

  readonly schemaItemType = SchemaItemType.Unit;
  phenomenon?: DelayedPromiseWithProps<Phenomenon>;
  unitSystem?: DelayedPromiseWithProps<UnitSystem>;
  /** The units and constants that it is made of: "M*S(-2)". */
  definition = "";
  #numerator?: number;
  #denominator?: number;
  #offset?: number;

  static isUnit(item: unknown): item is Unit {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Unit;
  }

  /** 1 when the unit has none. */
  get numerator(): number {
    return this.#numerator ?? 1;
  }

  get hasNumerator(): boolean {
    return this.#numerator !== undefined;
  }

  /** 1 when the unit has none. */
  get denominator(): number {
    return this.#denominator ?? 1;
  }

  get hasDenominator(): boolean {
    return this.#denominator !== undefined;
  }

  /** 0 when the unit has none. */
  get offset(): number {
    return this.#offset ?? 0;
  }

  get hasOffset(): boolean {
    return this.#offset !== undefined;
  }

  override fromJSONSync(props: UnitItemProps): void {
    super.fromJSONSync(props);
    const missing = (kind: string, name: string) => () =>
      `The Unit ${this.fullName} has a ${kind} ("${name}") that cannot be found.`;
    if (props.phenomenon)
      this.phenomenon = createItemReference(
        this.schema,
        props.phenomenon,
        Phenomenon,
        missing("phenomenon", props.phenomenon),
      );
    if (props.unitSystem)
      this.unitSystem = createItemReference(
        this.schema,
        props.unitSystem,
        UnitSystem,
        missing("unitSystem", props.unitSystem),
      );
    this.definition = props.definition;
    this.#numerator = props.numerator;
    this.#denominator = props.denominator;
    this.#offset = props.offset;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): UnitItemProps {
    const props: UnitItemProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      phenomenon: this.phenomenon?.fullName ?? "",
      unitSystem: this.unitSystem?.fullName ?? "",
      definition: this.definition,
    };
    if (this.#numerator !== undefined) props.numerator = this.#numerator;
    if (this.#denominator !== undefined) props.denominator = this.#denominator;
    if (this.#offset !== undefined) props.offset = this.#offset;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    if (this.phenomenon !== undefined)
      element.setAttribute("phenomenon", await createXmlTypedReference(this.schema, this.phenomenon));
    if (this.unitSystem !== undefined)
      element.setAttribute("unitSystem", await createXmlTypedReference(this.schema, this.unitSystem));
    element.setAttribute("definition", this.definition);
    if (this.#numerator !== undefined) element.setAttribute("numerator", String(this.#numerator));
    if (this.#denominator !== undefined) element.setAttribute("denominator", String(this.#denominator));
    if (this.#offset !== undefined) element.setAttribute("offset", String(this.#offset));
    return element;
  }
}
