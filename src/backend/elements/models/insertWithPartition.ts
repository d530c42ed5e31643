import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { InformationPartitionElement } from "#backend/elements/InformationPartitionElement.ts";
import { SubjectOwnsPartitionElements } from "#backend/elements/navigationValues.ts";
import type { GeometricModel3dProps } from "#common/element/ModelProps.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";

interface ModelClass {
  readonly classFullName: string;
}

/** Writes a new model of the class called on, with its partition of a subject, and returns the model's id. */
export type InsertModel = (
  this: ModelClass,
  txnOrDb: EditTxn | VarnixDb,
  parentSubjectId: Id64String,
  name: string,
) => Id64String;

/** Like `insertWithPartition`, for models that may be plans, seen from above. */
export type InsertModel3d = (
  this: ModelClass,
  txnOrDb: EditTxn | VarnixDb,
  parentSubjectId: Id64String,
  name: string,
  isPlanProjection?: boolean,
) => Id64String;

/** The `insert` of a model class whose models have partitions of one kind. */
export function insertWithPartition(partitionClass: typeof InformationPartitionElement): InsertModel3d {
  return function insert(txnOrDb, parentSubjectId, name, isPlanProjection) {
    const txn = EditTxn.from(txnOrDb);
    const id = txn.insertElement({
      classFullName: partitionClass.classFullName,
      model: Varnix.repositoryModelId,
      parent: new SubjectOwnsPartitionElements(parentSubjectId),
      code: partitionClass.createCode(txn.varnix, parentSubjectId, name),
    });
    const props: GeometricModel3dProps = { classFullName: this.classFullName, modeledElement: { id } };
    if (isPlanProjection !== undefined) props.isPlanProjection = isPlanProjection;
    return txn.insertModel(props);
  };
}
