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
  private _numerator?: number;
  private _denominator?: number;

  static isConstant(item: unknown): item is Constant {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Constant;
  }

  /** 1 when the constant has none. */
  get numerator(): number {
    return this._numerator ?? 1;
  }

  get hasNumerator(): boolean {
    return this._numerator !== undefined;
  }

  /** 1 when the constant has none. */
  get denominator(): number {
    return this._denominator ?? 1;
  }

  get hasDenominator(): boolean {
    return this._denominator !== undefined;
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
    this._numerator = props.numerator;
    this._denominator = props.denominator;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): ConstantProps {
    const props: ConstantProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      phenomenon: this.phenomenon?.fullName ?? "",
      definition: this.definition,
    };
    if (this._numerator !== undefined) props.numerator = this._numerator;
    if (this._denominator !== undefined) props.denominator = this._denominator;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("phenomenon", await createXmlTypedReference(this.schema, this.phenomenon));
    element.setAttribute("definition", this.definition);
    if (this._numerator !== undefined) element.setAttribute("numerator", String(this._numerator));
    if (this._denominator !== undefined) element.setAttribute("denominator", String(this._denominator));
    return element;
  }
}
