/*
 * Models a class that carries properties for entity classes and names, in `appliesTo`, the entity
 * class it is meant for. Reading fills the common class part first and then the required
 * reference. `applicableTo` awaits that reference to answer compatibility questions, and
 * RelationshipConstraint relies on the answer. JSON writes the reference as a property, while XML
 * hides it inside the custom attributes.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { MixinProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import type { SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import type { EntityClass } from "./EntityClass.ts";
import { EntoClass } from "./EntoClass.ts";

/**
 * EntityClass is imported as a type only, so the filter names the kind by its enum value and no
 * class is needed at run time.
 */
const entityClassFilter: SchemaItemFilter<EntityClass> = { schemaItemType: SchemaItemType.EntityClass };

/** Properties that entity classes take on in addition to those of their base class. */
export class Mixin extends EntoClass {
  static override get schemaItemType(): typeof SchemaItemType.Mixin {
    return SchemaItemType.Mixin;
  }

  readonly schemaItemType = SchemaItemType.Mixin;
  /** The mixin is for this entity class and those that derive from it. */
  appliesTo?: DelayedPromiseWithProps<EntityClass>;

  static isMixin(item: unknown): item is Mixin {
    return EntoClass.isEntoClass(item) && item.schemaItemType === SchemaItemType.Mixin;
  }

  async applicableTo(entityClass: EntityClass): Promise<boolean> {
    // If the mixin applies to A and B derives from A, B passes and so does A itself; a class that
    // A derives from does not. Without a reference the answer is false.
    const appliesTo = await this.appliesTo;
    return appliesTo !== undefined && entityClass.is(appliesTo);
  }

  override fromJSONSync(props: MixinProps): void {
    super.fromJSONSync(props);
    // An empty text counts as missing here.
    if (!props.appliesTo)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Mixin ${this.fullName} is missing the required 'appliesTo' attribute.`,
      );
    this.appliesTo = createItemReference(
      this.schema,
      props.appliesTo,
      entityClassFilter,
      () => `The Mixin ${this.fullName} applies to an entity class ("${props.appliesTo}") that cannot be found.`,
    );
  }

  /**
   * Keeps the modifier out of the JSON even when it is not None; `toXml` does not ask this and
   * still writes it.
   */
  protected override get writesModifier(): boolean {
    return false;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): MixinProps {
    return {
      ...super.toJSON(standalone, includeSchemaVersion),
      appliesTo: this.appliesTo?.fullName ?? "",
    };
  }

  /** In XML a mixin is an entity class with the mark `IsMixin`, which names the class that it applies to. */
  protected override async customAttributesToXml(document: XmlDocument): Promise<XmlElement> {
    // The inherited method gives undefined for a class without custom attributes, but the mark
    // needs a parent, so an element is made.
    const element = (await super.customAttributesToXml(document)) ?? document.createElement("EntoCustomAttributes");
    const mark = element.appendChild(document.createElement("IsMixin"));
    if (this.appliesTo !== undefined) {
      const appliesTo = mark.appendChild(document.createElement("AppliesToEntityClass"));
      appliesTo.textContent = await createXmlTypedReference(this.schema, this.appliesTo);
    }
    return element;
  }
}
