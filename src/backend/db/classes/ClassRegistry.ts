import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { BehaviorClass, DomainClass } from "./BehaviorClass.ts";
import type { EntityMetaData } from "./EntityMetaData.ts";
import { Schema, type SchemaClass } from "./Schema.ts";
import { Schemas } from "./SchemaMap.ts";

/** The metadata of a class isn't loaded yet: the caller has to load it and try again. */
class MetaDataNotFoundError extends VarnixError {
  constructor(classFullName: string) {
    super(VarnixStatus.NotFound, `The metadata of ${classFullName} is not loaded`);
  }
}

const registered = new Map<string, BehaviorClass>();
/** What all behaviour classes derive from is registered under this name. No schema has such a class. */
const entityClassName = "FundoCore:Entity";

/**
 * Finds the class that gives the instances of an Ento class their behaviour. Where no domain has registered one, it is
 * made from the class's metadata, on top of the one for its base class.
 */
export const ClassRegistry = {
  /** Registers a schema of a domain with the behaviour classes for its Ento classes, once per process. */
  registerSchema(schema: SchemaClass, entityClasses: readonly DomainClass[]): void {
    Schemas.registerSchema(schema);
    for (const entityClass of entityClasses) {
      entityClass.schema = schema;
      // The database gives each class the records of its own kind, and no others.
      registered.set(keyOf(`${schema.schemaName}:${entityClass.className}`), entityClass as unknown as BehaviorClass);
    }
  },

  /**
   * Finds a class by "Schema:Class". Throws what `isNotFoundError` knows when the class's metadata is needed and not
   * loaded.
   */
  getClass(classFullName: string, db: VarnixDb): BehaviorClass {
    const key = keyOf(classFullName);
    return registered.get(key) ?? db.entityClasses.get(key) ?? ClassRegistry.generateClass(classFullName, db);
  },

  makeMetaDataNotFoundError: (classFullName: string): VarnixError => new MetaDataNotFoundError(classFullName),
  isNotFoundError: (error: unknown): boolean => error instanceof MetaDataNotFoundError,

  generateClass(classFullName: string, db: VarnixDb): BehaviorClass {
    const metaData = db.classMetaDataRegistry.find(classFullName);
    if (!metaData?.entoclass) throw ClassRegistry.makeMetaDataNotFoundError(classFullName);
    const generated = ClassRegistry.generateClassForEntity(metaData, db);
    db.entityClasses.set(keyOf(classFullName), generated);
    return generated;
  },

  generateClassForEntity(metaData: EntityMetaData, db: VarnixDb): BehaviorClass {
    const [baseName = entityClassName] = metaData.baseClasses;
    const base = ClassRegistry.getClass(baseName, db);
    const [schemaName, className] = metaData.entoclass.split(":");
    const schema = db.schemaMap.get(schemaName) ?? ClassRegistry.generateProxySchema(schemaName, db);
    return class extends base {
      static override readonly className = className;
      static override schema = schema;
    };
  },

  /** Stands in for a schema that no domain has registered. */
  generateProxySchema(domain: string, db: VarnixDb): SchemaClass {
    const missingRequiredBehavior = db.withPreparedSqliteStatement(behaviorQuery, (statement) => {
      statement.bindValues([domain, "FundoCore.SchemaHasBehavior"]);
      return statement.nextRow();
    });
    class ProxySchema extends Schema {
      static override readonly schemaName = domain;
      static override readonly missingRequiredBehavior = missingRequiredBehavior;
    }
    db.schemaMap.registerSchema(ProxySchema);
    return ProxySchema;
  },
} as const;

/** Whether a schema has a custom attribute. */
const behaviorQuery = `SELECT 1 FROM ento_CustomAttribute
  WHERE ContainerType=1 AND ContainerId=(SELECT Id FROM ento_schema WHERE Name=?)
    AND ClassId=(SELECT c.Id FROM ento_class c JOIN ento_schema s ON s.Id=c.SchemaId WHERE s.Name||'.'||c.Name=?)`;

function keyOf(classFullName: string): string {
  return classFullName.replace(".", ":").toLowerCase();
}
