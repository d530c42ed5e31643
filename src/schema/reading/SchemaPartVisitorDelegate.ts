import type { SchemaItemType } from "#schema/EntoObjects.ts";
import { type CustomAttributeContainer, isCustomAttributeContainer } from "#schema/model/CustomAttributes.ts";
import { RelationshipConstraint } from "#schema/model/classes/RelationshipConstraint.ts";
import { Property } from "#schema/model/properties/Property.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import type { ItemOfType } from "./itemClasses.ts";

/** What a visitor can see: each `visitX`, and `visitXSync` for schemas that are read synchronously. */
interface VisitedParts {
  /** A schema with its references, before its items. */
  EmptySchema: Schema;
  /** A schema that is complete. */
  FullSchema: Schema;
  Property: Property;
  RelationshipConstraint: RelationshipConstraint;
  /** Called after the operation for the part's own kind. */
  CustomAttributeContainer: CustomAttributeContainer;
}

type Visits<Parts> = {
  [Name in keyof Parts & string as `visit${Name}`]?: (part: Parts[Name]) => Promise<void>;
} & {
  [Name in keyof Parts & string as `visit${Name}Sync`]?: (part: Parts[Name]) => void;
};

/**
 * Looks at the parts of a schema as they become complete. Every operation is optional: `visitEntityClass`,
 * `visitUnit` and so on for each kind of item, and those of `VisitedParts`.
 */
export type ISchemaPartVisitor = Visits<VisitedParts> & Visits<{ [Type in SchemaItemType]: ItemOfType<Type> }>;

/** Calls the operations of a visitor that fit a part. */
export class SchemaPartVisitorDelegate {
  private readonly visitor: ISchemaPartVisitor;

  constructor(visitor: ISchemaPartVisitor) {
    this.visitor = visitor;
  }

  async visitSchema(schema: Schema, isFull = true): Promise<void> {
    await (isFull ? this.visitor.visitFullSchema?.(schema) : this.visitor.visitEmptySchema?.(schema));
  }

  visitSchemaSync(schema: Schema, isFull = true): void {
    if (isFull) this.visitor.visitFullSchemaSync?.(schema);
    else this.visitor.visitEmptySchemaSync?.(schema);
  }

  async visitSchemaPart(part: SchemaItem | Property | RelationshipConstraint): Promise<void> {
    const { visitor } = this;
    if (SchemaItem.isSchemaItem(part)) await this.visitSchemaItem(part);
    else if (Property.isProperty(part)) await visitor.visitProperty?.(part);
    else if (RelationshipConstraint.isRelationshipConstraint(part)) await visitor.visitRelationshipConstraint?.(part);
    if (isCustomAttributeContainer(part)) await visitor.visitCustomAttributeContainer?.(part);
  }

  visitSchemaPartSync(part: SchemaItem | Property | RelationshipConstraint): void {
    const { visitor } = this;
    if (SchemaItem.isSchemaItem(part)) this.visitSchemaItemSync(part);
    else if (Property.isProperty(part)) visitor.visitPropertySync?.(part);
    else if (RelationshipConstraint.isRelationshipConstraint(part)) visitor.visitRelationshipConstraintSync?.(part);
    if (isCustomAttributeContainer(part)) visitor.visitCustomAttributeContainerSync?.(part);
  }

  // An item's type and its class belong together, which the compiler can't know of a name that is put together.

  async visitSchemaItem(item: SchemaItem): Promise<void> {
    await this.visitor[`visit${item.schemaItemType}`]?.(item as never);
  }

  visitSchemaItemSync(item: SchemaItem): void {
    this.visitor[`visit${item.schemaItemType}Sync`]?.(item as never);
  }
}
