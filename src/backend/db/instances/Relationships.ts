import { checkClassName } from "#backend/db/classes/checkClassName.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Relationship } from "#backend/elements/Relationship.ts";
import type { RelationshipProps } from "#common/element/RelationshipProps.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Says which relationship of a class is meant: by its own id, or by the elements that it relates. */
export type RelationshipCriteria = Id64String | { readonly sourceId: Id64String; readonly targetId: Id64String };

/** The relationships of an open model file that are instances of their own. */
export class Relationships {
  private readonly varnix: VarnixDb;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  /** Throws unless relationships of the class are instances of their own. */
  checkRelationshipClass(classFullName: string): void {
    if (this.varnix.nativeDb.isLinkTableRelationship(classFullName.replace(".", ":"))) return;
    throw new VarnixError(
      DbResult.QO_SQLITE_ERROR,
      `Class '${classFullName}' must be a relationship class and it should be subclass of FundoCore:ElementRefersToElements or FundoCore:ElementDrivesElement.`,
    );
  }

  /** Returns the object for the record of a relationship. Nothing is written. */
  createInstance(props: RelationshipProps): Relationship {
    return this.varnix.constructEntity(props) as Relationship;
  }

  /** Throws when there is no such relationship. */
  getInstanceProps<T extends RelationshipProps = RelationshipProps>(
    relClassFullName: string,
    criteria: RelationshipCriteria,
  ): T {
    const props = this.tryGetInstanceProps<T>(relClassFullName, criteria);
    if (!props) throw new VarnixError(VarnixStatus.NotFound, "Relationship not found");
    return props;
  }

  /** A relationship of the class or one that derives from it; `undefined` when there is none. */
  tryGetInstanceProps<T extends RelationshipProps = RelationshipProps>(
    relClassFullName: string,
    criteria: RelationshipCriteria,
  ): T | undefined {
    checkClassName(relClassFullName);
    this.checkRelationshipClass(relClassFullName);
    const binder = new QueryBinder();
    let condition: string;
    if (typeof criteria === "string") {
      condition = "EntoInstanceId=:id";
      binder.bindId("id", criteria);
    } else {
      condition = "SourceEntoInstanceId=:sourceId AND TargetEntoInstanceId=:targetId";
      binder.bindId("sourceId", criteria.sourceId).bindId("targetId", criteria.targetId);
    }
    const { varnix } = this;
    const key = varnix.withQueryReader(
      `SELECT EntoInstanceId, ento_classname(EntoClassId, 's:c') FROM ${relClassFullName} WHERE ${condition}`,
      (reader) =>
        reader.step() ? { id: String(reader.current[0]), classFullName: String(reader.current[1]) } : undefined,
      binder,
    );
    if (!key) return undefined;
    const row = varnix.nativeDb.instances.read(key);
    return varnix.getJsClass(key.classFullName).deserialize({ row, varnix }) as T;
  }
}
