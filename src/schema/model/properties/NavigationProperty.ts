/*
 * Holds a property's link to a relationship class and the direction in which it is followed, and
 * carries both to and from JSON and XML. The factory functions settle a relationship given by name
 * and a direction given as text before they construct the property, while reading JSON only swaps
 * in a reference that is resolved when awaited. Both ways turn direction text into a value through
 * the same parser, so unknown text raises the same error.
 */
import {
  PropertyFlags,
  parseStrengthDirection,
  SchemaItemType,
  type StrengthDirection,
  strengthDirectionToString,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { NavigationPropertyProps } from "#schema/json/SchemaProps.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import { type DelayedPromiseWithProps, referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import type { SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { Property } from "./Property.ts";

/**
 * Names only the item type, so `RelationshipClass` can stay a type-only import and this module
 * does not load that class at run time.
 */
const relationshipFilter: SchemaItemFilter<RelationshipClass> = { schemaItemType: SchemaItemType.RelationshipClass };

/** A property that leads from an instance to the one at the other end of a relationship. */
export class NavigationProperty extends Property {
  relationshipClass: DelayedPromiseWithProps<RelationshipClass>;
  /** Forward when the property's class stands at the source of the relationship. */
  direction: StrengthDirection;

  constructor(
    entoClass: EntoClass,
    name: string,
    relationshipClass: DelayedPromiseWithProps<RelationshipClass>,
    direction: StrengthDirection,
  ) {
    super(entoClass, name, PropertyFlags.Navigation);
    this.relationshipClass = relationshipClass;
    this.direction = direction;
  }

  override fromJSONSync(props: NavigationPropertyProps): void {
    super.fromJSONSync(props);
    // A direction in the props replaces the one given to the constructor; unknown text throws
    // before the relationship is touched.
    if (props.direction !== undefined) this.direction = parseDirection(props.direction);
    const { relationshipName } = props;
    // A name that already matches keeps the present reference, so one made from a loaded class is
    // not traded for a lookup. Any other name replaces it, and a relationship that is missing
    // shows only when the new reference is awaited.
    if (relationshipName !== undefined && !this.relationshipClass.matchesFullName(relationshipName))
      this.relationshipClass = createItemReference(
        this.schema,
        relationshipName,
        relationshipFilter,
        () =>
          `The EntoNavigationProperty ${this.fullName} has a relationship ("${relationshipName}") that cannot be found.`,
      );
  }

  override toJSON(): NavigationPropertyProps {
    return {
      ...super.toJSON(),
      relationshipName: this.relationshipClass.fullName,
      direction: strengthDirectionToString(this.direction),
    };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("relationshipName", await createXmlTypedReference(this.schema, this.relationshipClass));
    element.setAttribute("direction", strengthDirectionToString(this.direction));
    return element;
  }
}

/** Makes a navigation property for a class, which takes it on with `addProperty`. */
export async function createNavigationProperty(
  entoClass: EntoClass,
  name: string,
  relationship: RelationshipClass | string,
  direction: StrengthDirection | string,
): Promise<NavigationProperty> {
  // Being async, this turns whatever the sync form throws into a rejected promise.
  return createNavigationPropertySync(entoClass, name, relationship, direction);
}

export function createNavigationPropertySync(
  entoClass: EntoClass,
  name: string,
  relationship: RelationshipClass | string,
  direction: StrengthDirection | string,
): NavigationProperty {
  // Comes first, so a name that is refused costs no lookup and builds no property.
  entoClass.refuseDuplicateProperty(name);
  // Only a name is looked up, through the filter; a class passed as an object is taken as it is.
  const relationshipClass =
    typeof relationship === "string" ? entoClass.schema.lookupItemSync(relationship, relationshipFilter) : relationship;
  if (relationshipClass === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidType,
      `The provided RelationshipClass, ${relationship}, is not a valid RelationshipClassInterface.`,
    );
  return new NavigationProperty(
    entoClass,
    name,
    referTo(relationshipClass),
    typeof direction === "string" ? parseDirection(direction) : direction,
  );
}

/**
 * `parseStrengthDirection` reports unknown text as `undefined`; here that becomes an exception, so
 * callers need no check of their own.
 */
function parseDirection(text: string): StrengthDirection {
  const direction = parseStrengthDirection(text);
  if (direction === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidStrengthDirection,
      `The provided StrengthDirection, ${text}, is not a valid StrengthDirection.`,
    );
  return direction;
}
