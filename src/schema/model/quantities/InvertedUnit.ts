/*
 * Models the reciprocal of another unit and carries it between props, JSON and XML. `fromJSONSync`
 * turns the two names in the props into references, and `toJSON` and `toXml` turn those references
 * back into names. The item holds no factor or definition of its own, so whoever needs numbers has
 * to get them through `invertsUnit`.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { InvertedUnitProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { Unit } from "./Unit.ts";
import { UnitSystem } from "./UnitSystem.ts";

/** The reciprocal of a unit, such as horizontal per vertical for a slope. */
export class InvertedUnit extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.InvertedUnit {
    return SchemaItemType.InvertedUnit;
  }

  readonly schemaItemType = SchemaItemType.InvertedUnit;
  invertsUnit?: DelayedPromiseWithProps<Unit>;
  unitSystem?: DelayedPromiseWithProps<UnitSystem>;

  static isInvertedUnit(item: unknown): item is InvertedUnit {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.InvertedUnit;
  }

  override fromJSONSync(props: InvertedUnitProps): void {
    super.fromJSONSync(props);
    // The last argument is a function, so the message is put together only when it is called, with
    // the full name that the item has by then.
    this.invertsUnit = createItemReference(
      this.schema,
      props.invertsUnit,
      Unit,
      () => `The InvertedUnit ${this.fullName} inverts a unit ("${props.invertsUnit}") that cannot be found.`,
    );
    this.unitSystem = createItemReference(
      this.schema,
      props.unitSystem,
      UnitSystem,
      () => `The InvertedUnit ${this.fullName} has a unitSystem ("${props.unitSystem}") that cannot be found.`,
    );
  }

  /**
   * Both keys are written even when a reference was never set, because the props type requires
   * them.
   */
  override toJSON(standalone = false, includeSchemaVersion = false): InvertedUnitProps {
    return {
      ...super.toJSON(standalone, includeSchemaVersion),
      invertsUnit: this.invertsUnit?.fullName ?? "",
      unitSystem: this.unitSystem?.fullName ?? "",
    };
  }

  /**
   * Unlike `toJSON`, this leaves out the attribute of a reference that isn't set. The names are
   * made relative to this item's schema, which is why it is passed along.
   */
  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    if (this.invertsUnit !== undefined)
      element.setAttribute("invertsUnit", await createXmlTypedReference(this.schema, this.invertsUnit));
    if (this.unitSystem !== undefined)
      element.setAttribute("unitSystem", await createXmlTypedReference(this.schema, this.unitSystem));
    return element;
  }
}
