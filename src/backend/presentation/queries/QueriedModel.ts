import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import type { Classes } from "#common/presentation/Ruleset.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { entoSql, joinTexts, type QueryText, writeName } from "./entoSql.ts";
import type { RequestLog } from "./RequestLog.ts";
import { warnOfRules } from "./warnOfRules.ts";

/** A model as one request sees it: its schemas, and what is saved. */
export class QueriedModel {
  readonly db: VarnixDb;
  readonly schemas: SchemaView;
  readonly log: RequestLog;

  constructor(db: VarnixDb, schemas: SchemaView, log: RequestLog) {
    this.db = db;
    this.schemas = schemas;
    this.log = log;
  }

  /** All rows, as lists. Class ids come as "Schema.Class". */
  async query<Row extends readonly unknown[]>(query: QueryText): Promise<Row[]> {
    const options = { convertClassIdsToClassNames: true };
    const reader = this.db.createQueryReader(query.text, query.createBinder(), options);
    return (await this.log.time(query.text, () => reader.toArray())) as Row[];
  }

  getClassInfo({ fullName, label }: SchemaViewClass): ClassInfo {
    return { id: this.db.nativeDb.classNameToId(fullName) ?? "0", name: fullName, label };
  }

  /**
   * Like `getClassInfo`, for the class of an instance. Its label tells people when the file has lost a part of the class.
   */
  describeClass(entoClass: SchemaViewClass): ClassInfo {
    const info = this.getClassInfo(entoClass);
    if (!this.db.nativeDb.isClassDamaged(entoClass.fullName)) return info;
    return { ...info, label: `${info.label} (${markLocalizationKey("RulesEngine:damagedClass")})` };
  }

  /** Writes the condition that a class id belongs to one of some classes. Those that the model lacks have no instances. */
  writeClassTest(classId: QueryText, classes: Classes): QueryText {
    const names = [classes].flat().flatMap(({ schemaName, classNames, arePolymorphic }) =>
      classNames.flatMap((className) => {
        const found = this.schemas.findClass(`${schemaName}:${className}`);
        if (!found && this.schemas.findSchema(schemaName))
          warnOfRules(`A ruleset asks for ${schemaName}.${className}, a class that the schema doesn't have`);
        return found ? [arePolymorphic ? writeClass(found) : entoSql`ONLY ${writeClass(found)}`] : [];
      }),
    );
    return names.length > 0 ? entoSql`${classId} IS (${joinTexts(names, ",")})` : entoSql`FALSE`;
  }
}

/** Writes a class as queries name it: "[Schema].[Class]". */
export function writeClass({ schema, name }: SchemaViewClass): QueryText {
  return entoSql`${writeName(schema.name)}.${writeName(name)}`;
}

/** Writes the condition that an instance is of one of some classes, and not of one that derives from them. */
export function writeExactClassTest(alias: QueryText, classes: readonly SchemaViewClass[]): QueryText {
  const names = classes.map((entoClass) => entoSql`ONLY ${writeClass(entoClass)}`);
  return entoSql`${alias}.EntoClassId IS (${joinTexts(names, ",")})`;
}

/** "Schema:Class" of a class as queries return it. */
export function toFullName(queriedClass: string): string {
  return queriedClass.replace(".", ":");
}
