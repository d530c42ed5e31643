import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { ConstantProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { Phenomenon } from "./Phenomenon.ts";

/** A number that units are defined with, such as pi. */
export class Constant extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.Constant {
    return SchemaItemType.Constant;
  }

  readonly schemaItemType = SchemaItemType.Constant;
  phenomenon?: DelayedPromiseWithProps<Phenomenon>;
  definition = "";
  #numerator?: number;
  #denominator?: number;

  static isConstant(item: unknown): item is Constant {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Constant;
  }

  /** 1 when the constant has none. */
  get numerator(): number {
    return this.#numerator ?? 1;
  }

  get hasNumerator(): boolean {
    return this.#numerator !== undefined;
  }

  /** 1 when the constant has none. */
  get denominator(): number {
    return this.#denominator ?? 1;
  }

  get hasDenominator(): boolean {
    return this.#denominator !== undefined;
  }

  override fromJSONSync(props: ConstantProps): void {
    super.fromJSONSync(props);
    if (props.phenomenon)
      this.phenomenon = createItemReference(
        this.schema,
        props.phenomenon,
        Phenomenon,
        () => `The Constant ${this.fullName} has a phenomenon ("${props.phenomenon}") that cannot be found.`,
      );
    this.definition = props.definition;
    this.#numerator = props.numerator;
    this.#denominator = props.denominator;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): ConstantProps {
    const props: ConstantProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      phenomenon: this.phenomenon?.fullName ?? "",
      definition: this.definition,
    };
    if (this.#numerator !== undefined) props.numerator = this.#numerator;
    if (this.#denominator !== undefined) props.denominator = this.#denominator;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("phenomenon", await createXmlTypedReference(this.schema, this.phenomenon));
    element.setAttribute("definition", this.definition);
    if (this.#numerator !== undefined) element.setAttribute("numerator", String(this.#numerator));
    if (this.#denominator !== undefined) element.setAttribute("denominator", String(this.#denominator));
    return element;
  }
}
