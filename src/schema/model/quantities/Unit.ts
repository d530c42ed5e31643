/*
 * Models a unit of measure by adding a unit system and an offset to what `DefinedItem` holds.
 * `fromJSONSync` lets the base class read its share first and then fills in these two. On the way
 * out, `toJSON` and `toXml` write the numerator, denominator and offset only if they were given,
 * so a document that leaves them out gets no defaults written into it.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { UnitItemProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { DefinedItem } from "./DefinedItem.ts";
import { UnitSystem } from "./UnitSystem.ts";

/**
 * A unit of measure. One of it is `definition` times `numerator` / `denominator`, with its zero `offset` away.
 * A unit that is defined by its own name is a base unit.
 */
export class Unit extends DefinedItem {
  static override get schemaItemType(): typeof SchemaItemType.Unit {
    return SchemaItemType.Unit;
  }

  readonly schemaItemType = SchemaItemType.Unit;
  unitSystem?: DelayedPromiseWithProps<UnitSystem>;
  /**
   * Stays `undefined` when the props have no offset, which keeps "none" apart from an explicit 0.
   * With `offset: 0` in the props, `hasOffset` is true and the 0 is written back; without it,
   * `offset` still gives 0, but `hasOffset` is false and nothing is written.
   */
  private _offset?: number;

  static isUnit(item: unknown): item is Unit {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Unit;
  }

  /** 0 when the unit has none. */
  get offset(): number {
    return this._offset ?? 0;
  }

  get hasOffset(): boolean {
    return this._offset !== undefined;
  }

  override fromJSONSync(props: UnitItemProps): void {
    super.fromJSONSync(props);
    if (props.unitSystem)
      this.unitSystem = createItemReference(this.schema, props.unitSystem, UnitSystem, () =>
        this.describeMissing("unitSystem", props.unitSystem),
      );
    // Assigned without a condition, so reading props that have no offset clears an earlier one.
    this._offset = props.offset;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): UnitItemProps {
    const props: UnitItemProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      phenomenon: this.phenomenon?.fullName ?? "",
      unitSystem: this.unitSystem?.fullName ?? "",
      definition: this.definition,
    };
    // The underscored fields are tested against `undefined` and not for truth, so that a value of
    // 0 is kept.
    if (this._numerator !== undefined) props.numerator = this._numerator;
    if (this._denominator !== undefined) props.denominator = this._denominator;
    if (this._offset !== undefined) props.offset = this._offset;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    // References that aren't set are left out here, while `toJSON` writes both keys regardless.
    if (this.phenomenon !== undefined)
      element.setAttribute("phenomenon", await createXmlTypedReference(this.schema, this.phenomenon));
    if (this.unitSystem !== undefined)
      element.setAttribute("unitSystem", await createXmlTypedReference(this.schema, this.unitSystem));
    element.setAttribute("definition", this.definition);
    if (this._numerator !== undefined) element.setAttribute("numerator", String(this._numerator));
    if (this._denominator !== undefined) element.setAttribute("denominator", String(this._denominator));
    if (this._offset !== undefined) element.setAttribute("offset", String(this._offset));
    return element;
  }
}
